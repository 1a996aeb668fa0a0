/** Reads the media of an export. A source is a URL here: the page turns paths into `lumarek-file:` URLs beforehand. */
import { explainChangedMedia, explainMissingMedia } from '#contracts/export/explain-media-failure';
import { readBoundedResponseArrayBuffer } from './read-bounded-response';

/** The largest source that is read into memory, and the most that all files of a project may add up to. */
export const MAX_RENDERER_EXPORT_SOURCE_BYTES = 256 * 1024 * 1024;

export const isFilesystemMediaSource = (source: string): boolean => source.startsWith('lumarek-file:');

export const fetchExportSource = (source: string, signal?: AbortSignal, method = 'GET'): Promise<Response> =>
  fetch(source, { method, signal: signal ?? null });

const toFilePath = (source: string): string => decodeURIComponent(new URL(source).pathname);

/** Fails with a message for the user. */
export async function fetchExisting(source: string, signal?: AbortSignal, method?: string): Promise<Response> {
  const response = await fetchExportSource(source, signal, method);
  if (response.ok) return response;
  if (!isFilesystemMediaSource(source)) {
    throw new Error(`A part of this project can't be read. Its address is "${source}" (status ${response.status}).`);
  }
  const filePath = toFilePath(source);
  throw new Error(response.status === 404 ? explainMissingMedia(filePath) : `The file "${filePath}" can't be read.`);
}

export async function readArrayBufferFromSource(source: string, signal?: AbortSignal): Promise<ArrayBuffer> {
  const limit = { maxBytes: MAX_RENDERER_EXPORT_SOURCE_BYTES, label: 'Export source', signal };
  return readBoundedResponseArrayBuffer(await fetchExisting(source, signal), limit);
}

export const readBlobFromSource = async (source: string, signal?: AbortSignal): Promise<Blob> =>
  (await fetchExisting(source, signal)).blob();

export const fetchExportAudioSource = async (source: string, signal?: AbortSignal): Promise<ArrayBuffer> =>
  (await fetchExisting(source, signal)).arrayBuffer();

/** The size in bytes of each source that is a file, by its address, as it was when an export began. */
export type SourceFiles = ReadonlyMap<string, number>;

async function probeSize(source: string, signal: AbortSignal | undefined): Promise<number> {
  const { headers } = await fetchExisting(source, signal, 'HEAD');
  const size = Number.parseFloat(headers.get('content-length') ?? '');
  if (!Number.isFinite(size) || size < 0) throw new Error('Unable to determine a filesystem export source size.');
  return size;
}

async function probeFiles(
  sources: readonly string[],
  signal: AbortSignal | undefined,
  optionalSources: readonly string[] = [],
): Promise<SourceFiles> {
  const files = new Map<string, number>();
  for (const source of new Set([...sources, ...optionalSources].filter(isFilesystemMediaSource))) {
    const probing = probeSize(source, signal);
    const size = await (sources.includes(source) ? probing : probing.catch(() => null));
    if (size !== null) files.set(source, size);
  }
  return files;
}

const isTooLarge = (files: SourceFiles): boolean =>
  [...files.values()].reduce((total, size) => total + size, 0) > MAX_RENDERER_EXPORT_SOURCE_BYTES;

/** Whether a page would refuse to export these sources. */
export const areSourcesTooLarge = async (sources: readonly string[], signal?: AbortSignal): Promise<boolean> =>
  isTooLarge(await probeFiles(sources, signal));

/**
 * Fails when a file has another size than when the export began: a video that is cut off shows its last frame from there
 * on, and is silent. Its time tells nothing, since that of a recording is renewed while it is in use. A file that has gone
 * is no failure by itself: it may have been read already.
 */
export async function assertFilesUnchanged(files: SourceFiles, signal?: AbortSignal): Promise<void> {
  for (const [source, size] of files) {
    const sizeNow = await probeSize(source, signal).catch(() => size);
    if (sizeNow !== size) throw new Error(explainChangedMedia(toFilePath(source)));
  }
}

/** Refuses a project that would not fit into a page's memory. An optional source may be missing. */
export async function probeSourceFiles(
  sources: readonly string[],
  signal?: AbortSignal,
  optionalSources?: readonly string[],
): Promise<SourceFiles> {
  const files = await probeFiles(sources, signal, optionalSources);
  if (isTooLarge(files)) {
    throw new Error(
      'This project is too large for the renderer export fallback. Re-enable the native exporter or export on a supported Mac; no source data was loaded.',
    );
  }
  return files;
}
