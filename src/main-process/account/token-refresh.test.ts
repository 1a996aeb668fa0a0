/*
 * Plays the part of the pages against the refresh request: a test asks for a refresh, reads the
 * request's id from the page's double, and sends an answer back over the IPC channel. The module
 * keeps its running request between tests, so each test must bring its requests to an end. Fake
 * timers control the time limit.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { appWindows } from '../app-state';
import { markTrustedWindow } from '../shell/ipc/trusted-senders';
import { BrowserWindow, ipcMain } from '../testing/electron-double';
import { registerTokenRefresh, requestRefresh } from './token-refresh';

registerTokenRefresh();

function openPage() {
  const window = new BrowserWindow();
  markTrustedWindow(window as never, 'app');
  return window;
}

const answer = ({ webContents }: BrowserWindow, nudgeId: unknown, succeeded: unknown) =>
  ipcMain.message(webContents, 'share:token-refresh-completed', { nudgeId, succeeded });

/** Returns the refresh requests that the page has received. */
const nudges = ({ webContents }: BrowserWindow) =>
  webContents.sent.map(([, request]) => (request as { nudgeId: string }).nudgeId);

let dock: BrowserWindow;
let library: BrowserWindow;

beforeEach(() => {
  vi.useFakeTimers();
  dock = openPage();
  library = openPage();
  Object.assign(appWindows, { dock, library });
});
afterEach(() => {
  vi.useRealTimers();
  for (const window of BrowserWindow.getAllWindows()) window.destroy();
});

test('one page refreshes for all who ask at the same time', async () => {
  const requests = [requestRefresh(), requestRefresh()];
  // The dock precedes the library in the search order, and the second call gets the promise of the
  // first.
  expect([nudges(dock).length, nudges(library).length]).toEqual([1, 0]);
  answer(dock, nudges(dock)[0], true);
  expect(await Promise.all(requests)).toEqual([true, true]);

  dock.destroy();
  const next = requestRefresh();
  // Only the boolean true counts as success, so the text 'true' gives false.
  answer(library, nudges(library)[0], 'true');
  expect(await next).toBe(false);

  library.destroy();
  expect(await requestRefresh()).toBe(false);
});

test('a page that still loads is asked once it can hear it', async () => {
  dock.webContents.loading = true;
  const request = requestRefresh();
  expect(nudges(dock)).toEqual([]);
  dock.webContents.emit('did-stop-loading');
  // The 15 seconds run from the request, not from the end of loading, so this step must stay below
  // them.
  await vi.advanceTimersByTimeAsync(1000);
  answer(dock, nudges(dock)[0], true);
  expect(await request).toBe(true);
});

test('only the page that was asked can answer, within 15 seconds', async () => {
  let result: boolean | undefined;
  void requestRefresh().then((succeeded) => {
    result = succeeded;
  });
  // Tries the right id from the wrong page, then a wrong id from the right page. Neither may
  // settle the request.
  answer(library, nudges(dock)[0], true);
  answer(dock, 'another', true);
  await vi.advanceTimersByTimeAsync(14_999);
  expect(result).toBeUndefined();
  await vi.advanceTimersByTimeAsync(1);
  expect(result).toBe(false);
});
