/*
 * Produces waveforms and playback proxies for videos and decides how long they stay on disk. A
 * request passes through one queue, gets its file name from the fingerprint of its source, and
 * starts the media helper only if no such file exists. Two collections of paths guide deletion: a
 * file of an open page goes with the last page that holds it, unless it is also persistent.
 * Proxies are further limited by their total size and by free disk space. `initialize` must not
 * run during a job, since it deletes unfinished proxies.
 */
import { mkdir, readdir, rename, rm } from 'node:fs/promises';
import path from 'node:path';
import type {
  DerivedMediaCacheInfo,
  PlaybackProxy,
  PlaybackProxyRequest,
  Waveform,
  WaveformRequest,
} from '#contracts/editing/derived-media';
import { type MediaProgress, runMediaRequest } from '../../programs/media-runner';
import { appendLocalDiagnostic } from '../../shell/diagnostics/local-diagnostics';
import { buildLocalMediaUrl } from '../../shell/files/local-media-server';
import { getPlaybackProxyDir, getWaveformDir } from '../../shell/files/managed-folders';
import { directoryBytes } from '../directory-bytes';
import { ASSETS_FOLDER_NAME, isLumarekProjectPath } from '../project-paths';
import {
  estimateProxyOutputBytes,
  fingerprint,
  getProxyPath,
  getProxyWorkFolder,
  getProxyWorkRoot,
  getWaveformPath,
  listProxyFiles,
  listWaveformFiles,
  readFreeBytes,
  sizeOf,
  touchIfPresent,
} from './artifact-files';
import { DerivedMediaQueue } from './job-queue';

const GIB = 1024 ** 3;
const CACHE_LIMIT_BYTES = 20 * GIB;
const REQUIRED_FREE_HEADROOM_BYTES = 5 * GIB;
const DERIVED_MEDIA_MAX_IDLE_MS = 24 * 60 * 60 * 1000;
/**
 * At 30 frames a second, a keyframe every 0.25 seconds leaves at most about 8 frames to decode for
 * a seek, which is what makes seeking in a proxy quick.
 */
const PROXY_PROFILE = { maxLongEdge: 1920, maxFps: 30, keyframeIntervalSeconds: 0.25 };
const EVERYTHING = { recursive: true, force: true };

interface Requester {
  senderId: number;
  onProgress?: (progress: MediaProgress) => void;
}

const getCacheRoot = () => path.dirname(getPlaybackProxyDir());
const report = (event: string, details: Record<string, number>) =>
  appendLocalDiagnostic('derived-media', event, details);

function isSavedProjectAsset(sourcePath: string): boolean {
  const names = path.resolve(sourcePath).split(path.sep);
  const bundleIndex = names.findIndex(isLumarekProjectPath);
  // Without the check for -1, a path outside a project would be judged by its first name, at index
  // 0.
  return bundleIndex >= 0 && names[bundleIndex + 1] === ASSETS_FOLDER_NAME;
}

/** Deletes incomplete proxies of an earlier run that has crashed. */
async function sweepStaleProxyArtifacts(): Promise<void> {
  const folder = getPlaybackProxyDir();
  const names = (await readdir(folder)).filter((name) => name.includes('.partial') || name.includes('.sb-'));
  let reclaimedBytes = 0;
  for (const leftover of [getProxyWorkRoot(), ...names.map((name) => path.join(folder, name))]) {
    reclaimedBytes += (await sizeOf(leftover)) + (await directoryBytes(leftover));
    await rm(leftover, EVERYTHING);
  }
  await mkdir(getProxyWorkRoot());
  if (reclaimedBytes > 0) report('proxy-staging-cleanup', { reclaimedBytes });
}

/**
 * Creates and caches waveforms and playback proxies of recordings. Cached files are found by their source's content.
 */
export class DerivedMediaManager {
  private readonly queue = new DerivedMediaQueue();
  /** Cached files of open editors, by page. Those of unsaved work are deleted when the last of these editors closes. */
  private readonly transientArtifactsBySender = new Map<number, Set<string>>();
  /** Cached files that saved projects may need. Deleted after a day without use. */
  private readonly persistentArtifactPaths = new Set<string>();

  async initialize(): Promise<void> {
    await Promise.all([getPlaybackProxyDir(), getWaveformDir()].map((folder) => mkdir(folder, { recursive: true })));
    await sweepStaleProxyArtifacts();
    // After a restart nothing tells which files belong to saved projects, so those found are
    // treated as if they did. The two steps below still remove idle files and excess proxies.
    for (const { filePath } of await this.listArtifacts()) this.persistentArtifactPaths.add(filePath);
    await this.evictExpiredCache();
    await this.evictProxyCache();
  }

  /** Deletes cached files after a day without use. An editor uses its files for as long as it is open. */
  async evictExpiredCache(nowMs = Date.now()): Promise<void> {
    const usedPaths = new Set([...this.transientArtifactsBySender.values()].flatMap((paths) => [...paths]));
    for (const { filePath, usedAtMs } of await this.listArtifacts()) {
      // Renewing the time of a file in use lets its idle day begin at the last check before its
      // editor closes, not when it was opened.
      if (usedPaths.has(filePath)) await touchIfPresent(filePath);
      else if (usedAtMs <= nowMs - DERIVED_MEDIA_MAX_IDLE_MS) await this.removeCachedArtifact(filePath);
    }
  }

  ensureWaveform(request: WaveformRequest & Requester): Promise<Waveform> {
    return this.queue.enqueue(request, 'waveform', async (signal) => {
      const startMs = Date.now();
      await mkdir(getWaveformDir(), { recursive: true });
      const sourceFingerprint = await fingerprint(request.sourcePath);
      const artifactPath = getWaveformPath(sourceFingerprint);
      // No `await` may come between this check and the tracking. A page that closes cancels its
      // jobs and releases its files, so an entry added after that would stay behind.
      signal.throwIfAborted();
      this.trackArtifactForSource(request, artifactPath);
      if (await touchIfPresent(artifactPath)) return { artifactPath, cacheHit: true };

      const paths = { inputPath: request.sourcePath, outputPath: `${artifactPath}.partial` };
      try {
        // A crash may have left a partial file, and the sweep at startup looks only for those of
        // proxies.
        await rm(paths.outputPath, { force: true });
        await runMediaRequest({ kind: 'extract-waveform', ...paths, sourceFingerprint }, signal, request.onProgress);
        // The final name appears only once the file is complete, so a later request can't take a
        // half-written file for a cache hit.
        await rename(paths.outputPath, artifactPath);
      } finally {
        // Removes the rest of a failed run. An error here is ignored, so that it can't replace the
        // one that ended the job.
        await rm(paths.outputPath, { force: true }).catch(() => {});
      }
      report('waveform-complete', { elapsedMs: Date.now() - startMs, outputBytes: await sizeOf(artifactPath) });
      return { artifactPath, cacheHit: false };
    });
  }

  ensureProxy(request: PlaybackProxyRequest & Requester): Promise<PlaybackProxy> {
    return this.queue.enqueue(request, 'proxy', async (signal) => {
      await mkdir(getPlaybackProxyDir(), { recursive: true });
      // Comes before the lookup, so that the proxy found below isn't one that this step then
      // deletes.
      await this.evictProxyCache();
      const proxyPath = getProxyPath(await fingerprint(request.sourcePath));
      signal.throwIfAborted();
      this.trackArtifactForSource(request, proxyPath);
      const cacheHit = await touchIfPresent(proxyPath);
      if (!cacheHit) await this.createProxy(request, proxyPath, signal);
      return { proxyPath, playbackUrl: buildLocalMediaUrl(proxyPath), cacheHit };
    });
  }

  /**
   * The queue compares both values, so a page can't cancel the job of another page by its id.
   */
  cancel = (requestId: string, senderId: number): boolean => this.queue.cancel(senderId, requestId);
  cancelForSender = (senderId: number): void => void this.queue.cancel(senderId);

  /** Stops creating waveforms and proxies until `endUserTranscription` is called. Resolves when no job is running. */
  beginUserTranscription = (): Promise<void> => this.queue.hold();
  endUserTranscription = (): void => this.queue.release();

  async releaseTransientForSender(senderId: number): Promise<void> {
    const released = [...(this.transientArtifactsBySender.get(senderId) ?? [])];
    // Removes the page before looking for other holders, since it would otherwise count as one. If
    // page 1 held files A and B and page 2 holds B, only A is deleted, provided it isn't
    // persistent.
    this.transientArtifactsBySender.delete(senderId);
    const holders = [this.persistentArtifactPaths, ...this.transientArtifactsBySender.values()];
    const unused = released.filter((artifactPath) => !holders.some((held) => held.has(artifactPath)));
    // One file that can't be deleted doesn't keep the others, and the promise doesn't reject, so
    // callers may leave it unawaited.
    await Promise.allSettled(unused.map((artifactPath) => this.removeCachedArtifact(artifactPath)));
  }

  /**
   * Keeps the cached files of a saved project's videos. Never throws, since a save must not fail because of the cache.
   */
  async retainForSavedSources(sourcePaths: string[]): Promise<void> {
    const retain = async (sourcePath: string) => {
      const sourceFingerprint = await fingerprint(sourcePath);
      for (const artifactPath of [getProxyPath(sourceFingerprint), getWaveformPath(sourceFingerprint)]) {
        // Also registers a file that doesn't exist yet, so that one created later outlives its
        // editor.
        this.persistentArtifactPaths.add(artifactPath);
        await touchIfPresent(artifactPath);
      }
    };
    await Promise.allSettled(sourcePaths.map(retain));
  }

  async getCacheInfo(): Promise<DerivedMediaCacheInfo> {
    // Counts the whole cache folder, whereas the limit is applied to the sum of the proxies alone,
    // so the number shown can exceed it.
    const bytesUsed = await directoryBytes(getCacheRoot());
    return { bytesUsed, byteLimit: CACHE_LIMIT_BYTES, activeJobs: this.queue.jobCount };
  }

  async clearCache(): Promise<void> {
    if (this.queue.jobCount > 0) throw new Error('Optimized media is currently being generated.');
    await rm(getCacheRoot(), EVERYTHING);
    this.transientArtifactsBySender.clear();
    this.persistentArtifactPaths.clear();
    await this.initialize();
  }

  private async createProxy(request: PlaybackProxyRequest & Requester, proxyPath: string, signal: AbortSignal) {
    const { requestId, sourcePath, durationSeconds, onProgress } = request;
    const startMs = Date.now();
    const sourceBytes = await sizeOf(sourcePath);
    const estimatedOutputBytes = estimateProxyOutputBytes(sourceBytes, durationSeconds);
    report('proxy-start', { sourceBytes, durationSeconds, estimatedOutputBytes });
    await this.evictForDiskHeadroom(estimatedOutputBytes);

    const workFolder = getProxyWorkFolder(requestId);
    const outputPath = path.join(workFolder, 'proxy.mp4');
    try {
      // A proxy aborted for a transcription runs again with the same request id, so its folder may
      // still hold old output.
      await rm(workFolder, EVERYTHING);
      await mkdir(workFolder, { recursive: true });
      await runMediaRequest(
        { kind: 'create-proxy', inputPath: sourcePath, outputPath, ...PROXY_PROFILE },
        signal,
        onProgress,
      );
      const outputBytes = await sizeOf(outputPath);
      // Must precede the rename, because an empty file under the final name would count as a cache
      // hit from then on.
      if (outputBytes === 0) throw new Error('Playback proxy output is missing or empty.');
      await rename(outputPath, proxyPath);
      report('proxy-complete', { elapsedMs: Date.now() - startMs, outputBytes });
    } finally {
      await rm(workFolder, EVERYTHING).catch(() => {});
    }
    await this.evictProxyCache();
  }

  private trackArtifactForSource({ senderId, sourcePath }: WaveformRequest & Requester, artifactPath: string): void {
    // A file can be in both collections. The persistent entry then keeps it when the page closes.
    if (isSavedProjectAsset(sourcePath)) this.persistentArtifactPaths.add(artifactPath);
    const transient = this.transientArtifactsBySender.get(senderId) ?? new Set();
    this.transientArtifactsBySender.set(senderId, transient.add(artifactPath));
  }

  private async evictProxyCache(): Promise<void> {
    const totalBytes = (await listProxyFiles()).reduce((sum, { size }) => sum + size, 0);
    await this.evictProxies(totalBytes - CACHE_LIMIT_BYTES);
  }

  private async evictForDiskHeadroom(estimatedOutputBytes: number): Promise<void> {
    // With an estimate of 1 GiB, 6 GiB must be free. If only 4 GiB are, proxies of at least 2 GiB
    // are deleted, as far as there are that many.
    const requiredBytes = REQUIRED_FREE_HEADROOM_BYTES + estimatedOutputBytes;
    await this.evictProxies(requiredBytes - (await readFreeBytes()));
    // Measures again, because there may have been too few proxies to delete.
    if ((await readFreeBytes()) < requiredBytes) throw new Error('Not enough free disk space to optimize playback.');
  }

  /** Deletes the least recently used proxies until the given number of bytes is free or none is left. */
  private async evictProxies(byteCount: number): Promise<void> {
    // For 5 bytes and proxies of 2, 4 and 3 bytes in the order listed, the first two are deleted,
    // which leaves -1 and ends the loop.
    let remainingBytes = byteCount;
    for (const { filePath, size } of byteCount > 0 ? await listProxyFiles() : []) {
      if (remainingBytes <= 0) return;
      await this.removeCachedArtifact(filePath);
      remainingBytes -= size;
    }
  }

  private listArtifacts = async () => [...(await listProxyFiles()), ...(await listWaveformFiles())];

  private async removeCachedArtifact(artifactPath: string): Promise<void> {
    await rm(artifactPath, { force: true });
    this.persistentArtifactPaths.delete(artifactPath);
  }
}

export const derivedMediaManager = new DerivedMediaManager();
