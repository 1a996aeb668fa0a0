/*
 * Connects the browser's page events to the windows that show the pages, found by target id, and
 * updates the streaming of all windows when the desktop reports "watched". Events of a page
 * without a window are dropped, except a download, which is saved with null as its window.
 */
import type { Browser } from '../../chromium/browser';
import { desktop } from '../../desktop-state';
import { BrowserWindow } from './browser-window';
import { saveDownload } from './page-dialogs';

const windowOf = (targetId: string) =>
  BrowserWindow.getAllWindows().find(({ webContents }) => webContents.view.targetId === targetId);

desktop.on('watched', () => {
  for (const window of BrowserWindow.getAllWindows()) window.updateStreaming();
});

/** Passes the browser's events on to the window that shows the page. */
export function followBrowser(browser: Browser): void {
  browser.on('crashed', (targetId, status, exitCode) => windowOf(targetId)?.webContents.processGone(status, exitCode));
  browser.on('closed', (targetId) => windowOf(targetId)?.destroy());
  browser.on('opened', (openerId, url) => windowOf(openerId)?.webContents.openedWindow(url));
  browser.on('downloaded', (targetId, name, file) => void saveDownload(windowOf(targetId)?.id ?? null, name, file));
}
