import { BlobSource, type Source, UrlSource } from 'mediabunny';
import { isFilesystemMediaSource, readBlobFromSource } from './fetch-source';

const READ_CACHE_BYTES = 64 * 1024 * 1024;

/** Creates a source that requests only the needed ranges of a file. */
export const createRangedMediaSource = (url: string): Source =>
  // Never repeats a failed read, since a deleted file doesn't come back. By default, failed reads are repeated forever.
  new UrlSource(url, { parallelism: 2, maxCacheSize: READ_CACHE_BYTES, getRetryDelay: () => null });

/** Creates a source for the demuxer. Files are read in ranges, other media completely. */
export async function createExportMediaSource(url: string): Promise<Source> {
  if (isFilesystemMediaSource(url)) return createRangedMediaSource(url);
  return new BlobSource(await readBlobFromSource(url));
}
