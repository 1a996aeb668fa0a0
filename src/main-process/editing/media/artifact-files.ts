/** Manages the cached waveforms and proxies. A file's modification time is the time of its last use. */
import { createHash } from 'node:crypto';
import { open, readdir, stat, statfs, utimes } from 'node:fs/promises';
import path from 'node:path';
import { getPlaybackProxyDir, getWaveformDir } from '../../shell/files/managed-folders';

const MIB = 1024 * 1024;
const SAMPLE_BYTES = MIB;
const PROXY_PROFILE_VERSION = 'h264-1920-30-gop025-v1';
const MAX_PROXY_BITRATE_BYTES_PER_SECOND = 1_000_000;
const PROXY_ESTIMATE_OVERHEAD_BYTES = 64 * MIB;

interface CachedArtifact {
  filePath: string;
  size: number;
  usedAtMs: number;
}

const sha256 = (text: string) => createHash('sha256').update(text).digest('hex');

/** Identifies a file by its size, beginning and end, so that copies share the same cached files. */
export async function fingerprint(sourcePath: string): Promise<string> {
  const file = await open(sourcePath, 'r');
  try {
    const { size } = await file.stat();
    const headBytes = Math.min(SAMPLE_BYTES, size);
    const tailBytes = Math.min(SAMPLE_BYTES, size - headBytes);
    const read = async (length: number, position: number) =>
      (await file.read(Buffer.alloc(length), 0, length, position)).buffer;
    const hash = createHash('sha256').update(String(size));
    hash.update(await read(headBytes, 0));
    hash.update(await read(tailBytes, size - tailBytes));
    return hash.digest('hex');
  } finally {
    await file.close();
  }
}

export const getWaveformPath = (sourceFingerprint: string) =>
  path.join(getWaveformDir(), `${sourceFingerprint}.waveform.json`);

export const getProxyPath = (sourceFingerprint: string) =>
  path.join(getPlaybackProxyDir(), `${sha256(`${sourceFingerprint}:${PROXY_PROFILE_VERSION}`)}.mp4`);

export const getProxyWorkRoot = () => path.join(getPlaybackProxyDir(), '.work');
export const getProxyWorkFolder = (requestId: string) => path.join(getProxyWorkRoot(), sha256(requestId).slice(0, 24));

/** Returns a file's size in bytes, or 0 if it isn't a file. */
export async function sizeOf(filePath: string): Promise<number> {
  const facts = await stat(filePath).catch(() => null);
  return facts?.isFile() ? facts.size : 0;
}

/** Marks a cached file as used. Returns false if it doesn't exist. */
export async function touchIfPresent(filePath: string): Promise<boolean> {
  if ((await sizeOf(filePath)) === 0) return false;
  const now = new Date();
  await utimes(filePath, now, now).catch(() => {});
  return true;
}

/** Lists cached files, the least recently used first. */
async function listArtifacts(folder: string, suffix: string): Promise<CachedArtifact[]> {
  const names = (await readdir(folder).catch(() => [])).filter((name) => name.endsWith(suffix));
  const found = names.map(async (name) => {
    const filePath = path.join(folder, name);
    const facts = await stat(filePath).catch(() => null);
    return facts?.isFile() ? [{ filePath, size: facts.size, usedAtMs: facts.mtimeMs }] : [];
  });
  return (await Promise.all(found)).flat().sort((one, other) => one.usedAtMs - other.usedAtMs);
}

export const listProxyFiles = () => listArtifacts(getPlaybackProxyDir(), '.mp4');
export const listWaveformFiles = () => listArtifacts(getWaveformDir(), '.waveform.json');

export async function readFreeBytes(): Promise<number> {
  const { bavail, bsize } = await statfs(getPlaybackProxyDir());
  return bavail * bsize;
}

/**
 * Estimates the size of a proxy (a copy of a video that is faster to seek in) generously, so that proxies never fill
 * the disk.
 */
export function estimateProxyOutputBytes(sourceBytes: number, durationSeconds: number): number {
  const byDuration = durationSeconds * MAX_PROXY_BITRATE_BYTES_PER_SECOND * 1.15 + PROXY_ESTIMATE_OVERHEAD_BYTES;
  return Math.max(512 * MIB, Math.min(sourceBytes, 4096 * MIB), Math.ceil(byDuration));
}
