/*
 * Runs the whole start of the main process against a double of Electron and checks which windows,
 * shortcuts and listeners result. Importing `./main` is what starts the application, so
 * `beforeEach` has to prepare the environment, the double and an empty user-data folder before a
 * test imports anything of it. `afterEach` then quits the application and undoes what would reach
 * the next test.
 */
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createDefaultAppPreferences } from '#contracts/application/preferences';
import { temporaryFolder } from './testing/temporary-folder';

let electron: typeof import('./testing/electron-double');
let userData: string;

/** Listeners of the test runner, which must not be removed. */
const lastResortListeners = (['uncaughtException', 'unhandledRejection'] as const).map(
  (name) => [name as 'exit', process.listeners(name as 'exit')] as const,
);

/** Returns the path of the page in each window. */
const pages = () =>
  electron.BrowserWindow.getAllWindows().flatMap(({ asked }) =>
    asked.flatMap(([name, address]) => (name === 'loadURL' ? [new URL(String(address)).pathname] : [])),
  );

async function start(): Promise<void> {
  // The import resolves while the start is still running, because main.ts doesn't wait for it. A
  // listener for "activate" is taken as the sign that the start has got far enough to be checked.
  await import('./main');
  await vi.waitFor(() => expect(electron.app.listenerCount('activate')).toBe(1), { timeout: 20_000 });
}

beforeEach(async () => {
  vi.stubEnv('LUMAREK_PLATFORM', 'darwin');
  vi.stubEnv('PATH', '');
  for (const method of ['error', 'warn', 'info', 'log'] as const)
    vi.spyOn(console, method).mockImplementation(() => {});
  // Forgets the modules of the previous test, so that importing main.ts runs it again. The double
  // is imported after this, because an instance from before the reset would not be the one that
  // the application uses.
  vi.resetModules();
  electron = await import('./testing/electron-double');
  userData = temporaryFolder();
  electron.app.paths.userData = userData;
});
afterEach(() => {
  electron.app.emit('will-quit');
  // Listeners on `process` outlive a reset of the modules. Without this, those of each started
  // application would add up over the tests.
  for (const [name, listeners] of lastResortListeners) {
    for (const added of process.listeners(name)) if (!listeners.includes(added)) process.off(name, added);
  }
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

test('a second launch hands over and leaves before it has a service or a listener', async () => {
  const { app, ipcMain } = electron;
  app.hasSingleInstanceLock = false;
  // Counted before the import and compared afterwards, since the test runner has listeners of its
  // own.
  const uncaughtBefore = process.listenerCount('uncaughtException');
  await import('./main');
  expect(app.asked).toEqual([['requestSingleInstanceLock'], ['exit', 0]]);
  expect(app.eventNames()).toEqual([]);
  expect(ipcMain.handledChannels()).toEqual([]);
  expect(process.listenerCount('uncaughtException')).toBe(uncaughtBefore);
});

test('without a session, only the sign-in window opens', async () => {
  await start();
  expect(pages()).toEqual(['/auth']);
  expect(electron.Tray.open.size).toBe(0);
  expect(electron.globalShortcut.registered.size).toBe(0);
  expect(electron.Menu.labels(electron.Menu.application?.items ?? [])).toContain('Check for Updates...');
});

test('with a stored session, the dock opens although the backend is out of reach', async () => {
  const { AuthStore } = await import('./account/auth-store');
  const { protectedStorage } = await import('./account/protected-storage');
  const { savePreferencesFile } = await import('./shell/preferences/preferences-store');
  // The session and the preferences must be on disk before `start`, which reads them from the same
  // user-data folder.
  new AuthStore(() => userData, protectedStorage).saveSession({
    access_token: 'access',
    refresh_token: 'refresh',
    user_id: 'ada',
    access_status: 'active',
    last_verified_at: '',
  });
  savePreferencesFile(path.join(userData, 'preferences.json'), {
    ...createDefaultAppPreferences(false),
    mediaPermissionsVerified: true,
    shortcutOnboardingSeen: true,
  });

  await start();
  expect(pages()).toEqual(['/dock']);
  expect(electron.Tray.open.size).toBe(1);
  expect(electron.globalShortcut.registered.has('Alt+Shift+1')).toBe(true);

  // Shows the dock, because the window for screenshot previews is only created afterwards.
  electron.BrowserWindow.getAllWindows()[0]!.emit('ready-to-show');
  await vi.waitFor(() => expect(pages()).toEqual(['/dock', '/capture-preview']));
});
