/*
 * Checks the addresses of pages and the limits on what a page may do. The functions under test
 * register handlers on a double of Electron, and the tests then ask these handlers for their
 * decision.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { app, BrowserWindow, session } from '../../testing/electron-double';
import { confineEveryPage, getAppUrl, hardenWindow, installPagePermissionHandlers } from './window-lifecycle';

afterEach(() => {
  vi.unstubAllEnvs();
  // The double is shared by the tests, so the change to an unpackaged application must be undone.
  app.isPackaged = true;
});

test('a route is loaded from the package, or from the development server', () => {
  expect(getAppUrl('/dock')).toBe('lumarek-app://bundle/dock');
  // `URLSearchParams` encodes the space as a plus sign.
  expect(getAppUrl('/export-runner', { jobId: 'a b' })).toBe('lumarek-app://bundle/export-runner?jobId=a+b');

  app.isPackaged = false;
  vi.stubEnv('PORT', '');
  vi.stubEnv('CONDUCTOR_PORT', '');
  expect(getAppUrl('/')).toBe('http://localhost:3000/');
  vi.stubEnv('CONDUCTOR_PORT', '4100');
  expect(getAppUrl('/')).toBe('http://localhost:4100/');
  // `PORT` takes precedence over `CONDUCTOR_PORT`, which is still 4100 here.
  vi.stubEnv('PORT', '4200');
  expect(getAppUrl('/')).toBe('http://localhost:4200/');
});

test('a page may load itself again, but never leaves its route, opens a window or embeds a guest', async () => {
  // Must come before the window is created, because it restricts pages through the
  // "web-contents-created" event. This window is never hardened by itself.
  confineEveryPage();
  const window = new BrowserWindow();
  const { webContents: page } = window;
  await window.loadURL('lumarek-app://bundle/library');
  expect(page.asks('will-navigate', 'lumarek-app://bundle/library')).toBe(true);
  expect(page.asks('will-navigate', 'lumarek-app://bundle/dock')).toBe(false);
  expect(page.asks('will-navigate', 'https://example.org/')).toBe(false);
  expect(page.asks('new-window')).toBe(false);
  expect(page.asks('will-attach-webview')).toBe(false);
});

test('only our own pages get permissions, and never the clipboard', () => {
  installPagePermissionHandlers();
  const ours = new BrowserWindow();
  // Marks the window as trusted. The plain window further down skips this step and is therefore
  // refused even "media".
  hardenWindow(ours as never);
  const permission = (window: BrowserWindow, name: string) =>
    session.defaultSession.permission(window.webContents, name);

  expect(permission(ours, 'media')).toEqual([true, true]);
  expect(permission(ours, 'clipboard-read')).toEqual([false, false]);
  expect(permission(ours, 'clipboard-sanitized-write')).toEqual([false, false]);
  expect(permission(new BrowserWindow(), 'media')).toEqual([false, false]);
  // The name "openExternal" isn't excluded, so this refusal comes from the last argument, which
  // stands for a frame other than the main one.
  expect(session.defaultSession.permission(ours.webContents, 'openExternal', false)).toEqual([false, false]);
});
