/*
 * Tests how routes become addresses and what pages may do, using a double of Electron. Its `app`
 * object is shared by the tests, so `afterEach` marks it as packaged again.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { app, BrowserWindow, session } from '../testing/electron-double';
import { confineEveryPage, getAppUrl, hardenWindow, installPagePermissionHandlers } from './window-lifecycle';

afterEach(() => {
  vi.unstubAllEnvs();
  app.isPackaged = true;
});

test('a route is loaded from the package, or from the development server', () => {
  expect(getAppUrl('/dock')).toBe('lumarek-app://bundle/dock');
  expect(getAppUrl('/export-runner', { jobId: 'a b' })).toBe('lumarek-app://bundle/export-runner?jobId=a+b');

  app.isPackaged = false;
  // Blanks both variables, so that ports set on the developer's machine don't affect the default
  // of 3000. The steps below then show the precedence: `CONDUCTOR_PORT` gives 4100, until `PORT`
  // overrides it with 4200.
  vi.stubEnv('PORT', '');
  vi.stubEnv('CONDUCTOR_PORT', '');
  expect(getAppUrl('/')).toBe('http://localhost:3000/');
  vi.stubEnv('CONDUCTOR_PORT', '4100');
  expect(getAppUrl('/')).toBe('http://localhost:4100/');
  vi.stubEnv('PORT', '4200');
  expect(getAppUrl('/')).toBe('http://localhost:4200/');
});

test('no page opens a window, leaves its route or embeds a guest', () => {
  confineEveryPage();
  const { webContents: page } = new BrowserWindow();
  expect([page.asks('new-window'), page.asks('will-navigate'), page.asks('will-attach-webview')]).toEqual([
    false,
    false,
    false,
  ]);
});

test('only our own pages get permissions, and never the clipboard', () => {
  installPagePermissionHandlers();
  const ours = new BrowserWindow();
  // This call is what makes the window one of ours. The last expectation uses a window without it,
  // which is refused even `media`.
  hardenWindow(ours as never);
  const permission = (window: BrowserWindow, name: string) =>
    session.defaultSession.permission(window.webContents, name);

  expect(permission(ours, 'media')).toEqual([true, true]);
  expect(permission(ours, 'clipboard-read')).toEqual([false, false]);
  expect(permission(ours, 'clipboard-sanitized-write')).toEqual([false, false]);
  expect(permission(new BrowserWindow(), 'media')).toEqual([false, false]);
});
