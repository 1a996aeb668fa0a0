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

interface FileFacts {
  sizeBytes: number;
  lastModified: string | null;
}

/** The sources that are files, by their address, as they were when an export began. */
export type SourceFiles = ReadonlyMap<string, FileFacts>;

async function probeFile(source: string, signal: AbortSignal | undefined): Promise<FileFacts> {
  const { headers } = await fetchExisting(source, signal, 'HEAD');
  const sizeBytes = Number.parseFloat(headers.get('content-length') ?? '');
  if (!Number.isFinite(sizeBytes) || sizeBytes < 0) {
    throw new Error('Unable to determine a filesystem export source size.');
  }
  return { sizeBytes, lastModified: headers.get('last-modified') };
}

async function probeFiles(
  sources: readonly string[],
  signal: AbortSignal | undefined,
  optionalSources: readonly string[] = [],
): Promise<SourceFiles> {
  const files = new Map<string, FileFacts>();
  for (const source of new Set([...sources, ...optionalSources].filter(isFilesystemMediaSource))) {
    const probing = probeFile(source, signal);
    const facts = await (sources.includes(source) ? probing : probing.catch(() => null));
    if (facts) files.set(source, facts);
  }
  return files;
}

const isTooLarge = (files: SourceFiles): boolean =>
  [...files.values()].reduce((total, { sizeBytes }) => total + sizeBytes, 0) > MAX_RENDERER_EXPORT_SOURCE_BYTES;

/** Whether a page would refuse to export these sources. */
export const areSourcesTooLarge = async (sources: readonly string[], signal?: AbortSignal): Promise<boolean> =>
  isTooLarge(await probeFiles(sources, signal));

/**
 * Fails when a file has been written to since the export began: a video that is cut off shows its last frame from there
 * on, and is silent. One that has gone is no failure by itself, since it may have been read already.
 */
export async function assertFilesUnchanged(files: SourceFiles, signal?: AbortSignal): Promise<void> {
  for (const [source, { sizeBytes, lastModified }] of files) {
    const now = await probeFile(source, signal).catch(() => null);
    if (now && (now.sizeBytes !== sizeBytes || now.lastModified !== lastModified)) {
      throw new Error(explainChangedMedia(toFilePath(source)));
    }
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
