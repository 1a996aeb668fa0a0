/**
 * Serves the sign-in page of a packaged application over HTTP, because the captcha doesn't work on the application's
 * own URL scheme.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { pipeline } from 'node:stream/promises';
import { getPageFolder, respondWithPage } from '../../shell/files/app-protocol';
import { LOOPBACK_HOST, LoopbackServer } from './loopback-server';

const logFailure = (error: unknown) => console.error('[local-auth-renderer-server] request failed:', error);

/**
 * Answers one request with a file below `outRoot`. Method and host are checked first, so a refused
 * request never reaches the files.
 */
async function answer({ method, headers, socket, url }: IncomingMessage, response: ServerResponse, outRoot: string) {
  if (method !== 'GET' && method !== 'HEAD') return void response.writeHead(405).end('Method not allowed');
  const host = `${LOOPBACK_HOST}:${socket.localPort}`;
  if (headers.host !== host) return void response.writeHead(403).end('Forbidden host');
  const page = await respondWithPage(new Request(`http://${host}${url}`, { method }), outRoot);
  response.writeHead(page.status, Object.fromEntries(page.headers));
  // A page without a body becomes an empty list, so that the pipeline still ends the response.
  await pipeline(page.body ?? [], response);
}

let server: LoopbackServer | null = null;

export async function startLocalAuthRendererServer(
  outRoot = getPageFolder(),
): Promise<{ origin: string; port: number }> {
  // The first call fixes `outRoot`. Later calls share that server and their folder has no effect
  // until it is stopped.
  server ??= new LoopbackServer((request, response) => {
    answer(request, response, outRoot).catch((error) => {
      logFailure(error);
      // Once the headers are sent, the status can't change any more, and the response can only be
      // ended.
      if (!response.headersSent) response.writeHead(500);
      response.end('Internal error');
    });
  }, logFailure);
  const port = await server.start(0);
  return { origin: `http://${LOOPBACK_HOST}:${port}`, port };
}

export function stopLocalAuthRendererServer(): void {
  server?.stop();
  server = null;
}
