import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { pipeline, Readable } from 'node:stream';

export interface Call {
  /** Method and path, such as `GET /auth/v1/user`. */
  readonly name: string;
  readonly query: URLSearchParams;
  readonly headers: IncomingMessage['headers'];
  /** The parsed JSON body, or undefined without one. Below `/storage/`, the stream of the body's bytes. */
  readonly body: unknown;
}

export interface Answer {
  status: number;
  /** Content of the response. A string is sent as an HTML page, a stream unchanged, everything else as JSON. */
  body?: unknown;
  headers?: Record<string, string>;
}

/**
 * What a call gets instead of its real answer: another answer, or a connection that is cut before ('cut') or after
 * ('cut answer') the call was carried out.
 */
export type Fault = Answer | 'cut' | 'cut answer';

export interface HttpService {
  readonly origin: string;
  /** Faults by the name of the call; `*` stands for every call. A fault lasts until it is removed. */
  readonly faults: Map<string, Fault>;
  /**
   * Registers a function that sees the name of every call before the answer. It can delay the call or return a fault.
   */
  intercept(interceptor: Interceptor | null): void;
  /** Rejects if an interceptor has failed, so that the error reaches the test that registered it. */
  close(): Promise<void>;
}

type Interceptor = (name: string) => Fault | undefined | Promise<Fault | undefined>;

const MAX_BODY_BYTES = 1024 * 1024;

async function readJson(request: IncomingMessage): Promise<unknown> {
  const chunks: Buffer[] = [];
  let bytes = 0;
  for await (const chunk of request as AsyncIterable<Buffer>) {
    bytes += chunk.length;
    if (bytes > MAX_BODY_BYTES) throw new RangeError(`The body is larger than ${MAX_BODY_BYTES} bytes.`);
    chunks.push(chunk);
  }
  return bytes === 0 ? undefined : JSON.parse(Buffer.concat(chunks).toString());
}

/**
 * Allows requests from the pages, which have other origins than the services. The allowed headers are listed, because
 * `*` wouldn't cover `Authorization`.
 */
function allowEveryOrigin(request: IncomingMessage, response: ServerResponse): void {
  response.setHeader('Access-Control-Allow-Origin', '*');
  response.setHeader('Access-Control-Allow-Methods', 'GET, HEAD, POST, PUT, PATCH, DELETE');
  const asked = request.headers['access-control-request-headers'];
  if (asked) response.setHeader('Access-Control-Allow-Headers', asked);
}

function send(response: ServerResponse, { status, body, headers }: Answer): void {
  if (body instanceof Readable) return void pipeline(body, response.writeHead(status, headers), () => {});
  const isText = typeof body === 'string';
  const type = isText ? 'text/html; charset=utf-8' : 'application/json';
  response.writeHead(status, { ...(body !== undefined && { 'Content-Type': type }), ...headers });
  response.end(isText ? body : JSON.stringify(body));
}

/** An error response in the hosted backend's format. */
export const refuse = (status: number, code: string, message: string): Answer => ({
  status,
  body: { code: status, error_code: code, msg: message },
});

/** Serves calls on the loopback address, on the preferred port if it is free and on any other port if not. */
export async function startHttpService(
  answer: (call: Call) => Answer | Promise<Answer>,
  preferredPort = 0,
): Promise<HttpService> {
  const faults = new Map<string, Fault>();
  let interceptor: Interceptor | null = null;
  let interceptorError: unknown = null;

  const server = createServer(async (request, response) => {
    allowEveryOrigin(request, response);
    if (request.method === 'OPTIONS') return send(response, { status: 204 });

    const address = `http://localhost${request.url}`;
    if (!URL.canParse(address)) return send(response, { status: 400 });
    const { pathname, searchParams } = new URL(address);
    const name = `${request.method} ${pathname}`;
    const fail = (status: number, code: string, error: unknown) =>
      send(response, refuse(status, code, (error as Error).message));
    let fault: Fault | undefined;
    try {
      fault = faults.get(name) ?? faults.get('*') ?? (await interceptor?.(name));
    } catch (error) {
      interceptorError ??= error;
      return fail(500, 'unexpected_failure', error);
    }
    if (fault === 'cut') return void request.socket.destroy();
    if (typeof fault === 'object') return send(response, fault);

    let body: unknown;
    try {
      body = pathname.startsWith('/storage/') ? request : await readJson(request);
    } catch (error) {
      return fail(400, 'bad_json', error);
    }
    try {
      const result = await answer({ name, query: searchParams, headers: request.headers, body });
      if (fault === 'cut answer') request.socket.destroy();
      else send(response, result);
    } catch (error) {
      // Reports an error of this stand-in as the server's own, because the request may be correct.
      fail(500, 'unexpected_failure', error);
    }
  });

  const listen = (port: number) => once(server.listen(port, '127.0.0.1'), 'listening');
  await listen(preferredPort).catch(() => listen(0));
  return {
    origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    faults,
    intercept(next) {
      interceptor = next;
    },
    async close() {
      await new Promise<void>((resolve) => {
        server.close(() => resolve());
        server.closeAllConnections();
      });
      if (interceptorError !== null) throw interceptorError;
    },
  };
}
