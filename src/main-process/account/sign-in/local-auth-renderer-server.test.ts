/*
 * Starts the page server on a small folder of files before each test and sends it raw HTTP
 * requests. The tests cover which files are served, which methods and hosts are refused, and that
 * starting twice gives the same server until it is stopped.
 */
import { once } from 'node:events';
import { mkdirSync, writeFileSync } from 'node:fs';
import { type IncomingMessage, type RequestOptions, request } from 'node:http';
import path from 'node:path';
import { text } from 'node:stream/consumers';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { sharedTemporaryFolder } from '../../testing/temporary-folder';
import { startLocalAuthRendererServer, stopLocalAuthRendererServer } from './local-auth-renderer-server';

const HTML = 'text/html; charset=utf-8';

/**
 * The pages get a subfolder of their own, so that "../secret.txt" lands beside it, where the
 * server must not reach.
 */
const pages = path.join(sharedTemporaryFolder(), 'out');
mkdirSync(pages);
const files = { 'auth.html': 'Sign in', '404.html': 'No page', 'page.js': 'run()', '../secret.txt': 'secret' };
for (const [name, content] of Object.entries(files)) writeFileSync(path.join(pages, name), content);

/**
 * The system chooses a new port at each start, so `ask` reads it from here.
 */
let port: number;

/** Sends path and host unchanged, unlike `fetch`. */
async function ask(options: RequestOptions) {
  // `agent: false` gives each request its own connection, so none is reused after the server has
  // stopped.
  const sent = request({ host: '127.0.0.1', port, agent: false, ...options }).end();
  const [response] = (await once(sent, 'response')) as [IncomingMessage];
  return { status: response.statusCode, type: response.headers['content-type'], body: await text(response) };
}

beforeEach(async () => {
  ({ port } = await startLocalAuthRendererServer(pages));
});
afterEach(stopLocalAuthRendererServer);

// An unknown page gets 404.html, but an unknown file such as "/missing.js" gets plain text. In
// "/..%2fsecret.txt" the slash is encoded, so parsing the address doesn't remove the two dots as
// it does for "/../secret.txt".
test.each([
  ['GET', '/auth', { status: 200, type: HTML, body: 'Sign in' }],
  ['HEAD', '/auth', { status: 200, type: HTML, body: '' }],
  ['GET', '/page.js', { status: 200, type: 'text/javascript; charset=utf-8', body: 'run()' }],
  ['GET', '/nowhere', { status: 404, type: HTML, body: 'No page' }],
  ['GET', '/missing.js', { status: 404, body: 'Not found' }],
  ['GET', '/../secret.txt', { status: 404, body: 'Not found' }],
  ['GET', '/..%2fsecret.txt', { status: 404, body: 'Not found' }],
  ['POST', '/auth', { status: 405, body: 'Method not allowed' }],
])('%s %s', async (method, target, answer) => {
  expect(await ask({ method, path: target })).toMatchObject(answer);
});

test('a page of another host gets nothing, even when its name leads here', async () => {
  const answer = await ask({ path: '/auth', headers: { host: `localhost:${port}` } });
  expect(answer).toMatchObject({ status: 403, body: 'Forbidden host' });
});

test('there is one server, until it is stopped', async () => {
  // The server already runs since `beforeEach`, so the second start must return the same port.
  expect(await startLocalAuthRendererServer(pages)).toEqual({ origin: `http://127.0.0.1:${port}`, port });
  stopLocalAuthRendererServer();
  await expect(ask({ path: '/auth' })).rejects.toThrow('ECONNREFUSED');
});
