/*
 * Sends requests to the preferences service over its channels, with doubles for Electron,
 * analytics and the other services. The doubles note what they are asked in `calls` and `events`,
 * so tests can compare the order of side effects. The service is registered once and keeps its
 * state between tests, which is why beforeEach points it to a new folder and loads again. A test
 * then looks at the answer, the file on disk and what the windows were sent.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { type AppPreferences, createDefaultAppPreferences } from '#contracts/application/preferences';
import { appState } from '../../app-state';
import { app, BrowserWindow, dialog, ipcMain } from '../../testing/electron-double';
import { providePartialServices } from '../../testing/provide-partial-services';
import { temporaryFolder } from '../../testing/temporary-folder';
import { markTrustedWindow } from '../ipc/trusted-senders';
import { loadAppPreferences, persistDockDisplayId, registerPreferencesService } from './preferences-service';

/** Calls to mocked services, in order. */
let calls: string[];
let events: unknown[][];
let signedIn: boolean;
let filePath: string;
const captureDock = { displayId: null as number | null, applyDockCaptureProtection: () => calls.push('protect dock') };

vi.mock('../analytics/analytics', () => ({
  setAnalyticsEnabled: (enabled: boolean) => calls.push(`analytics ${enabled}`),
  captureAnalyticsEvent: (...event: unknown[]) => {
    calls.push('event');
    events.push(event);
  },
}));

registerPreferencesService();

providePartialServices({
  account: { hasVerifiedActiveSession: () => signedIn, getVerifiedUserId: () => 'ada' },
  captureDock,
  globalShortcuts: {
    registerDockGlobalShortcuts: () => calls.push('register shortcuts'),
    // Has to return a promise, because the service chains the status broadcast to it with then().
    refreshSystemScreenshotConflicts: async () => void calls.push('read conflicts'),
    broadcastGlobalShortcutStatus: () => calls.push('push shortcut status'),
  },
  shell: {
    isFullyAuthorized: () => signedIn,
    buildApplicationMenu: () => calls.push('build menu'),
    createStatusMenu: () => calls.push('create status menu'),
    removeStatusMenu: () => calls.push('remove status menu'),
    reinforceDockIcon: (reason) => calls.push(`reinforce dock icon: ${reason}`),
  },
});

beforeEach(() => {
  vi.stubEnv('LUMAREK_PLATFORM', 'darwin');
  calls = [];
  events = [];
  signedIn = true;
  appState.isDev = false;
  captureDock.displayId = null;
  const folder = temporaryFolder();
  // The path has to be set before loadAppPreferences() below. That call finds no file in the new
  // folder, so it restores the defaults and forgets the imports of the test before.
  app.setPath('userData', folder);
  app.setReady(true);
  app.asked.length = 0;
  filePath = path.join(folder, 'preferences.json');
  loadAppPreferences();
});

const openPage = () => {
  const window = new BrowserWindow();
  markTrustedWindow(window as never);
  return window.webContents;
};
/**
 * Sends from a new page each time. A test that checks what the asking page receives has to open
 * that page itself.
 */
const request = (channel: string, ...args: unknown[]) =>
  ipcMain.request(openPage(), `app-preferences:${channel}`, args);
const stored = () => JSON.parse(readFileSync(filePath, 'utf8'));

test('a change is on disk before every window hears of it', async () => {
  const [asking, other] = [openPage(), openPage()];
  const savedAtPush: unknown[] = [];
  // Reads the file at the moment of the push. If the broadcast came before the save, there would
  // be no file yet and stored() would throw.
  other.send = () => savedAtPush.push(stored().values.loopPlayback);

  const answer = await ipcMain.request(asking, 'app-preferences:update', [{ loopPlayback: true, unknown: 1 }]);
  const expected = { ...createDefaultAppPreferences(false), loopPlayback: true };
  expect(answer).toEqual(expected);
  expect(asking.sent).toEqual([['app-preferences:updated', expected]]);
  expect(savedAtPush).toEqual([true]);
  expect(loadAppPreferences()).toEqual(expected);
});

// Each row gives a patch and the calls that must come first. The 'option' style equals the value
// already in force, so no shortcut is registered again.
test.each<[Partial<AppPreferences>, string[]]>([
  [{ showDockIcon: false }, ['reinforce dock icon: preferences-show-dock-icon']],
  [{ showMenuBarIcon: false }, ['remove status menu']],
  [{ globalShortcutStyle: 'command' }, ['register shortcuts', 'read conflicts']],
  [{ globalShortcutStyle: 'option' }, []],
  [{ analyticsEnabled: false }, ['event', 'analytics false']],
])('the change %j is carried into the system', async (patch, expected) => {
  await request('update', patch);
  expect(calls.slice(0, expected.length)).toEqual(expected);
  // The 'command' row ends with 'build menu' and then 'push shortcut status'. The push comes last
  // because it waits for the promise of the conflict check, while the menu is built without
  // waiting. Events are left out here, as another test compares them.
  expect(calls.slice(expected.length).filter((call) => call !== 'event')).toEqual(
    ['build menu', patch.globalShortcutStyle === 'command' && 'push shortcut status'].filter(Boolean),
  );
});

test('the login item follows its preference, and its failure stops nothing', async () => {
  await request('update', { startAtLogin: true });
  expect(app.asked).toEqual([['setLoginItemSettings', { openAtLogin: true, openAsHidden: true }]]);

  vi.spyOn(console, 'warn').mockImplementation(() => {});
  // The value goes from true back to false, so the setter is called again and throws. The service
  // logs that and still answers with the saved value.
  vi.spyOn(app, 'setLoginItemSettings').mockImplementationOnce(() => {
    throw new Error('refused');
  });
  await expect(request('update', { startAtLogin: false })).resolves.toMatchObject({ startAtLogin: false });
});

test('before the platform is ready a change is only saved', async () => {
  app.setReady(false);
  await request('update', { showDockIcon: false });
  expect(stored().values.showDockIcon).toBe(false);
  expect(calls).toEqual([]);
});

const changed = (field: string, value: unknown) => ['ada', 'settings_changed', { field, value }, undefined];

// Columns are name, preparing patch, tested patch and expected events. A folder is reported as
// true or false, depending on whether one is set, so '/secret' must not turn up in an event.
test.each<[string, unknown, unknown, unknown[][]]>([
  ['a choice', {}, { loopPlayback: true }, [changed('loopPlayback', true)]],
  ['a folder, without its path', {}, { captureFolder: '/secret' }, [changed('captureFolder', true)]],
  ['a cleared folder', { captureFolder: '/secret' }, { captureFolder: null }, [changed('captureFolder', false)]],
  ['internal state', {}, { lastCameraDeviceId: 'cam', dockDisplayId: 3 }, []],
  [
    'the shortcut style',
    {},
    { globalShortcutStyle: 'command' },
    [['ada', 'settings_changed', { field: 'globalShortcutStyle', value: 'command' }, { shortcut_style: 'command' }]],
  ],
  ['opting in', { analyticsEnabled: false }, { analyticsEnabled: true }, []],
])('analytics hears of %s', async (_, before, patch, expected) => {
  await request('update', before);
  // Drops what the preparing patch reported, so that the comparison covers the tested patch alone.
  events = [];
  await request('update', patch);
  expect(events).toEqual(expected);
  signedIn = false;
  events = [];
  await request('update', before);
  expect(events).toEqual([]);
});

test('a save that fails refuses the request and tells nobody', async () => {
  // /dev/null is no folder, so creating anything below it fails with ENOTDIR. The error leaves
  // updateAppPreferences at the save, ahead of the service calls and the broadcast.
  app.setPath('userData', '/dev/null/nowhere');
  const page = openPage();
  await expect(ipcMain.request(page, 'app-preferences:update', [{ loopPlayback: true }])).rejects.toThrow('ENOTDIR');
  expect(page.sent).toEqual([]);
  expect(calls).toEqual([]);
});

test('a custom shortcut is set, replaced and removed', async () => {
  const shortcuts = async (...args: unknown[]) =>
    ((await request('set-custom-shortcut', ...args)) as AppPreferences).customShortcuts;
  expect(await shortcuts(' area ', ' Command+1 ')).toEqual({ area: 'Command+1' });
  expect(await shortcuts('window', 'Command+2')).toEqual({ area: 'Command+1', window: 'Command+2' });
  expect(await shortcuts('area', null)).toEqual({ window: 'Command+2' });
  expect(stored().values.customShortcuts).toEqual({ window: 'Command+2' });

  calls = [];
  // 101 characters is one above the limit. The blank id on the next line is ignored without an
  // error. Both stop before shortcuts are registered, so `calls` stays empty.
  await expect(shortcuts('area', 'x'.repeat(101))).rejects.toThrow('at most 100 characters');
  expect(await shortcuts('  ', 'Command+3')).toEqual({ window: 'Command+2' });
  expect(calls).toEqual([]);
});

test('the export developer tools can be asked for in a development build only', async () => {
  await request('set-always-open-export-telemetry-devtools', true);
  // A load without a file writes nothing, so the missing file proves that no save took place.
  expect(existsSync(filePath)).toBe(false);
  appState.isDev = true;
  await request('set-always-open-export-telemetry-devtools', true);
  expect(stored().values.alwaysOpenExportTelemetryDevTools).toBe(true);
});

test("the dock's display is remembered when it has changed", () => {
  persistDockDisplayId();
  // Both sides are null at first, which counts as unchanged.
  expect(existsSync(filePath)).toBe(false);
  captureDock.displayId = 7;
  persistDockDisplayId();
  expect(stored().values.dockDisplayId).toBe(7);
});

test('settings that pages kept are taken over once', async () => {
  const accepted = { importId: 'a', key: 'exportPerformanceMode', value: 'off' };
  // The second 'a' is confirmed again, but its 'auto' is not applied, since the id is already
  // known. 'fast' is no valid value, loopPlayback is no legacy key, and the last two entries have
  // no usable id, so they are skipped without failing the request.
  const answer = await request('import-legacy', [
    accepted,
    { ...accepted, value: 'auto' },
    { importId: 'b', key: 'exportPerformanceMode', value: 'fast' },
    { importId: 'c', key: 'loopPlayback', value: true },
    { importId: 'd', key: 'exportShowDevSettings', value: true },
    { importId: ' ', key: 'previewUncappedResolution', value: true },
    'previewUncappedResolution',
  ]);
  const expected = { ...createDefaultAppPreferences(false), exportPerformanceMode: 'off' };
  expect(answer).toEqual({ preferences: expected, importedIds: ['a', 'a', 'd'] });
  expect(stored()).toMatchObject({ values: expected, legacyImports: { a: true, d: true } });

  // Simulates the next start of the application, which must still know what was imported.
  loadAppPreferences();
  // This later choice must survive a repeated import: 'a' is confirmed again, yet 'off' does not
  // return.
  await request('update', { exportPerformanceMode: 'auto' });
  await expect(request('import-legacy', [accepted])).resolves.toMatchObject({
    preferences: { exportPerformanceMode: 'auto' },
    importedIds: ['a'],
  });
  await expect(request('import-legacy', accepted)).rejects.toThrow('Legacy preference entries must be an array.');
});

test('preferences of a newer version end the program and stay untouched', () => {
  const content = '{"version":2,"values":{}}';
  writeFileSync(filePath, content);
  // Version 2 is above the supported 1.2. The double's exit() lets the program go on, so the error
  // thrown after it can be observed.
  expect(loadAppPreferences).toThrow('newer than supported');
  expect(dialog.errorBoxes).toEqual([
    ['Update required', 'Your settings were saved by a newer version of this app. Please update the app to continue.'],
  ]);
  expect(app.asked).toEqual([['exit', 1]]);
  expect(readFileSync(filePath, 'utf8')).toBe(content);
});
