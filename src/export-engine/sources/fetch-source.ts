/** Reads the media of an export. A source is a URL here: the page turns paths into `lumarek-file:` URLs beforehand. */
import { readBoundedResponseArrayBuffer } from './read-bounded-response';

/** The largest source that is read into memory, and the most that all files of a project may add up to. */
export const MAX_RENDERER_EXPORT_SOURCE_BYTES = 256 * 1024 * 1024;

export const isFilesystemMediaSource = (source: string): boolean => source.startsWith('lumarek-file:');

export const fetchExportSource = (source: string, signal?: AbortSignal, method = 'GET'): Promise<Response> =>
  fetch(source, { method, signal: signal ?? null });

async function fetchExisting(source: string, signal: AbortSignal | undefined): Promise<Response> {
  const response = await fetchExportSource(source, signal);
  if (!response.ok) throw new Error(`Failed to fetch export source ${source} (status ${response.status}).`);
  return response;
}

export async function readArrayBufferFromSource(source: string, signal?: AbortSignal): Promise<ArrayBuffer> {
  const limit = { maxBytes: MAX_RENDERER_EXPORT_SOURCE_BYTES, label: 'Export source', signal };
  return readBoundedResponseArrayBuffer(await fetchExisting(source, signal), limit);
}

export const readBlobFromSource = async (source: string, signal?: AbortSignal): Promise<Blob> =>
  (await fetchExisting(source, signal)).blob();

export async function fetchExportAudioSource(source: string, signal?: AbortSignal): Promise<ArrayBuffer> {
  const response = await fetchExportSource(source, signal);
  if (!response.ok) throw new Error(`Failed to load export audio source (status ${response.status}).`);
  return response.arrayBuffer();
}

async function probeSize(source: string, signal: AbortSignal | undefined): Promise<number> {
  const response = await fetchExportSource(source, signal, 'HEAD');
  if (!response.ok) throw new Error(`Unable to inspect a filesystem export source (status ${response.status}).`);
  const size = Number.parseFloat(response.headers.get('content-length') ?? '');
  if (!Number.isFinite(size) || size < 0) throw new Error('Unable to determine a filesystem export source size.');
  return size;
}

async function probeSizes(
  sources: readonly string[],
  signal: AbortSignal | undefined,
  optionalSources: readonly string[] = [],
): Promise<Map<string, number>> {
  const sizes = new Map<string, number>();
  for (const source of new Set([...sources, ...optionalSources].filter(isFilesystemMediaSource))) {
    const size = probeSize(source, signal);
    sizes.set(source, await (sources.includes(source) ? size : size.catch(() => 0)));
  }
  return sizes;
}

const isTooLarge = (sizes: ReadonlyMap<string, number>): boolean =>
  [...sizes.values()].reduce((total, size) => total + size, 0) > MAX_RENDERER_EXPORT_SOURCE_BYTES;

/** Whether a page would refuse to export these sources. */
export const areSourcesTooLarge = async (sources: readonly string[], signal?: AbortSignal): Promise<boolean> =>
  isTooLarge(await probeSizes(sources, signal));

/**
 * The size in bytes of each source that is a file. Refuses a project that would not fit into a page's memory. An optional
 * source may be missing.
 */
export async function probeFilesystemSourceSizes(
  sources: readonly string[],
  signal?: AbortSignal,
  optionalSources?: readonly string[],
): Promise<Map<string, number>> {
  const sizes = await probeSizes(sources, signal, optionalSources);
  if (isTooLarge(sizes)) {
    throw new Error(
      'This project is too large for the renderer export fallback. Re-enable the native exporter or export on a supported Mac; no source data was loaded.',
    );
  }
  return sizes;
}
