import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { open } from 'node:fs/promises';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { pipeline } from 'node:stream/promises';
import { messageOf } from '#contracts/base/message-of';
import { explainChangedMedia, explainMissingMedia } from '#contracts/export/explain-media-failure';

export type Route = (request: IncomingMessage, response: ServerResponse, query: URLSearchParams) => unknown;

/** Sends a file to the browser, or the range of it that the request asks for. */
export async function sendFile(request: IncomingMessage, response: ServerResponse, filePath: string): Promise<void> {
  const file = await open(filePath).catch((error: NodeJS.ErrnoException) => {
    throw error.code === 'ENOENT' ? new Error(explainMissingMedia(filePath)) : error;
  });
  const { size } = await file.stat();
  const [, from, to] = /^bytes=(\d+)-(\d*)$/.exec(request.headers.range ?? '') ?? [];
  const [start, end] = [Number(from ?? 0), Math.min(to ? Number(to) : size, size - 1)];
  if (start > end) {
    await file.close();
    throw new Error(explainChangedMedia(filePath));
  }
  response.writeHead(from ? 206 : 200, {
    'Content-Length': end - start + 1,
    'Cache-Control': 'no-store',
    ...(from && { 'Content-Range': `bytes ${start}-${end}/${size}` }),
  });
  // Ignores errors, because a reader that has enough data closes the connection.
  await pipeline(file.createReadStream({ start, end }), response).catch(() => {});
}

/** Serves request handlers on this machine, below a secret path. Their results are sent as JSON. */
export async function serveRoutes(routes: Readonly<Record<string, Route>>): Promise<{ url: string; close(): void }> {
  const prefix = `/${randomUUID()}/`;
  const server = createServer(async (request, response) => {
    try {
      const { pathname, searchParams } = new URL(request.url ?? '', 'http://localhost');
      const name = pathname.startsWith(prefix) ? pathname.slice(prefix.length) : '';
      if (!Object.hasOwn(routes, name)) throw new Error('There is nothing at this address.');
      const answer = await routes[name]!(request, response, searchParams);
      if (!response.headersSent) response.end(JSON.stringify(answer ?? null));
    } catch (error) {
      response.writeHead(500).end(messageOf(error));
    }
  });
  // Keeps idle connections open, since a worker may draw for a long time between two requests.
  server.keepAliveTimeout = 0;
  await once(server.listen(0, '127.0.0.1'), 'listening');
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}${prefix}`,
    close: () => server.close().closeAllConnections(),
  };
}
