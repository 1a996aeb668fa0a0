import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { BrowserWindow, dialog } from '../testing/electron-double';
import { createAppWindow } from './app-window';

const open = () => createAppWindow({ route: '/library', title: 'Dashboard' }) as unknown as BrowserWindow;
const settled = () => new Promise(setImmediate);

beforeEach(() => vi.spyOn(console, 'error').mockImplementation(() => {}));
afterEach(() => vi.restoreAllMocks());

test('a window whose page was lost closes, so that the next request opens a new one', async () => {
  const window = open();
  await settled();
  window.webContents.emit('render-process-gone', {}, { reason: 'killed', exitCode: 9 });
  expect(window.isDestroyed()).toBe(true);
  expect(dialog.errorBoxes).toEqual([]);
});

test('a page that never loads is told to the user, once for all windows of the moment', async () => {
  vi.spyOn(BrowserWindow.prototype, 'loadURL').mockRejectedValue(new Error('ERR_FILE_NOT_FOUND'));
  const windows = [open(), open()];
  await settled();
  expect(windows.map((window) => window.isDestroyed())).toEqual([true, true]);
  expect(dialog.errorBoxes.map(([title]) => title)).toEqual(['Couldn’t open “Dashboard”']);

  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60_000);
  open();
  await settled();
  expect(dialog.errorBoxes).toHaveLength(2);
});
