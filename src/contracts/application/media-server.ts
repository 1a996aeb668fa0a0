/** Where pages find local videos. Both change when the server starts anew, so pages ask before they use them. */
export interface LocalMediaServerInfo {
  /** `http://127.0.0.1:<port>` */
  origin: string;
  token: string;
}

/** The address at which a video element plays a local file. */
export const mediaUrlOf = ({ origin, token }: LocalMediaServerInfo, filePath: string): string =>
  `${origin}/media?path=${encodeURIComponent(filePath)}&token=${token}`;
