/*
 * Tests which capture source is chosen for a display when the system names the displays of all,
 * some or none of its sources. Each case fills the doubles for screens and sources, then asks
 * through the IPC channel as a page would.
 */
import { expect, test } from 'vitest';
import { markTrustedWindow } from '../../shell/ipc/trusted-senders';
import { BrowserWindow, desktopCapturer, ipcMain, screen } from '../../testing/electron-double';
import { registerPrimaryDisplay } from './primary-display';

registerPrimaryDisplay();
const page = new BrowserWindow();
markTrustedWindow(page as never, 'app');

// Sources are written as `id=display_id`, with nothing after the sign if the display is unknown.
// The primary display has the id 1. A guess needs as many screens as displays, so three sources
// for two displays give null.
test.each([
  ['names the display', 2, ['screen:1=9', 'screen:2=1'], 'screen:2'],
  ['is the only one', 2, ['screen:1=9', 'window:2=1'], 'screen:1'],
  ['is the only one without a name', 2, ['screen:1=9', 'screen:2='], 'screen:2'],
  ['is the first of many without names', 2, ['screen:1=', 'screen:2='], 'screen:1'],
  ['cannot be told from others', 2, ['screen:1=', 'screen:2=', 'screen:3='], null],
  ['has other names', 2, ['screen:1=8', 'screen:2=9'], null],
  ['does not exist', 1, [], null],
])('the source of the primary display, when it %s', async (_case, displayCount, sources, expected) => {
  screen.displays = Array.from({ length: displayCount }, (_, index) => ({ id: index + 1 }));
  desktopCapturer.sources = sources.map((source) => {
    const [id, display_id] = source.split('=');
    return { id, display_id };
  });
  expect(await ipcMain.request(page.webContents, 'get-primary-screen-source-id')).toBe(expected);
});

test('another display has its own source or none, never that of the primary one', async () => {
  screen.displays = [{ id: 1 }, { id: 2 }];
  const sourceOfSecond = (display_id: string) => {
    desktopCapturer.sources = [
      { id: 'screen:1', display_id: '1' },
      { id: 'screen:2', display_id },
    ];
    return ipcMain.request(page.webContents, 'get-primary-screen-source-id', [2]);
  };
  expect(await sourceOfSecond('2')).toBe('screen:2');
  // The only unnamed source would be a likely guess for the primary display, but other displays
  // need an exact match.
  expect(await sourceOfSecond('')).toBeNull();
});
