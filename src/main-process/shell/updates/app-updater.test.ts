import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AppUpdateStatus } from '#contracts/application/app-update';
import { temporaryFolder } from '../../testing/temporary-folder';
import type { UpdateClientListeners } from './update-client';

const MINUTE_MS = 60_000;

/** Simulates the update library. */
const feed = vi.hoisted(() => ({
  listeners: {} as UpdateClientListeners,
  asked: [] as string[],
  check: async () => {},
  download: async () => {},
}));
vi.mock('./update-client', async (importActual) => ({
  ...(await importActual<typeof import('./update-client')>()),
  createUpdateClient: (listeners: UpdateClientListeners) => {
    feed.listeners = listeners;
    return {
      check: () => {
        feed.asked.push('check');
        return feed.check();
      },
      download: () => {
        feed.asked.push('download');
        return feed.download();
      },
    };
  },
}));

let updater: typeof import('./app-updater');
let electron: typeof import('../../testing/electron-double');
let userData: string;
let statuses: AppUpdateStatus[];
let isSignedIn: boolean;

const noticePath = () => path.join(userData, 'installed-update.json');
const titles = () => electron.dialog.shown.splice(0).map(({ title }) => title);
const settle = () => vi.advanceTimersByTimeAsync(0);

/** Simulates the next start of the application. */
async function start({ isPackaged = true } = {}) {
  vi.resetModules();
  electron = await import('../../testing/electron-double');
  const { providePartialServices } = await import('../../testing/provide-partial-services');
  providePartialServices({
    account: {
      loadFreshestSession: () => null,
      hasVerifiedActiveSession: () => isSignedIn,
      getVerifiedUserId: () => 'ada',
    },
    lifecycle: {
      restart(kind) {
        feed.asked.push(`restart for ${kind}`);
        // Simulates a quit, at which this function is always called.
        updater.recordDownloadedUpdateForNextLaunch();
        return true;
      },
    },
  });
  electron.app.isPackaged = isPackaged;
  electron.app.paths.userData = userData;
  updater = await import('./app-updater');
  statuses = [];
  updater.onAppUpdateStatusChange((status) => statuses.push(status));
  updater.initializeAppUpdater();
}

beforeEach(async () => {
  vi.useFakeTimers({ now: 100 * MINUTE_MS });
  for (const method of ['log', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  userData = temporaryFolder();
  isSignedIn = true;
  feed.asked.length = 0;
  feed.check = async () => {};
  feed.download = async () => {};
  await start();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllEnvs();
});

test('a background check comes at most every 20 minutes, and one from the menu at once', async () => {
  expect(updater.checkForAppUpdates()).toBe(true);
  expect(updater.checkForAppUpdates({ force: true, interactive: true })).toBe(false);
  await vi.advanceTimersByTimeAsync(19 * MINUTE_MS);
  expect(updater.checkForAppUpdates()).toBe(false);
  expect(updater.checkForAppUpdates({ force: true })).toBe(true);
  await vi.advanceTimersByTimeAsync(20 * MINUTE_MS);
  expect(updater.checkForAppUpdates()).toBe(true);
  expect(feed.asked).toEqual(['check', 'check', 'check']);
});

test('a release found in the background is downloaded without a dialog', async () => {
  updater.checkForAppUpdates();
  feed.listeners.available('2.0.0');
  feed.listeners.downloaded('2.0.0', undefined);
  await settle();
  expect(feed.asked).toEqual(['check', 'download']);
  expect(titles()).toEqual([]);
  expect(statuses).toEqual([{ state: 'restart-required', version: '2.0.0' }]);
});

test('from the menu, the user is asked before the download and before the restart', async () => {
  electron.dialog.answers.push({ response: 0 }, { response: 0 });
  updater.checkForAppUpdates({ force: true, interactive: true });
  feed.listeners.available('2.0.0');
  await settle();
  feed.listeners.downloaded('2.0.0', false);
  await settle();
  expect(titles()).toEqual(['Update available', 'Update ready']);
  expect(feed.asked).toEqual(['check', 'download', 'restart for update']);
  expect(JSON.parse(readFileSync(noticePath(), 'utf8'))).toEqual({ version: '2.0.0', showUpdateNotes: false });
});

test('"Not Now" leaves the release to the next background check', async () => {
  electron.dialog.answers.push({ response: 1 });
  updater.checkForAppUpdates({ force: true, interactive: true });
  feed.listeners.available('2.0.0');
  await settle();
  expect(feed.asked).toEqual(['check']);
  feed.listeners.available('2.0.0');
  await settle();
  expect(feed.asked).toEqual(['check', 'download']);
});

test('a release that waits or was refused is not given to the system again by itself', async () => {
  const offer = async () => {
    feed.listeners.available('2.0.0');
    await settle();
    return feed.asked.splice(0);
  };
  const { InstallationError } = await import('./update-client');
  feed.download = async () => {
    throw new InstallationError('Move Lumarek to the Applications folder.');
  };
  expect(await offer()).toEqual(['download']);
  expect(await offer()).toEqual([]);

  electron.dialog.answers.push({ response: 0 }, { response: 0 });
  updater.checkForAppUpdates({ force: true, interactive: true });
  expect(await offer()).toEqual(['check', 'download']);
  expect(electron.dialog.shown.at(-1)).toMatchObject({ detail: 'Move Lumarek to the Applications folder.' });

  feed.listeners.downloaded('2.0.0', undefined);
  expect(await offer()).toEqual([]);
  feed.listeners.available('2.0.1');
  expect(feed.asked).toEqual(['download']);
});

test('with a release waiting, the menu offers the restart and asks no feed', async () => {
  feed.listeners.downloaded('2.0.0', undefined);
  electron.dialog.answers.push({ response: 1 });
  expect(updater.checkForAppUpdates({ force: true, interactive: true })).toBe(true);
  await settle();
  expect(titles()).toEqual(['Update ready']);
  expect(feed.asked).toEqual([]);
});

test('a failure is told once to the user who asked, and never to one who did not', async () => {
  feed.check = async () => {
    feed.listeners.failed('no network');
    throw new Error('no network');
  };
  electron.dialog.answers.push({ response: 0 });
  updater.checkForAppUpdates({ force: true, interactive: true });
  await settle();
  expect(titles()).toEqual(['Couldn’t update Lumarek']);
  updater.checkForAppUpdates({ force: true });
  await settle();
  expect(titles()).toEqual([]);
});

test('only the dock hears of updates and restarts for one, and only for a signed-in user', async () => {
  vi.stubEnv('LUMAREK_PLATFORM', 'linux');
  const { appWindows } = await import('../../app-state');
  const { markTrustedWindow } = await import('../ipc/trusted-senders');
  const openPage = () => {
    const window = new electron.BrowserWindow();
    markTrustedWindow(window as never);
    return window;
  };
  const [dock, library] = [openPage(), openPage()];
  appWindows.dock = dock as never;
  updater.registerAppUpdateChannels();
  const ask = (window: typeof dock, what: string) => electron.ipcMain.request(window.webContents, `app:update-${what}`);

  feed.listeners.downloaded('2.0.0', undefined);
  expect(await ask(library, 'status')).toEqual({ state: 'idle' });
  expect(await ask(dock, 'status')).toEqual({ state: 'restart-required', version: '2.0.0' });
  expect(await ask(library, 'restart')).toBe(false);
  isSignedIn = false;
  expect(await ask(dock, 'restart')).toBe(false);
  expect(feed.asked).toEqual([]);
  isSignedIn = true;
  expect(await ask(dock, 'restart')).toBe(true);
  expect(feed.asked).toEqual(['restart for update']);
});

test.each([
  [undefined, 'Lumarek is up to date'],
  ['2.0.0', 'Update macOS first'],
])('a check from the menu that finds no release for this Mac (%s) says why', async (unsupportedVersion, title) => {
  electron.dialog.answers.push({ response: 0 });
  updater.checkForAppUpdates({ force: true, interactive: true });
  feed.listeners.notAvailable(unsupportedVersion);
  await settle();
  expect(titles()).toEqual([title]);
});

test('once the application quits, a running check opens no dialog', async () => {
  updater.checkForAppUpdates({ force: true, interactive: true });
  updater.stopAppUpdater();
  feed.listeners.notAvailable();
  await settle();
  expect(titles()).toEqual([]);
});

test.each<[string, string, AppUpdateStatus[], boolean]>([
  ['this version', '{"version":"1.0.0"}', [{ state: 'updated', version: '1.0.0', showUpdateNotes: true }], false],
  ['another version', '{"version":"9.0.0","showUpdateNotes":true}', [], false],
  ['nothing readable', '{"version', [], true],
])('the first start after an update: the notice names %s', async (_name, notice, expected, isKept) => {
  writeFileSync(noticePath(), notice);
  await start();
  expect(statuses).toEqual(expected);
  expect(existsSync(noticePath())).toBe(isKept);
});

test('a development build, and one that says so, never update', async () => {
  writeFileSync(noticePath(), '{"version":"1.0.0"}');
  await start({ isPackaged: false });
  expect(updater.checkForAppUpdates({ force: true })).toBe(false);
  vi.stubEnv('LUMAREK_DISABLE_AUTO_UPDATES', '1');
  await start();
  expect(updater.checkForAppUpdates({ force: true })).toBe(false);
  expect(statuses).toEqual([]);
  expect(existsSync(noticePath())).toBe(true);
});
