import { once } from 'node:events';
import { get } from 'node:http';
import { createConnection } from 'node:net';
import { afterEach, beforeEach, expect, test } from 'vitest';
import WebSocket from 'ws';
import { Desktop } from '../desktop-state';
import { DesktopConnection } from './desktop-connection';
import { type DesktopPage, serveDesktopPage } from './serve-desktop-page';

let desktop: Desktop;
let page: DesktopPage;
let port: string;

beforeEach(async () => {
  desktop = new Desktop();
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
  socket.resetAndDestroy();
  expect(await statusOf('/wrong/', {})).toBe(403);
});

test('a connection follows the desktop and acts on it', async () => {
  desktop.patch('application', { name: 'Lumarek' });
  const connection = await connect();
  expect(connection.state().application.name).toBe('Lumarek');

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
  await expect(connection.call('constructor' as 'quit')).rejects.toThrow('no action "constructor"');
});

test('calls fail when the application ends', async () => {
  const connection = await connect();
  desktop.takePicture = () => new Promise(() => {});
  const waiting = connection.call('takePicture', 1);
  waiting.catch(() => {});
  await page.close();
  await expect(waiting).rejects.toThrow('has closed');
  await expect(connection.call('quit')).rejects.toThrow('has closed');
});
