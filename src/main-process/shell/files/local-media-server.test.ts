/*
 * Runs the real media server on the loopback address and requests files from it over HTTP, to
 * check ranges, refusals, the closing of files and the server's life cycle. All tests share one
 * folder, one server and the metrics. Before each test the large file gets its full size back, the
 * metrics are cleared and the server is started if it isn't running, so tests may shorten the file
 * or emit `quit` without affecting the next one.
 */
import { randomBytes } from 'node:crypto';
import { mkdirSync, truncateSync, writeFileSync } from 'node:fs';
import http from 'node:http';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { app } from '../../testing/electron-double';
import { canCountOpenFiles, countOpenFiles } from '../../testing/open-files';
import { sharedTemporaryFolder } from '../../testing/temporary-folder';
import { getFileRangeMetricsSnapshot, resetFileRangeMetrics } from './file-range-metrics';
import { buildLocalMediaUrl, getLocalMediaServerInfo, startLocalMediaServer } from './local-media-server';
import { registerManagedRoot, registerManagedWritableRoot } from './managed-paths';

const home = sharedTemporaryFolder();
const at = (name: string) => path.join(home, name);
/**
 * Each byte equals its own position, so a range that is off by one shows in the comparison.
 */
const hundredBytes = Buffer.from(Array.from({ length: 100 }, (_, index) => index));
const LARGE_BYTES = 64 * 1024 * 1024;

beforeAll(async () => {
  for (const folder of ['root/folder', 'chosen']) mkdirSync(at(folder), { recursive: true });
  // The plus sign, space and question mark must survive the URL's query, and the upper-case
  // extension must still give a video type. `notes` has no extension and gets the fallback type.
  for (const name of ['root/clip + 1?.MP4', 'root/notes', 'chosen/video.mp4']) writeFileSync(at(name), hundredBytes);
  writeFileSync(at('root/empty.mp4'), '');
  writeFileSync(at('root/large.mp4'), '');
  await registerManagedRoot(at('root'));
  // Pages may write to this folder but not read from it, which the last case of the refusals
  // relies on.
  await registerManagedWritableRoot(at('chosen'));
});
beforeEach(async () => {
  truncateSync(at('root/large.mp4'), LARGE_BYTES);
  resetFileRangeMetrics();
  // Returns the running server at once, and opens a new one only after a test has emitted `quit`.
  await startLocalMediaServer();
});
// Closes the server together with its open connections.
afterAll(() => app.emit('quit'));

const fetchMedia = (name: string, headers: Record<string, string> = {}, method = 'GET') =>
  fetch(buildLocalMediaUrl(at(name)), { headers, method });

// For 100 bytes, `-10` starts at 100 - 10 = 90. `-500` would start at -400 and is raised to 0, and
// an end of 500 is lowered to 99.
test.each([
  ['bytes=0-', 0, 99],
  ['bytes=-10', 90, 99],
  ['bytes=-500', 0, 99],
  ['bytes=0-500', 0, 99],
  ['bytes=5-5', 5, 5],
])('the range "%s" gives bytes %i to %i', async (range, start, end) => {
  const response = await fetchMedia('root/clip + 1?.MP4', { range });
  expect(response.status).toBe(206);
  expect(response.headers.get('content-range')).toBe(`bytes ${start}-${end}/100`);
  expect(response.headers.get('content-length')).toBe(String(end - start + 1));
  expect(response.headers.get('content-type')).toBe('video/mp4');
  expect(Buffer.from(await response.arrayBuffer())).toEqual(hundredBytes.subarray(start, end + 1));
});

// An open range that starts after byte 0 gets the gentle start: the first 512 KiB come in chunks
// of 128 KiB with pauses, the rest in chunks of 256 KiB. Three million bytes go through both
// phases, and random content reveals a chunk that is lost, repeated or misplaced.
test('what follows a seek arrives whole, though not at once', async () => {
  const bytes = randomBytes(3_000_000);
  writeFileSync(at('root/sought.mp4'), bytes);
  const response = await fetchMedia('root/sought.mp4', { range: 'bytes=1000-' });
  expect(bytes.subarray(1000).equals(Buffer.from(await response.arrayBuffer()))).toBe(true);
});

// `100-` begins just past the last byte, 99, and `-0` asks for nothing. The last range ends above
// the largest safe integer, so it is refused rather than cut to the file's end.
test.each([
  'bytes=50-40',
  'bytes=100-',
  'bytes=-0',
  'bytes=-',
  'bytes=0-1,4-5',
  'items=0-1',
  'bytes=0-9007199254740993',
])('the range "%s" cannot be served', async (range) => {
  const response = await fetchMedia('root/notes', { range });
  expect([response.status, response.headers.get('content-range')]).toEqual([416, 'bytes */100']);
});

test('an empty file has no ranges, and is served without one', async () => {
  // With size 0 the whole file would span bytes 0 to -1, a length of 0, so the answer has no body.
  // Any range of it is invalid.
  const whole = await fetchMedia('root/empty.mp4');
  expect([whole.status, whole.headers.get('content-length')]).toEqual([200, '0']);
  expect((await fetchMedia('root/empty.mp4', { range: 'bytes=0-' })).headers.get('content-range')).toBe('bytes */0');
});

test('the headers can be asked for alone', async () => {
  const response = await fetchMedia('root/notes', {}, 'HEAD');
  expect([response.status, response.headers.get('content-length')]).toEqual([200, '100']);
  expect(response.headers.get('content-type')).toBe('application/octet-stream');
  // This server counts the bytes of the body, so a HEAD request adds 0 although it announces 100.
  expect(getFileRangeMetricsSnapshot()).toMatchObject({ requests: 1, headRequests: 1, bytesServed: 0 });
});

// The order of the checks shows in the foreign page's case: it lacks a token too, but the origin
// is checked first, so it gets 403 and not 401. The path of two slashes must remain a path and not
// be taken for the start of a host. The shorter token must give 401 and not 500, as
// `timingSafeEqual` throws for different lengths.
test.each<[string, (url: URL) => void, RequestInit, number, string]>([
  ['a path of two slashes', (url) => Object.assign(url, { pathname: '//' }), {}, 404, 'Not found'],
  ['another method', () => {}, { method: 'POST' }, 405, 'Method not allowed'],
  [
    'a foreign page, whatever its token',
    (url) => url.searchParams.delete('token'),
    { headers: { origin: 'https://example.org' } },
    403,
    'Forbidden origin',
  ],
  ['our own page', () => {}, { headers: { origin: 'lumarek-app://bundle' } }, 200, ''],
  ['another address', (url) => Object.assign(url, { pathname: '/media/' }), {}, 404, 'Not found'],
  ['no token', (url) => url.searchParams.delete('token'), {}, 401, 'Unauthorized'],
  [
    'a shorter token',
    (url) => url.searchParams.set('token', getLocalMediaServerInfo().token.slice(1)),
    {},
    401,
    'Unauthorized',
  ],
  ['no path', (url) => url.searchParams.delete('path'), {}, 400, 'Missing path'],
  ['a missing file', (url) => url.searchParams.set('path', at('root/missing')), {}, 404, 'ENOENT'],
  ['a folder', (url) => url.searchParams.set('path', at('root/folder')), {}, 404, 'File not found'],
  [
    'a file that may only be written',
    (url) => url.searchParams.set('path', at('chosen/video.mp4')),
    {},
    403,
    'mediaPath is outside managed readable roots.',
  ],
])('%s', async (_case, change, init, status, body) => {
  // Starts from a valid URL, so that a refusal comes from the change made by the case.
  const url = new URL(buildLocalMediaUrl(at('root/notes')));
  change(url);
  const response = await fetch(url, init);
  expect(response.status).toBe(status);
  expect(response.headers.get('access-control-allow-origin')).toBe('*');
  expect(await response.text()).toContain(body);
});

/** Starts reading a large file on a connection that stays open, and stops after the first bytes. */
async function openLargeAnswer() {
  const agent = new http.Agent({ keepAlive: true });
  const request = http.get(buildLocalMediaUrl(at('root/large.mp4')), { agent });
  const response = await new Promise<http.IncomingMessage>((resolve) => request.once('response', resolve));
  // Waits for data without reading it. The unread data holds the server back, which leaves it in
  // the middle of the file with the file open.
  await new Promise((resolve) => response.once('readable', resolve));
  return response;
}

test.runIf(canCountOpenFiles)('a page that goes away while it reads leaves no file open', async () => {
  const answers = await Promise.all(Array.from({ length: 20 }, openLargeAnswer));
  expect(countOpenFiles(at('root/large.mp4'))).toBe(20);
  // Closing the connection makes the server's `pipeline` destroy the file stream, which then
  // closes the file a little later.
  for (const answer of answers) answer.destroy();
  await vi.waitFor(() => expect(countOpenFiles(at('root/large.mp4'))).toBe(0));
});

test('a file that becomes shorter while it is read breaks the connection', async () => {
  const answer = await openLargeAnswer();
  // The server is far beyond byte 1024 or will soon be, so a later read returns 0 bytes and
  // destroys its stream.
  truncateSync(at('root/large.mp4'), 1024);
  // A normal `end` would make a cut file look complete. Both listeners are attached before
  // `resume`, so neither event can be missed.
  const outcome = new Promise((resolve) => answer.once('error', resolve).once('end', () => resolve('ended')));
  answer.resume();
  // The time limit turns a connection that hangs into a failed comparison.
  expect(await Promise.race([outcome, wait(5000, 'still waiting')])).toMatchObject({ code: 'ECONNRESET' });
});

test('callers share one start; after the quit a new server has another address and token', async () => {
  const before = getLocalMediaServerInfo();
  // The same object, not merely an equal one, proves that no second server was started.
  expect(await startLocalMediaServer()).toBe(before);
  // Simulates a quit that is cancelled, after which the server must still work.
  for (const step of ['before-quit', 'will-quit']) app.emit(step);
  expect((await fetchMedia('root/notes')).status).toBe(200);

  app.emit('quit');
  // The `quit` listener clears the server's details synchronously, so this throws at once.
  expect(getLocalMediaServerInfo).toThrow('Local media server has not started yet.');
  await expect(fetch(`${before.origin}/media`)).rejects.toThrow();
  // Neither call finds a running server, and the second joins the start that the first began. Two
  // separate starts would give different tokens and leave one server unknown to callers.
  const [first, second] = await Promise.all([startLocalMediaServer(), startLocalMediaServer()]);
  expect(first).toBe(second);
  expect(first.token).not.toBe(before.token);
});
