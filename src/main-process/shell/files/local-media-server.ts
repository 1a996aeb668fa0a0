/**
 * Serves videos to the editors' video elements, which request many ranges of a file while playing and seeking. That
 * only works well with a real HTTP connection. Every URL contains the running server's secret token.
 */
import { randomUUID, timingSafeEqual } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { app } from 'electron';
import { APP_SCHEME_ORIGIN } from '#contracts/application/addresses';
import { type LocalMediaServerInfo, mediaUrlOf } from '#contracts/application/media-server';
import { registerIpc } from '../ipc/register-ipc';
import { getDevelopmentPageOrigin } from '../windows/window-lifecycle';
import { ANY_ORIGIN, serveFileRange } from './file-range-response';
import { assertManagedReadPath } from './managed-paths';

const LOOPBACK = '127.0.0.1';

let current: LocalMediaServerInfo | null = null;
let starting: Promise<LocalMediaServerInfo> | null = null;

function refuse(response: ServerResponse, status: number, message: string): void {
  response.writeHead(status, ANY_ORIGIN).end(message);
}

function tokensMatch(given: string | null, token: string): boolean {
  const [givenBytes, tokenBytes] = [Buffer.from(given ?? ''), Buffer.from(token)];
  return givenBytes.length === tokenBytes.length && timingSafeEqual(givenBytes, tokenBytes);
}

async function serveMedia(request: IncomingMessage, response: ServerResponse, token: string): Promise<void> {
  if (request.method !== 'GET' && request.method !== 'HEAD') return refuse(response, 405, 'Method not allowed');
  const { origin } = request.headers;
  if (origin !== undefined && origin !== APP_SCHEME_ORIGIN && origin !== getDevelopmentPageOrigin()) {
    return refuse(response, 403, 'Forbidden origin');
  }
  const address = `http://${LOOPBACK}${request.url}`;
  if (!URL.canParse(address)) return refuse(response, 404, 'Not found');
  const { pathname, searchParams } = new URL(address);
  if (pathname !== '/media') return refuse(response, 404, 'Not found');
  if (!tokensMatch(searchParams.get('token'), token)) return refuse(response, 401, 'Unauthorized');
  const namedPath = searchParams.get('path');
  if (!namedPath) return refuse(response, 400, 'Missing path');

  let filePath: string;
  try {
    filePath = await assertManagedReadPath(namedPath, 'mediaPath');
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException;
    return refuse(response, code === 'ENOENT' ? 404 : 403, message);
  }
  await serveFileRange(filePath, request, response, ANY_ORIGIN);
}

async function openServer(): Promise<LocalMediaServerInfo> {
  const token = randomUUID();
  const server = createServer((request, response) => {
    serveMedia(request, response, token).catch((error) => {
      console.error('[local-media-server] request failed:', error);
      if (!response.headersSent) response.writeHead(500, ANY_ORIGIN);
      response.end('Internal error');
    });
  });
  server.listen(0, LOOPBACK);
  await once(server, 'listening');

  server.on('error', (error) => console.error('[local-media-server] a connection failed:', error));

  const info = { origin: `http://${LOOPBACK}:${(server.address() as AddressInfo).port}`, token };
  // Closes the server as late as possible, so that the editors' videos still play after a cancelled quit or a failed
  // update.
  app.once('quit', () => {
    current = null;
    server.close();
    server.closeAllConnections();
  });
  current = info;
  return info;
}

/** Returns the running media server, or starts one. */
export async function startLocalMediaServer(): Promise<LocalMediaServerInfo> {
  if (current) return current;
  starting ??= openServer().finally(() => {
    starting = null;
  });
  return starting;
}

export function getLocalMediaServerInfo(): LocalMediaServerInfo {
  if (!current) throw new Error('Local media server has not started yet.');
  return current;
}

/** Returns the URL of a file. Files outside the folders that pages may access are refused. */
export const buildLocalMediaUrl = (filePath: string) => mediaUrlOf(getLocalMediaServerInfo(), filePath);

export function registerMediaServerHandlers(): void {
  registerIpc('media-server:get-origin', startLocalMediaServer);
}
