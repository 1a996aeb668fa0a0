/**
 * Address of the server that plays local videos. Both fields change when the server restarts, so pages request them
 * before each use.
 */
export interface LocalMediaServerInfo {
  /** Origin of the server, such as `http://127.0.0.1:<port>`. */
  origin: string;
  token: string;
}

/** Builds the address from which a video element plays a local file. */
export const mediaUrlOf = ({ origin, token }: LocalMediaServerInfo, filePath: string): string =>
  `${origin}/media?path=${encodeURIComponent(filePath)}&token=${token}`;
