/*
 * Turns a request for a file into a response, either whole or cut to one byte range. The file is
 * opened once to check it and closed again before the answer exists; the body opens it anew by its
 * path when somebody reads. Each body is also registered with its path and bounds, so whoever
 * holds the response can look these up and send the bytes without reading the stream. Failures are
 * thrown as errors with Chromium's "net::" codes.
 */
import { createReadStream } from 'node:fs';
import { open } from 'node:fs/promises';
import path from 'node:path';
import { Readable } from 'node:stream';
import { fileURLToPath } from 'node:url';

const CONTENT_TYPES: Record<string, string> = {
  '.aac': 'audio/aac',
  '.css': 'text/css',
  '.gif': 'image/gif',
  '.htm': 'text/html',
  '.html': 'text/html',
  '.ico': 'image/x-icon',
  '.jpeg': 'image/jpeg',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript',
  '.json': 'application/json',
  '.m4a': 'audio/x-m4a',
  '.mjs': 'text/javascript',
  '.mov': 'video/quicktime',
  '.mp3': 'audio/mpeg',
  '.mp4': 'video/mp4',
  '.ogg': 'audio/ogg',
  '.pdf': 'application/pdf',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.ttf': 'font/ttf',
  '.txt': 'text/plain',
  '.wasm': 'application/wasm',
  '.wav': 'audio/wav',
  '.webm': 'video/webm',
  '.webp': 'image/webp',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
};

export interface FileSlice {
  file: string;
  start: number;
  /** Inclusive. */
  end: number;
}

/** Lets the page server send a file itself instead of pulling it through the response's body. */
const sliceByBody = new WeakMap<ReadableStream, FileSlice>();

export const fileSliceOf = (body: ReadableStream): FileSlice | undefined => sliceByBody.get(body);

const failure = (code: string) => new Error(`net::${code}`);

/**
 * Gives null without a header, and "invalid" for several ranges or bounds outside the file. Of 10
 * bytes, "bytes=2-5" gives 2 to 5, "bytes=-3" gives 7 to 9, and "bytes=4-99" is cut to 4 to 9.
 */
function parseRange(value: string | null, size: number): { start: number; end: number } | 'invalid' | null {
  const [, first, last] = value?.match(/^bytes=(\d*)-(\d*)$/) ?? [];
  if (value === null) return null;
  if (!first && !last) return 'invalid';
  const start = first ? Number(first) : Math.max(0, size - Number(last));
  const end = first && last ? Math.min(Number(last), size - 1) : size - 1;
  return start <= end && start < size ? { start, end } : 'invalid';
}

/** Answers a request for a `file:` address; of a range it reads no more than that. */
export async function fetchFile(request: Request): Promise<Response> {
  const file = fileURLToPath(request.url);
  const handle = await open(file, 'r').catch((error: NodeJS.ErrnoException) => {
    throw failure(error.code === 'EACCES' ? 'ERR_ACCESS_DENIED' : 'ERR_FILE_NOT_FOUND');
  });
  const stats = await handle.stat().finally(() => handle.close());
  // Opening a folder for reading can succeed, so it is refused here.
  if (!stats.isFile()) throw failure('ERR_FILE_NOT_FOUND');

  const range = parseRange(request.headers.get('range'), stats.size);
  if (range === 'invalid') throw failure('ERR_REQUEST_RANGE_NOT_SATISFIABLE');
  // For an empty file the end is -1, which makes the length 0 and leads to the answer without a
  // body below.
  const { start, end } = range ?? { start: 0, end: stats.size - 1 };
  const headers = new Headers({
    'content-type': CONTENT_TYPES[path.extname(file).toLowerCase()] ?? 'application/octet-stream',
    'content-length': String(end - start + 1),
    'accept-ranges': 'bytes',
    'last-modified': stats.mtime.toUTCString(),
  });
  if (range) headers.set('content-range', `bytes ${start}-${end}/${stats.size}`);
  const status = range ? 206 : 200;
  if (request.method === 'HEAD' || end < start) return new Response(null, { status, headers });

  const body = lazyFileStream({ file, start, end });
  sliceByBody.set(body, { file, start, end });
  return new Response(body, { status, headers });
}

/** Opens the file at the first read, so that a body which nobody reads holds nothing. */
function lazyFileStream({ file, start, end }: FileSlice): ReadableStream<Uint8Array> {
  // Stays null until the first pull. The high water mark of 0 matters here, since the default
  // would pull a chunk before anybody reads.
  let chunks: AsyncIterator<Uint8Array> | null = null;
  return new ReadableStream<Uint8Array>(
    {
      async pull(controller) {
        chunks ??= Readable.prototype[Symbol.asyncIterator].call(createReadStream(file, { start, end }));
        const { done, value } = await chunks.next();
        if (done) controller.close();
        else controller.enqueue(value);
      },
      async cancel() {
        // Ending the iterator destroys the file stream. Without a first read there is nothing to
        // end.
        await chunks?.return?.();
      },
    },
    { highWaterMark: 0 },
  );
}
