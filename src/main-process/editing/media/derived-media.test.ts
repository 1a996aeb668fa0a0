/*
 * Runs the media manager against real files in a temporary folder, with a shell script in place of
 * the media helper. The script writes its result to its fifth argument, so a test can make a job
 * succeed, fail halfway or produce nothing. Idle times are simulated through modification times or
 * a later clock value passed to eviction, and the amount of free disk space is mocked.
 */
import { randomUUID } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, statSync, truncateSync, utimesSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { getPlaybackProxyDir, getWaveformDir } from '../../shell/files/managed-folders';
import { app } from '../../testing/electron-double';
import { provideHelper } from '../../testing/provide-helper';
import { temporaryFolder } from '../../testing/temporary-folder';
import { fingerprint, readFreeBytes } from './artifact-files';
import { DerivedMediaManager } from './derived-media';

vi.mock('../../shell/diagnostics/local-diagnostics');
vi.mock('../../shell/files/local-media-server');
// With `spy`, the real functions keep running, and only `readFreeBytes` is overridden.
vi.mock('./artifact-files', { spy: true });

const MIB = 1024 ** 2;
const GIB = 1024 ** 3;
let folder: string;
let manager: DerivedMediaManager;

function createSourceFile(name: string, content: string | Buffer = name): string {
  const file = path.join(folder, name);
  mkdirSync(path.dirname(file), { recursive: true });
  writeFileSync(file, content);
  return file;
}

/** Creates a sparse file, which takes no disk space. */
function createProxyFile(name: string, byteCount: number, idleHours: number): void {
  const file = path.join(getPlaybackProxyDir(), name);
  const usedAt = new Date(Date.now() - idleHours * 60 * 60 * 1000);
  writeFileSync(file, '');
  truncateSync(file, byteCount);
  // Comes last, because writing and truncating would set the modification time, which counts as
  // the last use, to now.
  utimesSync(file, usedAt, usedAt);
}

const helperDoes = (script: string) => provideHelper(folder, 'lumarek-media-helper', script);
/**
 * Each call is a new request, so a cache hit can only come from the content of the source.
 */
const waveform = (sourcePath: string, senderId = 1) =>
  manager.ensureWaveform({ requestId: randomUUID(), sourcePath, senderId });
const proxy = (sourcePath: string) =>
  manager.ensureProxy({ requestId: randomUUID(), sourcePath, senderId: 1, durationSeconds: 60 });
/**
 * Leaves out the work folder itself but not its contents, so forgotten partial output would show
 * up.
 */
const listProxies = () => readdirSync(getPlaybackProxyDir(), { recursive: true }).filter((name) => name !== '.work');

beforeEach(async () => {
  folder = temporaryFolder();
  app.paths.userData = folder;
  vi.mocked(readFreeBytes).mockResolvedValue(100 * GIB);
  helperDoes('echo made > "$5"');
  manager = new DerivedMediaManager();
  await manager.initialize();
});

test('a file is told by its size and its two ends', async () => {
  const changedAt = (offset: number) =>
    fingerprint(createSourceFile('video', Buffer.alloc(3 * MIB).fill(1, offset, offset + 1)));
  // Of 3 MiB, the first and the last are hashed. Offsets 1 MiB and 2 MiB - 1 are the edges of the
  // unread middle, so both files look the same. One byte further out on either side changes the
  // hash.
  expect(await changedAt(MIB)).toBe(await changedAt(2 * MIB - 1));
  const others = [await changedAt(MIB), await changedAt(MIB - 1), await changedAt(2 * MIB)];
  expect(new Set([...others, await fingerprint(createSourceFile('longer', Buffer.alloc(4 * MIB)))]).size).toBe(4);
});

test('an artifact stays while an editor uses it, and then goes at once, or a day later if a project was saved with it', async () => {
  const { artifactPath } = await waveform(createSourceFile('screen.mp4', 'same'));
  expect(await waveform(createSourceFile('copy.mp4', 'same'), 2)).toEqual({ artifactPath, cacheHit: true });
  await manager.releaseTransientForSender(1);
  // Two days later the artifact is still there, because sender 2 holds it.
  await manager.evictExpiredCache(Date.now() + 48 * 60 * 60 * 1000);
  expect(existsSync(artifactPath)).toBe(true);
  await manager.releaseTransientForSender(2);
  expect(existsSync(artifactPath)).toBe(false);

  await waveform(createSourceFile('screen.mp4', 'same'));
  // The saved copy is matched by content, not by path. A source that is missing doesn't make the
  // call fail.
  await manager.retainForSavedSources([createSourceFile('Walk.lumarek/assets/video.mp4', 'same'), '/gone.mp4']);
  await manager.releaseTransientForSender(1);
  const expiryMs = statSync(artifactPath).mtimeMs + 24 * 60 * 60 * 1000;
  await manager.evictExpiredCache(expiryMs - 1);
  expect(existsSync(artifactPath)).toBe(true);
  await manager.evictExpiredCache(expiryMs + 1);
  expect(existsSync(artifactPath)).toBe(false);
});

test('a job that fails leaves nothing that could pass for its result', async () => {
  const source = createSourceFile('screen.mp4');
  helperDoes('echo half > "$5"; echo "no audio track" >&2; exit 1');
  await expect(waveform(source)).rejects.toThrow('no audio track');
  await expect(proxy(source)).rejects.toThrow('no audio track');
  // This helper reports success but leaves an empty file, which must not count as a proxy.
  helperDoes('touch "$5"');
  await expect(proxy(source)).rejects.toThrow('Playback proxy output is missing or empty.');
  expect([...readdirSync(getWaveformDir()), ...listProxies()]).toEqual([]);
});

test('the proxies that were used longest ago make room, for the cap and for the disk', async () => {
  createProxyFile('a.mp4', 7 * GIB, 1);
  createProxyFile('b.mp4', 7 * GIB, 3);
  createProxyFile('c.mp4', 7 * GIB, 2);
  createProxyFile('killed.mp4.partial', 1, 0);
  await manager.initialize();
  // 21 GiB is over the cap and 14 GiB is not, so only `b.mp4`, idle for three hours, has to go.
  // The partial file goes although it is new.
  expect(listProxies()).toEqual(['a.mp4', 'c.mp4']);

  // Only the first reading is low. Removing `c.mp4`, now the longest idle, is therefore enough,
  // and `a.mp4` stays.
  vi.mocked(readFreeBytes).mockResolvedValueOnce(5 * GIB);
  const { proxyPath } = await proxy(createSourceFile('screen.mp4'));
  expect(listProxies().sort()).toEqual(['a.mp4', path.basename(proxyPath)].sort());
  // Now space stays low whatever is deleted. A proxy of 60 s is estimated at the minimum of 512
  // MiB, yet 5 GiB free is still too little.
  vi.mocked(readFreeBytes).mockResolvedValue(5 * GIB);
  await expect(proxy(createSourceFile('other.mp4'))).rejects.toThrow(
    'Not enough free disk space to optimize playback.',
  );
});

test('the cache is not cleared under a job', async () => {
  // Not awaited, so that the job is still running when the cache is to be cleared.
  const making = waveform(createSourceFile('screen.mp4'));
  await expect(manager.clearCache()).rejects.toThrow('Optimized media is currently being generated.');
  await making;
  // The 5 bytes are "made" and a line break. Polling allows for a job count that drops slightly
  // after the result arrives.
  await expect.poll(() => manager.getCacheInfo()).toMatchObject({ bytesUsed: 5, activeJobs: 0 });
  await manager.clearCache();
  expect((await manager.getCacheInfo()).bytesUsed).toBe(0);
});
