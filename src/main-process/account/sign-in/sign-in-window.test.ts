/*
 * Checks when codes of a browser sign-in reach the page: they are held until the page reports that
 * it is ready, and sent directly from then on.
 */
import { expect, test } from 'vitest';
import { appWindows } from '../../app-state';
import { markTrustedWindow } from '../../shell/ipc/trusted-senders';
import { BrowserWindow, ipcMain } from '../../testing/electron-double';
import { registerSignInWindow, signIn } from './sign-in-window';

registerSignInWindow();

function openSignIn() {
  const window = new BrowserWindow();
  markTrustedWindow(window as never, 'auth');
  appWindows.auth = window as never;
  return window.webContents;
}

test('a code waits for a page that takes it, and then comes once', () => {
  appWindows.auth = null;
  // There is room for one waiting code, so the next one replaces this one and it never arrives.
  signIn.forwardAuthCode('without a window');
  const page = openSignIn();
  signIn.forwardAuthCode('while the page loads');
  expect(page.sent).toEqual([]);

  ipcMain.message(page, 'auth:ready');
  // The second report must not deliver the waiting code again.
  ipcMain.message(page, 'auth:ready');
  signIn.forwardAuthCode('at once');
  expect(page.sent).toEqual([
    ['auth:callback-code', 'while the page loads'],
    ['auth:callback-code', 'at once'],
  ]);
});
