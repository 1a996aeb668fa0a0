/*
 * Tests the library window and the export notifications against doubles of Electron's windows,
 * screens and notifications. Requests come from a separate page, as they would from another window
 * of the app. The tests change the sign-in state and the preferences midway and then compare what
 * was opened, shown or revealed, so the order of their steps matters.
 */
import { beforeEach, expect, test } from 'vitest';
import { createDefaultAppPreferences } from '#contracts/application/preferences';
import { appState, appWindows } from '../app-state';
import { markTrustedWindow } from '../shell/ipc/trusted-senders';
import { BrowserWindow, ipcMain, Notification, screen, shell } from '../testing/electron-double';
import { providePartialServices } from '../testing/provide-partial-services';
import { notifications, registerExportNotification } from './export-notification';
import { registerLibraryWindow } from './library-window';

/**
 * Read by the account double at each request, so a test can sign the user in or out between two of
 * them.
 */
let isSignedIn: boolean;
let page: BrowserWindow;
/** Whether the library was visible at each update of the Dock icon. */
const iconUpdates: boolean[] = [];
providePartialServices({
  account: {
    requireVerifiedActiveSession: () => {
      if (!isSignedIn) throw new Error('Authentication required.');
    },
  },
  shell: { ensureDockIcon: () => void iconUpdates.push(appWindows.library?.isVisible() === true) },
});
registerLibraryWindow();
registerExportNotification();

beforeEach(() => {
  isSignedIn = true;
  appState.preferences = createDefaultAppPreferences(false);
  page = new BrowserWindow();
  markTrustedWindow(page as never, 'app');
  // Destroying the library also clears its reference in `appWindows`, so the next test starts
  // without one.
  return () => {
    for (const window of BrowserWindow.getAllWindows()) window.destroy();
  };
});

const openLibrary = () => ipcMain.request(page.webContents, 'open-library-window');

test('the library opens once, on the display of the dock, for a signed-in user', async () => {
  // The work area is the display without its top 25 points. The dock's left edge at 1700 lies
  // between 1600 and 2880, so the library must open here.
  const second = { x: 1600, y: 25, width: 1280, height: 775 };
  screen.displays = [...screen.displays, { id: 2, bounds: { ...second, y: 0, height: 800 }, workArea: second }];
  appWindows.dock = new BrowserWindow({ x: 1700, y: 600, width: 710, height: 200 }) as never;
  isSignedIn = false;
  await expect(openLibrary()).rejects.toThrow('Authentication required.');
  // The session is checked before a window is created, so a refused request leaves nothing behind.
  expect(appWindows.library).toBeNull();

  isSignedIn = true;
  await openLibrary();
  const library = appWindows.library as never as BrowserWindow;
  expect(library.getBounds()).toMatchObject(second);
  // The library stays hidden until its page is ready, which the test signals by hand.
  library.emit('ready-to-show');
  // True shows that the window was made visible before the icon was updated. The reverse order
  // would record false.
  expect(iconUpdates.at(-1)).toBe(true);
  library.hide();
  await openLibrary();
  expect(appWindows.library).toBe(library);
  expect(library.isVisible()).toBe(true);
  library.destroy();
  // The reference is cleared before this last update, so no visible library is found.
  expect(iconUpdates.at(-1)).toBe(false);
});

test('a finished export is announced, and a click shows it', async () => {
  const announce = (filePath?: unknown) =>
    ipcMain.request(page.webContents, 'export:show-recording-complete-notification', [filePath]);
  await announce('/videos/a.mp4');
  await announce(null);
  expect(Notification.shown.map(({ options }) => options.body)).toEqual(['a.mp4 is ready.', 'Your export is ready.']);
  // Both notifications are clicked, but the one without a file has no click listener, so a single
  // path is revealed.
  for (const notification of Notification.shown) notification.emit('click');
  expect(shell.revealed).toEqual(['/videos/a.mp4']);
  appState.preferences.notifyWhenRecordingExportComplete = false;
  await announce('/videos/b.mp4');
  expect(Notification.shown).toHaveLength(2);
  // Notifications of finished exports are off by now and a cancelled export isn't announced, so
  // the failure alone adds one. It ignores that preference.
  for (const status of ['completed', 'cancelled', 'failed'] as const) {
    notifications.announceExport({ status, outputPath: '/videos/c.mp4', errorMessage: 'The disk is full.' });
  }
  expect(Notification.shown.slice(2).map(({ options }) => options.body)).toEqual(['c.mp4: The disk is full.']);
  expect(shell.revealed).toHaveLength(1);
  appState.preferences.revealExportsAfterSave = true;
  // Revealing the file has its own preference and works while notifications of finished exports
  // are off.
  notifications.announceExport({ status: 'completed', outputPath: '/videos/d.mp4', errorMessage: '' });
  expect(shell.revealed).toEqual(['/videos/a.mp4', '/videos/d.mp4']);
});
