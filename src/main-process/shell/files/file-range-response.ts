/**
 * Answers requests for local files, either complete or a range of bytes. The user's files are streamed and never read
 * into memory.
 */
import type { FileHandle } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { contentTypeForPath } from './content-types';
import { recordFileRangeResponse } from './file-range-metrics';
import { openRegularFile } from './regular-files';

/** A range of bytes, including both ends. */
interface ByteRange {
  start: number;
  end: number;
}

/** Pages have another origin. Without this header, an error response would look to them like a network failure. */
export const ANY_ORIGIN = { 'Access-Control-Allow-Origin': '*' };
const CHUNK_BYTES = 256 * 1024;
/**
 * Sizes and pauses with which a response begins after a seek. The page may need only little of the data, but reads all
 * that has arrived.
 */
const GENTLE_START = { bytes: 512 * 1024, chunkBytes: 128 * 1024, pauseMs: 4 };

/** Whether the range starts inside the file and has no end, as media elements request it after a seek. */
const followsSeek = (header: string | undefined) => /^bytes=[1-9]\d*-\s*$/.test(header ?? '');

/** Parses a `Range` header. Returns null if it asks for the whole file. Several ranges aren't supported. */
function parseSingleByteRange(header: string | null | undefined, size: number): ByteRange | null | 'invalid' {
  if (!header) return null;
  const [, first, second] = /^bytes=(\d*)-(\d*)\s*$/.exec(header) ?? [];
  if (!Number.isSafeInteger(size) || size <= 0 || (!first && !second)) return 'invalid';

  if (!first) {
    const length = Number(second);
    return Number.isSafeInteger(length) && length > 0
      ? { start: Math.max(0, size - length), end: size - 1 }
      : 'invalid';
  }
  const start = Number(first);
  const end = second ? Number(second) : size - 1;
  if (!Number.isSafeInteger(start) || !Number.isSafeInteger(end) || end < start || start >= size) return 'invalid';
  return { start, end: Math.min(end, size - 1) };
}

/** Reads a range of a file, at most one chunk ahead. Fails if the file has become shorter. */
function readRange(file: FileHandle, { start, end }: ByteRange, startsGently: boolean): Readable {
  let position = start;
  async function readChunk() {
    const isGentle = startsGently && position < start + GENTLE_START.bytes;
    if (isGentle && position > start) await wait(GENTLE_START.pauseMs);
    const length = Math.min(isGentle ? GENTLE_START.chunkBytes : CHUNK_BYTES, end - position + 1);
    return file.read(Buffer.allocUnsafe(length), 0, length, position);
  }
  return new Readable({
    highWaterMark: CHUNK_BYTES,
    read() {
      if (position > end) {
        this.push(null);
        return;
      }
      readChunk().then(
        ({ bytesRead, buffer }) => {
          if (this.destroyed) return;
          position += bytesRead;
          if (bytesRead > 0) this.push(buffer.subarray(0, bytesRead));
          else this.destroy(new Error(`The file ended at byte ${position}; ${end + 1} were announced.`));
        },
        (error) => this.destroy(error),
      );
    },
    destroy(error, done) {
      file.close().then(
        () => done(error),
        (closeError) => done(error ?? closeError),
      );
    },
  });
}

interface FileRequest {
  method: string;
  range: string | null | undefined;
  startsGently?: boolean;
}

interface AnswerHead {
  status: number;
  headers: Record<string, string>;
  /** Range of the response's body; null without a body. */
  served: ByteRange | null;
}

function describeAnswer({ method, range: rangeHeader }: FileRequest, size: number, contentType: string): AnswerHead {
  const headers: Record<string, string> = {
    'Accept-Ranges': 'bytes',
    // Lets pages of another origin read these headers, from which they learn the file's size.
    'Access-Control-Expose-Headers': 'Accept-Ranges, Content-Range',
    'Content-Type': contentType,
  };
  const range = parseSingleByteRange(rangeHeader, size);
  if (range === 'invalid') {
    Object.assign(headers, { 'Content-Range': `bytes */${size}`, 'Content-Length': '0' });
    return { status: 416, headers, served: null };
  }
  const { start, end } = range ?? { start: 0, end: size - 1 };
  const length = end - start + 1;
  headers['Content-Length'] = String(length);
  if (range) headers['Content-Range'] = `bytes ${start}-${end}/${size}`;
  return { status: range ? 206 : 200, headers, served: method === 'HEAD' || length === 0 ? null : { start, end } };
}

interface FileAnswer {
  status: number;
  headers: Record<string, string>;
  /** Body of the response. A stream keeps the file open until it ends or is destroyed. */
  body: Readable | string | null;
  bodyBytes: number;
}

async function answerWithFile(filePath: string, request: FileRequest): Promise<FileAnswer> {
  const opened = await openRegularFile(filePath).catch(() => null);
  if (!opened) return { status: 404, headers: {}, body: 'File not found', bodyBytes: 0 };
  const { file, facts } = opened;
  const { status, headers, served } = describeAnswer(request, facts.size, contentTypeForPath(filePath));
  headers['Last-Modified'] = facts.mtime.toUTCString();
  if (!served) {
    await file.close();
    return { status, headers, body: null, bodyBytes: 0 };
  }
  const body = readRange(file, served, request.startsGently === true);
  return { status, headers, body, bodyBytes: served.end - served.start + 1 };
}

/** Sends a range of a file. Resolves when the response is written or the connection has failed. */
export async function serveFileRange(
  filePath: string,
  request: IncomingMessage,
  response: ServerResponse,
  extraHeaders: Record<string, string>,
): Promise<void> {
  const method = request.method ?? 'GET';
  const { range } = request.headers;
  const fileRequest = { method, range, startsGently: followsSeek(range) };
  const { status, headers, body, bodyBytes } = await answerWithFile(filePath, fileRequest);
  recordFileRangeResponse(status, bodyBytes, method, status !== 404 && Boolean(range));
  response.writeHead(status, { ...extraHeaders, ...headers });
  if (!(body instanceof Readable)) {
    response.end(body);
    return;
  }
  // Ignores errors: the page has closed the connection, or the file couldn't be read. `pipeline` then destroys the
  // connection, because the page would wait for the rest on an open one.
  await pipeline(body, response).catch(() => {});
}

const toFileRequest = ({ method, headers }: Request): FileRequest => ({ method, range: headers.get('Range') });

/** Answers a request on the application's URL schemes with a file, or with the requested range of it. */
export async function respondWithFile(filePath: string, request: Request): Promise<Response> {
  const { status, headers, body } = await answerWithFile(filePath, toFileRequest(request));
  const stream = body instanceof Readable ? (Readable.toWeb(body) as ReadableStream<Uint8Array>) : body;
  return new Response(stream, { status, headers });
}

/** Answers a request with data that is already in memory, or with the requested range of it. */
export function respondWithBytes(bytes: Uint8Array<ArrayBuffer>, request: Request, contentType: string): Response {
  const { status, headers, served } = describeAnswer(toFileRequest(request), bytes.length, contentType);
  return new Response(served && bytes.subarray(served.start, served.end + 1), { status, headers });
}
