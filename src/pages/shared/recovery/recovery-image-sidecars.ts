import { readBoundedResponseArrayBuffer } from '#export-engine/sources/read-bounded-response';
import { toLocalAssetUrl } from '#page-services/media/local-asset-url';
import { getPageBridge } from '#page-services/page-bridge';

const MAX_IMAGE_BYTES = 64 * 1024 * 1024;
/** Fields of a document that may contain the URL of an image. */
export const PICTURE_FIELDS = ['src', 'backgroundUploadUrl', 'wallpaperUploadUrl'] as const;
const pictureFields = new Set<string>(PICTURE_FIELDS);
const extensions: Record<string, string> = {
  'image/jpeg': 'jpg',
  'image/webp': 'webp',
  'image/gif': 'gif',
  'image/avif': 'avif',
  'image/bmp': 'bmp',
  'image/svg+xml': 'svg',
};

/** File URL of each image that is stored or being stored, by its URL in the page. */
export type RecoverySidecarCache = Map<string, Promise<string>>;

/** URL for images that don't fit into the recovery session. The rest of the work is stored without them. */
const URL_WITHOUT_ROOM = '';

const isPageMemoryUrl = (address: string) => address.startsWith('blob:') || address.startsWith('data:image/');

function extensionOf({ headers }: Response): string {
  const [type = ''] = (headers.get('content-type') ?? '').split(';');
  return extensions[type.trim().toLowerCase()] ?? 'png';
}

async function storeImage(address: string, sessionId: string): Promise<string> {
  const response = await fetch(address);
  if (!response.ok) throw new Error('Recovery image is unavailable.');
  const data = await readBoundedResponseArrayBuffer(response, { maxBytes: MAX_IMAGE_BYTES, label: 'Recovery image' });
  const sidecar = { sessionId, data, extension: extensionOf(response) };
  const { filePath } = await getPageBridge().writeEditorRecoverySidecar(sidecar);
  return filePath === null ? URL_WITHOUT_ROOM : toLocalAssetUrl(filePath);
}

/**
 * Returns a copy of an editor's state for recovery after a crash. Images in the page's memory are stored as files of
 * the recovery session. The cache must live as long as that session. It forgets images that the state no longer
 * contains, because the session deletes their files.
 */
export async function persistRecoveryImageSidecars<State>(
  state: State,
  sessionId: string,
  cache: RecoverySidecarCache,
): Promise<State> {
  const named = new Set<string>();
  const store = (address: string) => {
    named.add(address);
    const known = cache.get(address);
    if (known) return known;
    const storing = storeImage(address, sessionId);
    cache.set(address, storing);
    // Removes a failed image from the cache, so that the next checkpoint tries again.
    const forget = () => cache.delete(address);
    storing.then((url) => url === URL_WITHOUT_ROOM && forget(), forget);
    return storing;
  };
  const copy = async (value: unknown): Promise<unknown> => {
    if (Array.isArray(value)) return Promise.all(value.map(copy));
    if (typeof value !== 'object' || value === null) return value;
    const entries = Object.entries(value).map(async ([key, entry]) => {
      const isPageImage = typeof entry === 'string' && pictureFields.has(key) && isPageMemoryUrl(entry);
      return [key, await (isPageImage ? store(entry) : copy(entry))];
    });
    return Object.fromEntries(await Promise.all(entries));
  };
  const stored = (await copy(state)) as State;
  for (const address of cache.keys()) if (!named.has(address)) cache.delete(address);
  return stored;
}
