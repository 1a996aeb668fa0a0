import { mediaUrlOf } from '#contracts/application/media-server';
import { getPageBridge } from '../page-bridge';

const LOCAL_FILE_SCHEME = 'lumarek-file://';
const fileSystemPath = /^([A-Za-z]:[\\/]|\/(tmp|private|var|Users|home|Volumes|opt|root)\/)/;

/**
 * Whether a text is an absolute path, and not a relative path or a URL. Only recognises the usual locations of media.
 */
export const isAbsoluteFilesystemPath = (text: string): boolean => fileSystemPath.test(text);

/** Converts any path into a URL, and encodes "#" and "?", which may be part of a file's name. */
export function toLocalFileUrl(path: string): string {
  // Converts backslashes only in Windows paths. In other paths, they may be part of a name.
  const rooted = path.startsWith('/') ? path : `/${path.replaceAll('\\', '/')}`;
  return LOCAL_FILE_SCHEME + encodeURI(rooted).replaceAll('#', '%23').replaceAll('?', '%3F');
}

/**
 * Returns the URL with which a page loads a local file. Other URLs are returned unchanged. A new revision makes the
 * page load a changed file again; it must not be stored in a document.
 */
export function toLocalAssetUrl(pathOrUrl: string, revision?: string | number | null): string {
  const url = isAbsoluteFilesystemPath(pathOrUrl) ? toLocalFileUrl(pathOrUrl) : pathOrUrl;
  return revision ? `${url}${url.includes('?') ? '&' : '?'}revision=${revision}` : url;
}

/** Returns the URL with which a video element plays a local file. The given URL must not have a revision. */
export async function toPlaybackMediaUrl(url: string): Promise<string> {
  if (!url.startsWith(LOCAL_FILE_SCHEME)) return url;
  const path = decodeURIComponent(url.slice(LOCAL_FILE_SCHEME.length));
  return mediaUrlOf(await getPageBridge().getMediaServerOrigin(), path);
}

/** Returns the path in a local file's URL. Any other text is returned unchanged. */
export function assetSourceToPath(source: string): string {
  const scheme = [LOCAL_FILE_SCHEME, 'file://'].find((prefix) => source.startsWith(prefix));
  return scheme ? decodeURIComponent(source.slice(scheme.length)) : source;
}
