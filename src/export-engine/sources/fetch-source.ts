/** Reads media for an export. All sources are URLs here; the page has converted paths into `lumarek-file:` URLs. */
import { explainChangedMedia, explainMissingMedia } from '#contracts/export/explain-media-failure';
import { readBoundedResponseArrayBuffer } from './read-bounded-response';

/** Maximum size of a source that is read into memory, and of all files of a project together. */
export const MAX_RENDERER_EXPORT_SOURCE_BYTES = 256 * 1024 * 1024;

export const isFilesystemMediaSource = (source: string): boolean => source.startsWith('lumarek-file:');

export const fetchExportSource = (source: string, signal?: AbortSignal, method = 'GET'): Promise<Response> =>
  fetch(source, { method, signal: signal ?? null });

const toFilePath = (source: string): string => decodeURIComponent(new URL(source).pathname);

/** Fetches a media file for an export. Rejects with a message for the user if the file is missing. */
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

/** Size in bytes of each source file, by URL, at the start of an export. */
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

/** Whether the sources are too large for an export in a page. */
export const areSourcesTooLarge = async (sources: readonly string[], signal?: AbortSignal): Promise<boolean> =>
  isTooLarge(await probeFiles(sources, signal));

/**
 * Rejects if a file's size has changed since the export began: a truncated video would show its last frame and be
 * silent from there on. The file's date isn't compared, because it is renewed while a recording is in use. A missing
 * file is no error here, since it may have been read before.
 */
export async function assertFilesUnchanged(files: SourceFiles, signal?: AbortSignal): Promise<void> {
  for (const [source, size] of files) {
    const sizeNow = await probeSize(source, signal).catch(() => size);
    if (sizeNow !== size) throw new Error(explainChangedMedia(toFilePath(source)));
  }
}

/**
 * Reads the sizes of all source files. Rejects a project that doesn't fit into a page's memory. Optional sources may be
 * missing.
 */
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
