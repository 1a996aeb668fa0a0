import { createHash } from 'node:crypto';
import { open } from 'node:fs/promises';
import http, { type IncomingMessage } from 'node:http';
import https from 'node:https';
import { messageOf } from '#contracts/base/message-of';
import type { ModelArchive } from './worker-protocol';

const MAX_REDIRECTS = 5;
const REDIRECT_STATUSES = new Set([301, 302, 303, 307, 308]);
/** Each report crosses two processes, and the archive comes in some ten thousand chunks. */
const PROGRESS_STEP = 0.005;

const failure = (reason: string) => new Error(`Parakeet model download failed: ${reason}`);
const sizeMismatch = (expected: number, received: number) =>
  new Error(`Parakeet model archive size mismatch (expected ${expected}, received ${received})`);

const request = (url: URL, signal: AbortSignal) =>
  new Promise<IncomingMessage>((resolve, reject) => {
    (url.protocol === 'https:' ? https : http)
      .get(url, { signal, agent: false }, resolve)
      .on('error', (error: NodeJS.ErrnoException) => reject(failure(messageOf(error) || String(error.code))));
  });

async function followRedirects(first: URL, signal: AbortSignal): Promise<IncomingMessage> {
  for (let [url, redirects] = [first, 0]; ; redirects += 1) {
    const response = await request(url, signal);
    const { statusCode = 0, headers } = response;
    if (statusCode === 200) return response;
    response.destroy();
    if (!REDIRECT_STATUSES.has(statusCode)) throw failure(`HTTP ${statusCode}`);
    if (!headers.location) throw failure('redirect missing location');
    if (redirects === MAX_REDIRECTS) throw failure('too many redirects');
    url = new URL(headers.location, url);
    if (url.protocol !== first.protocol) throw failure(`redirect to ${url.protocol} refused`);
  }
}

async function* chunksOf(response: IncomingMessage): AsyncGenerator<Buffer> {
  try {
    yield* response;
  } catch {
    // The system's own word for it, "aborted", reads like the user's doing.
    throw failure('the connection was lost. Check your internet connection, then try again.');
  }
}

/** Writes the archive to a file and checks it on the way. The caller deletes the file, also after a failure. */
export async function downloadArchive(
  archive: ModelArchive,
  filePath: string,
  onProgress: (fraction: number) => void,
  signal: AbortSignal,
): Promise<void> {
  const response = await followRedirects(new URL(archive.url), signal);
  const digest = createHash('sha256');
  let [received, reported] = [0, 0];
  try {
    const announced = Number(response.headers['content-length']) || 0;
    if (announced > 0 && announced !== archive.bytes) throw sizeMismatch(archive.bytes, announced);
    const file = await open(filePath, 'wx');
    try {
      for await (const chunk of chunksOf(response)) {
        received += chunk.length;
        if (received > archive.bytes) throw new Error('Parakeet model archive exceeded its pinned size');
        digest.update(chunk);
        await file.writeFile(chunk);
        if (announced === 0 || (received < announced && (received - reported) / announced < PROGRESS_STEP)) continue;
        reported = received;
        onProgress(received / announced);
      }
    } finally {
      await file.close();
    }
  } finally {
    response.destroy();
  }
  if (received !== archive.bytes) throw sizeMismatch(archive.bytes, received);
  if (digest.digest('hex') !== archive.sha256.toLowerCase())
    throw new Error('Parakeet model archive checksum mismatch');
}
