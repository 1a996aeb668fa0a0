import { BlobSource, type Source, UrlSource } from 'mediabunny';
import { isFilesystemMediaSource, readBlobFromSource } from './fetch-source';

const READ_CACHE_BYTES = 64 * 1024 * 1024;

/** Reads only the ranges that are asked for. */
export const createRangedMediaSource = (url: string): Source =>
  // By default a failed read is tried again for ever, but a local file that is gone won't come back.
  new UrlSource(url, { parallelism: 2, maxCacheSize: READ_CACHE_BYTES, getRetryDelay: () => null });

/** Opens a source for the demuxer: a file in ranges, anything else as a whole. */
export async function createExportMediaSource(url: string): Promise<Source> {
  if (isFilesystemMediaSource(url)) return createRangedMediaSource(url);
  return new BlobSource(await readBlobFromSource(url));
}
