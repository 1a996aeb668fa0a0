import { createHash } from 'node:crypto';
import { open } from 'node:fs/promises';
import type { Readable } from 'node:stream';
import type { ClientRequest, ClientRequestConstructorOptions, IncomingMessage } from 'electron';
import { UNREACHABLE_MESSAGE } from '#contracts/base/unreachable-message';
import type { ModelArchive } from './worker-protocol';

const MAX_REDIRECTS = 5;
const REDIRECT_STATUSES = new Set([301, 302, 303, 307, 308]);
/** Each report crosses two processes, and the archive comes in some ten thousand chunks. */
const PROGRESS_STEP = 0.005;
const STALL_MS = 2 * 60_000;

/** Opens a request on the runtime's network, which goes through the system's proxy and trusts its certificates. */
export type OpenDownload = (options: ClientRequestConstructorOptions) => ClientRequest;

const failure = (reason: string) => new Error(`Parakeet model download failed: ${reason}`);
const sizeMismatch = (expected: number, received: number) =>
  new Error(`Parakeet model archive size mismatch (expected ${expected}, received ${received})`);

/** Resolves with the answer that the redirects lead to. The signal ends the request, also while the answer is read. */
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
      // An error may come before the answer is read, which then tells of it.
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
    // The runtime's type doesn't say that it is a stream.
    yield* response as unknown as Readable;
  } catch {
    signal.throwIfAborted();
    // The system's own word for it, "aborted", reads like the user's doing.
    throw failure('the connection was lost. Check your internet connection, then try again.');
  }
}

/** Writes the archive to a file and checks it on the way. The caller deletes the file, also after a failure. */
export async function downloadArchive(
  archive: ModelArchive,
  filePath: string,
  onProgress: (fraction: number) => void,
  cancelSignal: AbortSignal,
  openRequest: OpenDownload,
): Promise<void> {
  // Also ends what is left of the request.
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
