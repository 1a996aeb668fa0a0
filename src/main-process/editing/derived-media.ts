/*
 * Creates the proxy and waveform folders on initialization and then deletes their stale entries,
 * while both per-sender methods do nothing.
 */
import { mkdir } from 'node:fs/promises';
import type { DerivedMediaService } from '../services';
import { getPlaybackProxyDir, getWaveformDir } from '../shell/files/managed-folders';
import { deleteStaleEntries } from '../stale-files';

const evictExpiredCache = async () => {
  await Promise.all([getPlaybackProxyDir(), getWaveformDir()].map(deleteStaleEntries));
};

/** The cache of what editors derive from recordings. Nothing derives anything yet. */
export const derivedMedia: DerivedMediaService = {
  get proxyFolder() {
    return getPlaybackProxyDir();
  },
  get waveformFolder() {
    return getWaveformDir();
  },
  async initialize() {
    // Both folders exist before eviction goes through them. With `recursive`, a folder that is
    // already there is no error.
    await Promise.all([getPlaybackProxyDir(), getWaveformDir()].map((folder) => mkdir(folder, { recursive: true })));
    await evictExpiredCache();
  },
  evictExpiredCache,
  cancelForSender() {},
  releaseTransientForSender() {},
};
