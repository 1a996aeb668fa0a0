import { mediaUrlOf } from '#contracts/application/media-server';
import { getPageBridge } from '../page-bridge';

const LOCAL_FILE_SCHEME = 'lumarek-file://';
const fileSystemPath = /^([A-Za-z]:[\\/]|\/(tmp|private|var|Users|home|Volumes|opt|root)\/)/;

/** Tells the path of a file from a relative path and from an address. Only the places where people keep media count. */
export const isAbsoluteFilesystemPath = (text: string): boolean => fileSystemPath.test(text);

/** For a text that is known to be a path, wherever it lies. "#" and "?" end the path of an address, but may stand in the name of a file. */
export function toLocalFileUrl(path: string): string {
  // Only Windows separates folders by backslashes. Elsewhere one may stand in a name.
  const rooted = path.startsWith('/') ? path : `/${path.replaceAll('\\', '/')}`;
  return LOCAL_FILE_SCHEME + encodeURI(rooted).replaceAll('#', '%23').replaceAll('?', '%3F');
}

/**
 * The address under which a page loads a local file; any other address stays as it is. The revision makes the page
 * load a file again that was rewritten: it belongs on the screen, never in a document.
 */
export function toLocalAssetUrl(pathOrUrl: string, revision?: string | number | null): string {
  const url = isAbsoluteFilesystemPath(pathOrUrl) ? toLocalFileUrl(pathOrUrl) : pathOrUrl;
  return revision ? `${url}${url.includes('?') ? '&' : '?'}revision=${revision}` : url;
}

/** The address at which a video element plays a local file, given its address without a revision. */
export async function toPlaybackMediaUrl(url: string): Promise<string> {
  if (!url.startsWith(LOCAL_FILE_SCHEME)) return url;
  const path = decodeURIComponent(url.slice(LOCAL_FILE_SCHEME.length));
  return mediaUrlOf(await getPageBridge().getMediaServerOrigin(), path);
}

/** The path in the address of a local file; anything else stays as it is. */
export function assetSourceToPath(source: string): string {
  const scheme = [LOCAL_FILE_SCHEME, 'file://'].find((prefix) => source.startsWith(prefix));
  return scheme ? decodeURIComponent(source.slice(scheme.length)) : source;
}
