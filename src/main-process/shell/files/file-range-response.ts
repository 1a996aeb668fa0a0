/** Answers requests for local files, whole or one range of bytes. Those of the user are never held in memory. */
import type { FileHandle } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { contentTypeForPath } from './content-types';
import { recordFileRangeResponse } from './file-range-metrics';
import { openRegularFile } from './regular-files';

/** Both ends belong to the range. */
interface ByteRange {
  start: number;
  end: number;
}

/** Pages ask from another origin: without this header, even a refusal would look to them like a broken network. */
export const ANY_ORIGIN = { 'Access-Control-Allow-Origin': '*' };
const CHUNK_BYTES = 256 * 1024;
/**
 * After a seek, a page first reads everything that has arrived, on its main thread, and only then notices that it
 * needed little of it. So the answer to a seek begins with small chunks and short pauses.
 */
const GENTLE_START = { bytes: 512 * 1024, chunkBytes: 128 * 1024, pauseMs: 4 };

/** Whether a range goes on from inside the file, without an end: a media element asks so after a seek. */
const followsSeek = (header: string | undefined) => /^bytes=[1-9]\d*-\s*$/.test(header ?? '');

/** Null when the whole file is asked for. Several ranges at once are never served. */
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

/** Reads one chunk ahead at most, and fails when the file has become shorter than the range. */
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
  /** What the body consists of; null when there is none. */
  served: ByteRange | null;
}

function describeAnswer({ method, range: rangeHeader }: FileRequest, size: number, contentType: string): AnswerHead {
  const headers: Record<string, string> = {
    'Accept-Ranges': 'bytes',
    // Pages read files from another origin, and learn the size of one from the answer to a range.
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
  /** A stream holds the file open until it has ended or is destroyed. */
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

/** Completes when the answer is written, or cannot be written any further. */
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
  // A failure here is a page that went away or a file that could not be read to its end. Either way the connection
  // is destroyed: after a short answer on a connection that stays open, the page would wait for the rest.
  await pipeline(body, response).catch(() => {});
}

const toFileRequest = ({ method, headers }: Request): FileRequest => ({ method, range: headers.get('Range') });

/** The same answer for a request that came through one of the application's own URL schemes. */
export async function respondWithFile(filePath: string, request: Request): Promise<Response> {
  const { status, headers, body } = await answerWithFile(filePath, toFileRequest(request));
  const stream = body instanceof Readable ? (Readable.toWeb(body) as ReadableStream<Uint8Array>) : body;
  return new Response(stream, { status, headers });
}

/** The same for a small file that has been read already. */
export function respondWithBytes(bytes: Uint8Array<ArrayBuffer>, request: Request, contentType: string): Response {
  const { status, headers, served } = describeAnswer(toFileRequest(request), bytes.length, contentType);
  return new Response(served && bytes.subarray(served.start, served.end + 1), { status, headers });
}
