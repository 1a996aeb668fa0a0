import { createHash } from 'node:crypto';
import { open } from 'node:fs/promises';
import type { Readable } from 'node:stream';
import type { ClientRequest, ClientRequestConstructorOptions, IncomingMessage } from 'electron';
import { UNREACHABLE_MESSAGE } from '#contracts/base/unreachable-message';
import type { ModelArchive } from './worker-protocol';

const MAX_REDIRECTS = 5;
const REDIRECT_STATUSES = new Set([301, 302, 303, 307, 308]);
/**
 * Smallest change of the download's progress to report. The archive comes in ten thousand chunks, and each report
 * crosses two processes.
 */
const PROGRESS_STEP = 0.005;
const STALL_MS = 2 * 60_000;

/** Opens a request through Electron's network stack, which uses the system's proxy and certificates. */
export type OpenDownload = (options: ClientRequestConstructorOptions) => ClientRequest;

const failure = (reason: string) => new Error(`Parakeet model download failed: ${reason}`);
const sizeMismatch = (expected: number, received: number) =>
  new Error(`Parakeet model archive size mismatch (expected ${expected}, received ${received})`);

/**
 * Follows redirects and resolves with the final response. The signal also aborts the request while the response is
 * being read.
 */
const request = (openRequest: OpenDownload, url: string, signal: AbortSignal) =>
  new Promise<IncomingMessage>((resolve, reject) => {
    signal.throwIfAborted();
    const opened = openRequest({ url, redirect: 'manual', credentials: 'omit', cache: 'no-store' });
    const fail = (error: unknown) => {
      reject(error);
      opened.abort();
    };
    let redirects = 0;
    opened.on('redirect', (_status, _method, location) => {
      const { protocol } = new URL(location);
      if (redirects === MAX_REDIRECTS) return fail(failure('too many redirects'));
      if (protocol !== new URL(url).protocol) return fail(failure(`redirect to ${protocol} refused`));
      redirects += 1;
      opened.followRedirect();
    });
    opened.on('response', (response) => {
      const { statusCode } = response;
      // Prevents an unhandled error before anybody reads the response. Reading it then throws the same error.
      response.on('error', () => {});
      if (statusCode === 200) resolve(response);
      else fail(failure(REDIRECT_STATUSES.has(statusCode) ? 'redirect missing location' : `HTTP ${statusCode}`));
    });
    opened.on('error', () => reject(failure(UNREACHABLE_MESSAGE)));
    signal.addEventListener('abort', () => fail(signal.reason), { once: true });
    opened.end();
  });

async function* chunksOf(response: IncomingMessage, signal: AbortSignal): AsyncGenerator<Buffer> {
  try {
    // Treats the response as a readable stream, although Electron's type doesn't say that it is one.
    yield* response as unknown as Readable;
  } catch {
    signal.throwIfAborted();
    // Replaces the system's message "aborted", which sounds as if the user had cancelled.
    throw failure('the connection was lost. Check your internet connection, then try again.');
  }
}

/**
 * Downloads the speech model's archive and checks its size and hash. The caller must delete the file, even after a
 * failure.
 */
export async function downloadArchive(
  archive: ModelArchive,
  filePath: string,
  onProgress: (fraction: number) => void,
  cancelSignal: AbortSignal,
  openRequest: OpenDownload,
): Promise<void> {
  // Aborts the download if anything below fails.
  const end = new AbortController();
  const signal = AbortSignal.any([cancelSignal, end.signal]);
  const stall = setTimeout(() => end.abort(failure('nothing has come for two minutes. Try again later.')), STALL_MS);
  const digest = createHash('sha256');
  let [received, reported] = [0, 0];
  try {
    const response = await request(openRequest, archive.url, signal);
    const announced = Number(response.headers['content-length']) || 0;
    if (announced > 0 && announced !== archive.bytes) throw sizeMismatch(archive.bytes, announced);
    const file = await open(filePath, 'wx');
    try {
      for await (const chunk of chunksOf(response, signal)) {
        stall.refresh();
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
    clearTimeout(stall);
    end.abort();
  }
  if (received !== archive.bytes) throw sizeMismatch(archive.bytes, received);
  if (digest.digest('hex') !== archive.sha256.toLowerCase())
    throw new Error('Parakeet model archive checksum mismatch');
}
