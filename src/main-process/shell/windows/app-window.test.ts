/*
 * Checks what becomes of a window whose page crashes or doesn't load: whether it is destroyed, its
 * owner is called and the user gets an error box. The tests emit page events on a double of
 * Electron and replace `loadURL` to control when loading ends. The list of error boxes and the
 * quiet time after a message outlast a single test, so the order of the tests matters.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { BrowserWindow, dialog } from '../../testing/electron-double';
import { createAppWindow } from './app-window';

const open = () => createAppWindow({ route: '/library', title: 'Dashboard' }) as unknown as BrowserWindow;
const settled = () => new Promise(setImmediate);

beforeEach(() => vi.spyOn(console, 'error').mockImplementation(() => {}));
afterEach(() => vi.restoreAllMocks());

test('a window whose page was lost closes, so that the next request opens a new one', async () => {
  const window = open();
  // Lets the load finish first, because a crash before that would also show an error box.
  await settled();
  window.webContents.emit('render-process-gone', {}, { reason: 'killed', exitCode: 9 });
  expect(window.isDestroyed()).toBe(true);
  expect(dialog.errorBoxes).toEqual([]);
});

test.for([
  ['before its scripts have run is told to its owner and to the user', false],
  ['while its video still loads is left to its owner', true],
] as const)('a page that crashes %s', ([, isUp]) => {
  // This load never settles, so only "dom-ready" can mark the page as loaded.
  vi.spyOn(BrowserWindow.prototype, 'loadURL').mockReturnValue(new Promise(() => {}));
  const onPageLost = vi.fn();
  const window = createAppWindow({ route: '/', title: 'Recording Editor', onPageLost });
  const details = { reason: 'crashed', exitCode: 5 };
  if (isUp) window.webContents.emit('dom-ready');
  window.webContents.emit('render-process-gone', {} as never, details as never);
  expect(onPageLost).toHaveBeenCalledExactlyOnceWith(window, details);
  expect(window.isDestroyed()).toBe(!isUp);
  // Empties the shared list while reading it, since later tests compare the whole list.
  const titles = dialog.errorBoxes.splice(0).map(([title]) => title);
  expect(titles).toEqual(isUp ? [] : ['Couldn’t open “Recording Editor”']);
});

test('a page that loads itself again while its video still loads keeps its window', async () => {
  let fail = (_error: Error) => {};
  const loading = new Promise<void>((_resolve, reject) => {
    fail = reject;
  });
  vi.spyOn(BrowserWindow.prototype, 'loadURL').mockReturnValue(loading);
  const window = open();
  window.webContents.emit('dom-ready');
  // The rejection is ignored because "dom-ready" came first. Without that event, the window would
  // be destroyed.
  fail(new Error('ERR_ABORTED (-3)'));
  await settled();
  expect(window.isDestroyed()).toBe(false);
  expect(dialog.errorBoxes).toEqual([]);
});

test('a page that never loads is told to the user, once for all windows of the moment', async () => {
  vi.spyOn(BrowserWindow.prototype, 'loadURL').mockRejectedValue(new Error('ERR_FILE_NOT_FOUND'));
  // Moves the clock beyond the time in which further failures aren't reported.
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 30_000);
  // Both loads fail at the same mocked time, so the second falls within the 10 seconds of quiet
  // that the first message starts.
  const windows = [open(), open()];
  await settled();
  expect(windows.map((window) => window.isDestroyed())).toEqual([true, true]);
  expect(dialog.errorBoxes.map(([title]) => title)).toEqual(['Couldn’t open “Dashboard”']);

  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60_000);
  open();
  await settled();
  expect(dialog.errorBoxes).toHaveLength(2);
});
