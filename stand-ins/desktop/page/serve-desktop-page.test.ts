/*
 * Runs the real server on a fresh desktop for each test and talks to it as its clients do: by
 * plain requests, raw sockets and `DesktopConnection`. Tests change the desktop directly and watch
 * the effect arrive at the client, or call an action and watch the desktop. What the server pushes
 * arrives some time later, so such expectations poll.
 */
import { once } from 'node:events';
import { mkdtempSync } from 'node:fs';
import { get } from 'node:http';
import { createConnection } from 'node:net';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import WebSocket from 'ws';
import { Desktop } from '../desktop-state';
import { DesktopConnection } from './desktop-connection';
import { type DesktopPage, serveDesktopPage } from './serve-desktop-page';

let desktop: Desktop;
let page: DesktopPage;
let port: string;

beforeEach(async () => {
  desktop = new Desktop();
  // Port 0 lets the system choose a free port, which is then read from the page's address.
  page = await serveDesktopPage(desktop, { port: 0, token: 'right', screen: null });
  port = new URL(page.address).port;
});
afterEach(() => page.close());

const connect = () => DesktopConnection.open(new WebSocket(`${page.address}socket`) as never);

const statusOf = (path: string, headers: Record<string, string>) =>
  new Promise((resolve) => {
    get({ host: '127.0.0.1', port, path, headers }, ({ statusCode }) => resolve(statusCode));
  });

test('only somebody who knows the token gets in, and no other site through their browser', async () => {
  const own = `127.0.0.1:${port}`;
  // Each case has a path, headers and whether it gets in. The port in `host` may differ from the
  // server's, as with a forwarded port, but an `origin` must name the same host and port as
  // `host`. `/right` fails because nothing follows the token, not even a slash.
  const cases: [string, Record<string, string>, boolean][] = [
    ['/right/', {}, true],
    ['/right/', { host: 'localhost:9000', origin: 'http://localhost:9000' }, true],
    ['/', {}, false],
    ['/wrong/', {}, false],
    ['/right', {}, false],
    ['//[', {}, false],
    ['/right/', { host: `evil.example:${port}` }, false],
    ['/right/', { host: own, origin: 'http://evil.example' }, false],
    ['/right/', { host: own, origin: 'http://localhost:9000' }, false],
    ['/right/', { host: own, origin: 'null' }, false],
  ];
  for (const [path, headers, isAllowed] of cases) {
    // Path and headers are compared too, so that a failure shows which case it was.
    expect([path, headers, (await statusOf(path, headers)) !== 403]).toEqual([path, headers, isAllowed]);
    const socket = new WebSocket(`ws://${own}${path}socket`, { headers });
    const isOpened = await new Promise((resolve) => {
      socket.on('open', () => resolve(true)).on('error', () => resolve(false));
    });
    expect([path, headers, isOpened]).toEqual([path, headers, isAllowed]);
    socket.terminate();
  }
});

test('somebody who is refused and hangs up rudely causes no uncaught error', async () => {
  const socket = createConnection(Number(port), '127.0.0.1');
  socket.write('GET /wrong/socket HTTP/1.1\r\nHost: localhost\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n');
  await once(socket, 'data');
  // Resets the connection instead of closing it, which can raise an error on the server's socket.
  // The request afterwards shows that the server still runs.
  socket.resetAndDestroy();
  expect(await statusOf('/wrong/', {})).toBe(403);
});

test('a connection follows the desktop and acts on it', async () => {
  desktop.patch('application', { name: 'Lumarek', isActive: true });
  const connection = await connect();
  expect(connection.state().application.name).toBe('Lumarek');

  // Stays pending until the dialog is answered, so it must not be awaited before the call below.
  const answer = desktop.ask({
    id: 7,
    kind: 'page',
    windowId: null,
    title: '',
    type: 'confirm',
    message: 'Really?',
    defaultText: '',
  });
  await expect.poll(() => connection.state().dialogs.length).toBe(1);
  await connection.call('answerDialog', 7, { accepted: true });
  await expect(answer).resolves.toEqual({ accepted: true });
  expect(connection.state().dialogs).toEqual([]);

  await expect(connection.call('answerDialog', 7, { accepted: true })).rejects.toThrow('No dialog 7 waits');
  // Every plain object inherits `constructor`, so a simple lookup of the name would find a
  // function. The cast gets the name past the type check.
  await expect(connection.call('constructor' as 'quit')).rejects.toThrow('no action "constructor"');
});

// The texts are broken JSON, JSON that is no object, and a call whose arguments are no list.
test.each(['{', 'null', '{"action":"quit","args":7}'])('the message %s ends only its own connection', async (text) => {
  const socket = new WebSocket(`${page.address}socket`);
  await once(socket, 'open');
  socket.send(text);
  await once(socket, 'close');
  await expect((await connect()).call('activate')).resolves.toBeUndefined();
});

test('a viewer that comes later gets the pictures that are there, and a slow one only the newest', async () => {
  const view = () => DesktopConnection.open(new WebSocket(`${page.address}socket?pictures`) as never);
  const draw = (number: number) => desktop.emit('picture', { windowId: 1, file: Uint8Array.of(number) });
  // The feed collects pictures only while it has a viewer, so this one must be there before the
  // first is drawn.
  await view();
  draw(1);

  const later = await view();
  const seen: number[] = [];
  let catchUp = () => {};
  const caughtUp = new Promise<void>((resolve) => {
    catchUp = resolve;
  });
  later.onPicture((_windowId, [number]) => {
    seen.push(number!);
    // The connection confirms a picture once this promise settles. Until then the viewer counts as
    // slow.
    return caughtUp;
  });
  await expect.poll(() => seen).toEqual([1]);
  for (let number = 2; number <= 20; number++) draw(number);
  catchUp();
  await expect.poll(() => seen.at(-1)).toBe(20);
  // Two pictures may be unconfirmed, so 1 and 2 go out while the viewer is held up. Of 3 to 20
  // only the newest is kept, which makes 1, 2, 20 the expected course.
  expect(seen.length).toBeLessThanOrEqual(4);
});

test('files come in under names of their own, and only revealed ones go out', async () => {
  // `os.homedir()` follows HOME, so the uploads land in a temporary folder instead of the real
  // Downloads.
  vi.stubEnv('HOME', mkdtempSync(path.join(os.tmpdir(), 'home-')));
  onTestFinished(() => void vi.unstubAllEnvs());
  const upload = (name: string, body: string) =>
    fetch(`${page.address}upload/${encodeURIComponent(name)}`, { method: 'PUT', body });
  const first = await (await upload('café #1.txt', 'first')).text();
  const second = await (await upload('café #1.txt', 'second')).text();
  expect([first, second].map((file) => path.relative(os.homedir(), file))).toEqual([
    'Downloads/café #1.txt',
    'Downloads/café #1 2.txt',
  ]);
  expect((await upload('../outside', '')).status).toBe(400);

  expect((await fetch(`${page.address}download/0`)).status).toBe(400);
  // The number in the download address is a position in this list. While it was empty,
  // `download/0` was refused.
  desktop.change('revealedFiles', [first]);
  expect(await (await fetch(`${page.address}download/0`)).text()).toBe('first');
});

test('calls fail when the application ends', async () => {
  const connection = await connect();
  // Never settles, so the call is still waiting when the page closes.
  desktop.takePicture = () => new Promise(() => {});
  const waiting = connection.call('takePicture', 1);
  // The rejection comes during `page.close()`, before the expectation below listens for it.
  // Without this handler it would count as unhandled.
  waiting.catch(() => {});
  await page.close();
  await expect(waiting).rejects.toThrow('has closed');
  await expect(connection.call('quit')).rejects.toThrow('has closed');
});
