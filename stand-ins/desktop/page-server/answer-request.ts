import type { IncomingMessage, ServerResponse } from 'node:http';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { ReadableStream as NodeReadableStream } from 'node:stream/web';

export type RequestHandler = (request: Request) => Response | Promise<Response>;

function toRequest(message: IncomingMessage, url: string): Request {
  const headers = new Headers();
  for (const [name, value] of Object.entries(message.headers)) {
    if (typeof value === 'string' && name !== 'host' && name !== 'connection') headers.set(name, value);
  }
  const method = message.method ?? 'GET';
  if (method === 'GET' || method === 'HEAD') return new Request(url, { method, headers });
  const body = Readable.toWeb(message) as unknown as BodyInit;
  return new Request(url, { method, headers, body, duplex: 'half' } as RequestInit);
}

/** Answers a page's HTTP request with the application's handler for the original URL. */
export async function answerRequest(
  message: IncomingMessage,
  answer: ServerResponse,
  url: string,
  handler: RequestHandler,
): Promise<void> {
  let response: Response;
  try {
    response = await handler(toRequest(message, url));
  } catch (error) {
    console.error(`The handler of "${url}" failed:`, error);
    answer.destroy();
    return;
  }
  answer.writeHead(response.status, response.statusText || undefined, Object.fromEntries(response.headers));
  if (!response.body || message.method === 'HEAD') {
    answer.end();
    return;
  }
  // A media element often stops reading early; the pipeline then closes the file. After a failed read, the connection
  // is cut, because the page would wait for the announced bytes.
  await pipeline(Readable.fromWeb(response.body as unknown as NodeReadableStream), answer).catch(() =>
    answer.destroy(),
  );
}
