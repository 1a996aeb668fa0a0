/*
 * Checks that a page is told of each real change of its window's visibility, and that it gets the
 * same answer when it asks.
 */
import { expect, test } from 'vitest';
import { type BrowserWindow, ipcMain } from '../../testing/electron-double';
import { createAppWindow } from './app-window';
import { registerWindowShown } from './window-shown';

test('a page hears when its window is shown or hidden, and may ask', async () => {
  registerWindowShown();
  const window = createAppWindow({ route: '/dock', title: 'Lumarek' }) as unknown as BrowserWindow;
  const page = window.webContents;
  const isShown = () => ipcMain.request(page, 'window:is-shown');

  expect(await isShown()).toBe(false);
  for (const [act, shown] of [
    [window.showInactive, true],
    [window.minimize, false],
    [window.restore, true],
    [window.hide, false],
  ] as const) {
    // Runs without its window as `this`, so the double's methods must work unbound.
    act();
    expect(await isShown()).toBe(shown);
    expect(page.sent.pop()).toEqual(['window:shown-change', shown]);
  }

  window.showInactive();
  await isShown();
  // Drops the message about showing the window, so that only the simulated events could add one.
  page.sent.length = 0;
  // Simulates another window that covers this one. macOS then sends "hide", and "show" when the window is visible
  // again.
  window.emit('hide');
  window.emit('show');
  expect(page.sent).toEqual([]);
});
