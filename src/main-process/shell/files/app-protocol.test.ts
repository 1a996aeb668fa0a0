/*
 * Requests pages and assets from the registered handler, which serves a folder of small real
 * files. The table covers how a URL leads to a file or to one of two "not found" answers, and the
 * other tests cover headers, byte ranges and methods.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import { protocol } from '../../testing/electron-double';
import { sharedTemporaryFolder } from '../../testing/temporary-folder';
import { registerAppProtocolHandler } from './app-protocol';

const home = sharedTemporaryFolder();

beforeAll(() => {
  // Each file contains its own path, so the body of an answer tells which file was served. The
  // first one lies outside the served folder and must never appear.
  const files = [
    'secret.html',
    'out/index.html',
    'out/404.html',
    'out/capture-editor.html',
    'out/help/index.html',
    'out/assets/main.js',
  ];
  for (const file of files) {
    mkdirSync(path.dirname(path.join(home, file)), { recursive: true });
    writeFileSync(path.join(home, file), file);
  }
  registerAppProtocolHandler(path.join(home, 'out'));
});

// The host makes no difference. If nothing is found, a last segment with a dot gets the plain text
// and other routes get the 404 page. An encoded slash survives URL parsing, so `..%2fsecret` is
// decoded to `../secret` only in the handler, which refuses to leave the folder. The last path
// can't be decoded at all and has no dot, so it gets the page.
test.each([
  ['lumarek-app://bundle', 200, 'out/index.html'],
  ['lumarek-app://bundle/', 200, 'out/index.html'],
  ['lumarek-app://bundle/capture-editor?jobId=1#top', 200, 'out/capture-editor.html'],
  ['lumarek-app://bundle/capture-editor/', 200, 'out/capture-editor.html'],
  ['lumarek-app://elsewhere/help', 200, 'out/help/index.html'],
  ['lumarek-app://bundle/assets/main.js', 200, 'out/assets/main.js'],
  ['lumarek-app://bundle/assets/missing.js', 404, 'Not found'],
  ['lumarek-app://bundle/assets', 404, 'out/404.html'],
  ['lumarek-app://bundle/no-such-route', 404, 'out/404.html'],
  ['lumarek-app://bundle/..%2f..%2fsecret.html', 404, 'Not found'],
  ['lumarek-app://bundle/..%2fsecret', 404, 'Not found'],
  ['lumarek-app://bundle/assets%5Cmain.js', 404, 'Not found'],
  ['lumarek-app://bundle/index.html%00', 404, 'Not found'],
  ['lumarek-app://bundle/%E0%A4%A', 404, 'out/404.html'],
])('%s is answered with %i and "%s"', async (url, status, body) => {
  const response = await protocol.fetch(url);
  expect(response.status).toBe(status);
  expect(await response.text()).toBe(body);
});

test('pages may not be framed, scripts run, and large assets come in parts', async () => {
  const page = await protocol.fetch('lumarek-app://bundle/');
  expect(page.headers.get('Content-Type')).toBe('text/html; charset=utf-8');
  expect(page.headers.get('Content-Security-Policy')).toBe("frame-ancestors 'none'");

  // Both ends of a range are included: bytes 4 to 9 of "out/assets/main.js" are the six letters
  // "assets".
  const part = await protocol.fetch('lumarek-app://bundle/assets/main.js', { headers: { Range: 'bytes=4-9' } });
  expect(part.status).toBe(206);
  expect(part.headers.get('Content-Type')).toBe('text/javascript; charset=utf-8');
  expect(await part.text()).toBe('assets');
});

test('nothing can be sent to the pages', async () => {
  // The page exists, so the refusal comes from the method alone.
  const response = await protocol.fetch('lumarek-app://bundle/', { method: 'POST', body: 'x' });
  expect(response.status).toBe(405);
});
