/*
 * Drives the onboarding and recording channels end to end, from a request by a window to the
 * preferences, prompts and settings pages that result. Electron is replaced by a double, and the
 * system's programs by small shell scripts in a temporary folder. The handlers are registered once
 * for all tests, so state inside the tested modules outlives a single test. The setup therefore
 * renews preferences, launch status and window each time, and the teardown takes back the devices
 * that a page has verified.
 */
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { Transformer } from '@napi-rs/image';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createDefaultAppPreferences } from '#contracts/application/preferences';
import type { PermissionKey, PermissionStatuses } from '#contracts/capture/permissions';
import { appState, appWindows } from '../../app-state';
import { markTrustedWindow } from '../../shell/ipc/trusted-senders';
import { app, BrowserWindow, dialog, ipcMain, shell, systemPreferences } from '../../testing/electron-double';
import { provideHelper, provideTool } from '../../testing/provide-helper';
import { temporaryFolder } from '../../testing/temporary-folder';
import { replaceNeighbours } from '../testing/replace-neighbours';
import { permissions, registerPermissionsGate } from './permissions-gate';
import { registerRecordingAccess } from './recording-access';

// Records only the onboarding events, so that other analytics can't disturb the comparisons.
vi.mock('../../shell/analytics/analytics', () => ({
  captureAnalyticsEvent: (user: string, event: string) => event.startsWith('onboarding') && events.push([user, event]),
  trackAnalyticsPreference: () => {},
}));

/**
 * Needs vi.hoisted because the mock factory above refers to it, and Vitest moves that factory
 * ahead of the imports.
 */
const events = vi.hoisted(() => [] as unknown[][]);
const GRANTED: PermissionStatuses = {
  screenRecording: 'granted',
  accessibility: 'granted',
  microphone: 'granted',
  camera: 'granted',
};
const pane = (name: string) => `x-apple.systempreferences:com.apple.preference.security?Privacy_${name}`;

let folder: string;
let isSignedIn: boolean;
/** Time of the fake clock. It never goes back between tests, so that cached answers of earlier tests have expired. */
let now = 0;
const boot = vi.fn();
const restart = vi.fn(() => true);

// Registering once is enough, because the handlers look up the window, the session and the
// neighbouring services at each request. This is also why the neighbours can be replaced
// afterwards.
registerPermissionsGate();
registerRecordingAccess();
replaceNeighbours({
  account: {
    getVerifiedUserId: () => 'ada',
    hasVerifiedActiveSession: () => isSignedIn,
    requireVerifiedActiveSession() {
      if (!isSignedIn) throw new Error('Authentication required.');
    },
  },
  globalShortcuts: {
    registerDockGlobalShortcuts: () => {},
    refreshSystemScreenshotConflicts: async () => {},
    broadcastGlobalShortcutStatus: () => {},
  },
  lifecycle: { bootAuthenticatedApp: boot, restart },
  shell: { buildApplicationMenu: () => {}, isFullyAuthorized: () => false },
});

/**
 * Looks the window up at each call, since tests close and replace it. The result is null once the
 * onboarding has finished.
 */
const gate = () => appWindows.permissions as unknown as BrowserWindow;
/**
 * Sends as the onboarding window, so the sender check passes. For example, "get-status" goes to
 * "permissions:get-status".
 */
const request = (channel: string, ...args: unknown[]) =>
  ipcMain.request(gate().webContents, `permissions:${channel}`, args);
const preferences = () => appState.preferences;

/** Provides fake programs: whether they can capture the screen, and what the permission helper answers. */
function provideFreshPrograms({ canCapture = true, answer = '' }): void {
  const picture = path.join(folder, 'picture.png');
  // Two by two pixels with four bytes each make the 16 bytes of the buffer.
  writeFileSync(picture, Transformer.fromRgbaPixels(Buffer.alloc(16), 2, 2).pngSync());
  // The fake tool copies the picture to its last argument, where the caller expects the capture.
  // The failing variant writes no file and exits with 1.
  provideTool(folder, 'screencapture', canCapture ? `cp '${picture}' "\${@: -1}"` : 'echo "no image" >&2; exit 1');
  // Without an answer no helper is installed, which plays the case that nobody can be asked.
  if (answer) provideHelper(folder, 'lumarek-screen-permission-helper', `echo ${answer}`);
}

beforeEach(() => {
  // Moves one hour on for each test, which outdates whatever an earlier test left in a cache.
  now += 3_600_000;
  // Fakes only the date. Timers stay real, so waits and time limits still run out while the fake
  // programs work.
  vi.useFakeTimers({ now, toFake: ['Date'] });
  vi.stubEnv('LUMAREK_PLATFORM', 'darwin');
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  folder = temporaryFolder();
  Object.assign(process, { resourcesPath: folder });
  app.paths.userData = folder;
  Object.assign(systemPreferences, { isTrusted: true, grantsWhenAsked: true, prompts: [] });
  systemPreferences.mediaAccess = { screen: 'granted', microphone: 'granted', camera: 'granted' };
  appState.preferences = createDefaultAppPreferences(false);
  isSignedIn = true;
  shell.opened.length = 0;
  // Reads the launch status while the screen is granted, which overwrites the value of the
  // previous test. Opening the window has to come after the sign-in and the preferences are set,
  // because it throws without a session and may change the shortcut stage.
  permissions.captureScreenRecordingLaunchStatus();
  permissions.createPermissionsWindow();
  provideFreshPrograms({});
});
afterEach(async () => {
  // Verified devices are kept in a set of the module. Without this request, a microphone verified
  // in one test would count as granted in the next. It has to be sent before the window is
  // destroyed.
  if (appWindows.permissions) await request('verify-media', { microphone: false, camera: false });
  gate()?.destroy();
  boot.mockClear();
  events.length = 0;
  vi.useRealTimers();
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

// The first value is the system's word, the second what the page sees. Accessibility stays granted
// throughout, because it comes from a separate question to the system.
test.each([
  ['granted', 'granted'],
  ['not-determined', 'not-determined'],
  ['denied', 'denied'],
  ['restricted', 'denied'],
  ['unknown', 'denied'],
])('a permission that the system calls "%s" is "%s" to the pages', async (access, status) => {
  systemPreferences.mediaAccess = { screen: access, microphone: access, camera: access };
  expect(await request('get-status')).toEqual({
    screenRecording: status,
    accessibility: 'granted',
    microphone: status,
    camera: status,
  });
  // The system's answers are unchanged here. Only the platform differs, and it alone turns all of
  // them into "granted".
  vi.stubEnv('LUMAREK_PLATFORM', 'linux');
  expect(await request('get-status')).toEqual(GRANTED);
});

// The columns are the case, the status at launch, the status that this process sees now, whether a
// capture works, the helper's answer, the expected status and whether a restart is pending. In the
// second row the process still sees "denied", but the helper says "granted", so the page gets
// "granted" with a pending restart. In the last row the failing capture turns "granted" into
// "not-determined".
test.each([
  ['given while the application runs, which can tell', 'denied', 'granted', true, '', 'granted', true],
  ['given while the application runs, which can’t tell', 'denied', 'denied', true, 'granted', 'granted', true],
  ['refused', 'denied', 'denied', true, 'denied', 'denied', false],
  ['refused, and nobody to ask', 'denied', 'denied', true, '', 'denied', false],
  ['given at launch', 'granted', 'granted', true, '', 'granted', false],
  ['given on paper, while no capture works', 'denied', 'granted', false, '', 'not-determined', false],
])('the screen permission, %s', async (_case, atLaunch, own, canCapture, answer, status, restartPending) => {
  systemPreferences.mediaAccess.screen = atLaunch;
  permissions.captureScreenRecordingLaunchStatus();
  systemPreferences.mediaAccess.screen = own;
  provideFreshPrograms({ canCapture, answer });
  expect(await request('get-status')).toEqual({ ...GRANTED, screenRecording: status });
  expect(await request('restart-state')).toEqual({ restartPending });
  // Comes last, because a successful answer closes the window that the requests are sent from. It
  // judges by this process's own status, so the second row is refused although the page was just
  // told "granted".
  expect(await request('continue')).toEqual(
    own === 'granted' ? { ok: true } : { ok: false, statuses: { ...GRANTED, screenRecording: own } },
  );
});

test('the page hears what has changed when the person comes back from the settings', async () => {
  systemPreferences.mediaAccess.camera = 'denied';
  gate().emit('focus');
  // The focus handler first awaits the statuses, which can run the fake programs, so the message
  // arrives some time after the event.
  await vi.waitFor(
    () => expect(gate().webContents.sent).toContainEqual(['permissions:changed', { ...GRANTED, camera: 'denied' }]),
    { timeout: 10_000 },
  );
});

test('a device that the page has opened is allowed, whatever the system says', async () => {
  systemPreferences.mediaAccess.microphone = 'denied';
  const verify = async (verified: unknown) =>
    ((await request('verify-media', verified)) as PermissionStatuses).microphone;
  // Only true and false count. The camera's "yes" is neither, so it changes nothing.
  expect(await verify({ microphone: true, camera: 'yes' })).toBe('granted');
  // Null for a device, or in place of the whole object, leaves the earlier verification standing.
  expect(await verify({ microphone: null })).toBe('granted');
  expect(await verify(null)).toBe('granted');
  // An explicit false removes the verification, and the system's "denied" shows through again.
  expect(await verify({ microphone: false })).toBe('denied');
});

// The last two columns are the expected prompts and settings pages. Only "not-determined" leads to
// a prompt; "restricted" is treated like "denied" and opens the settings. The last row shows that
// asking for the settings takes precedence over a prompt that is still possible.
test.each<[PermissionKey, string, object | undefined, string[], string[]]>([
  ['microphone', 'not-determined', undefined, ['microphone'], []],
  ['camera', 'denied', undefined, [], [pane('Camera')]],
  ['camera', 'restricted', undefined, [], [pane('Camera')]],
  ['microphone', 'granted', undefined, [], []],
  ['microphone', 'not-determined', { openSettings: true }, [], [pane('Microphone')]],
])('asking for the %s while it is "%s" (%j)', async (key, access, options, prompts, opened) => {
  systemPreferences.mediaAccess[key] = access;
  await request('request', key, options);
  expect([systemPreferences.prompts, shell.opened]).toEqual([prompts, opened]);
});

test('the system prompts for accessibility once; later its settings open', async () => {
  systemPreferences.isTrusted = false;
  const ask = async () => ((await request('request', 'accessibility')) as PermissionStatuses).accessibility;
  // Nobody has been prompted yet, so the missing trust reads as "not-determined". The first
  // request stores the prompt as seen, which makes it "denied" from then on.
  expect((await request('get-status')) as PermissionStatuses).toMatchObject({ accessibility: 'not-determined' });
  expect([await ask(), shell.opened]).toEqual(['denied', []]);
  expect([await ask(), shell.opened]).toEqual(['denied', [pane('Accessibility')]]);
  // The system is asked both times, even though the second request also opens the settings.
  expect(systemPreferences.prompts).toEqual(['accessibility', 'accessibility']);
});

// Whether the screen was already asked for is remembered for the whole run and never reset. No
// earlier test in this file may therefore request this permission, or the first request here would
// open the settings.
test('the first request to record the screen leaves the way to the system’s dialog', async () => {
  systemPreferences.mediaAccess.screen = 'denied';
  await request('request', 'screenRecording');
  expect(shell.opened).toEqual([]);
  await request('request', 'screenRecording');
  expect(shell.opened).toEqual([pane('ScreenCapture')]);
});

test('the onboarding ends in the main application, once nothing is missing', async () => {
  systemPreferences.mediaAccess.camera = 'denied';
  expect(await request('continue')).toMatchObject({ ok: false, statuses: { camera: 'denied' } });
  // A refused attempt must leave no trace: the window stays, the preference stays false and no
  // event is reported.
  expect([gate().isDestroyed(), preferences().mediaPermissionsVerified, events]).toEqual([false, false, []]);

  systemPreferences.mediaAccess.camera = 'granted';
  // Keeps the window in a variable, because finishing clears the reference that gate() reads.
  const window = gate();
  // This channel ends in the same function as "continue", so it checks the permissions too.
  expect(await request('shortcut-onboarding-finish')).toEqual({ ok: true });
  expect([window.isDestroyed(), preferences().mediaPermissionsVerified]).toEqual([true, true]);
  expect(events).toEqual([['ada', 'onboarding_completed']]);
  expect(boot).toHaveBeenCalledOnce();
});

test('the requests are for the onboarding window of a signed-in user', async () => {
  const dock = new BrowserWindow();
  // The window is trusted, but in the role of the application. The request must fail because of
  // the role, not for lack of trust.
  markTrustedWindow(dock as never, 'app');
  const ask = ipcMain.request(dock.webContents, 'permissions:relaunch');
  await expect(ask).rejects.toThrow('Invalid permissions window sender.');
  isSignedIn = false;
  await expect(request('continue')).rejects.toThrow('Authentication required.');
  // Signs in again for the next request, and also for the one in the teardown, which would
  // otherwise be rejected.
  isSignedIn = true;
  await request('relaunch');
  expect(restart).toHaveBeenCalledWith('relaunch');
  dock.destroy();
});

test('the window takes the size of its panel', async () => {
  await request('fit-window-to-panel', 700.4, 0);
  // The width of 700.4 becomes 700, and the height of 0 isn't taken over. The window is centred on
  // 800 by 500, since 450 + 700 / 2 = 800 and 200 + 600 / 2 = 500.
  expect(gate().getBounds()).toMatchObject({ x: 450, y: 200, width: 700, height: 600 });
  await request('set-ignore-mouse-events', true);
  // With "forward", Electron still passes mouse movements to the page, so it can notice when the
  // pointer reaches the panel again.
  expect(gate().asked.at(-1)).toEqual(['setIgnoreMouseEvents', true, { forward: true }]);
});

test('the new shortcuts can be tried, taken back and kept once the system’s own are off', async () => {
  // Switches all three entries together. The fake plutil hands its input through unchanged, so the
  // JSON from the fake defaults reaches the reader as it is.
  const provideSystemShortcuts = (enabled: boolean) => {
    const entry = `{"enabled":${enabled}}`;
    provideTool(folder, 'defaults', `echo '{"AppleSymbolicHotKeys":{"28":${entry},"30":${entry},"184":${entry}}}'`);
    provideTool(folder, 'plutil', 'cat');
  };
  const choice = () => {
    const { shortcutOnboardingStage, shortcutOnboardingSeen, globalShortcutStyle, startAtLogin } = preferences();
    return [shortcutOnboardingStage, shortcutOnboardingSeen, globalShortcutStyle, startAtLogin];
  };
  const blocked = ['Command+Shift+3', 'Command+Shift+4', 'Command+Shift+5'];
  provideSystemShortcuts(true);
  expect(await request('shortcut-onboarding-state')).toEqual({ shouldShow: true, stage: 'prompt' });
  // Beginning switches to the command style at once, even though the system still holds all three
  // shortcuts. Going back undoes the style as well as the mark that the offer was seen.
  expect(await request('shortcut-onboarding-begin')).toEqual({ blocked });
  expect(choice()).toEqual(['setup', true, 'command', false]);
  await request('shortcut-onboarding-back');
  expect(choice()).toEqual(['prompt', false, 'option', false]);

  await request('shortcut-onboarding-begin');
  // While shortcuts are blocked, completing is refused and the choice stays as it was in the
  // setup.
  expect(await request('shortcut-onboarding-complete')).toEqual({ ok: false, blocked });
  expect(choice()).toEqual(['setup', true, 'command', false]);
  provideSystemShortcuts(false);
  expect(await request('shortcut-onboarding-status')).toEqual({ blocked: [] });
  expect(await request('shortcut-onboarding-complete')).toEqual({ ok: true, globalShortcutStyle: 'command' });
  // Completing also turns on the start at login, which was false in all the steps before.
  expect(choice()).toEqual(['none', true, 'command', true]);
});

test('nobody is asked again about shortcuts that they have chosen', async () => {
  expect(await request('shortcut-onboarding-dismiss')).toEqual({ ok: true, globalShortcutStyle: 'option' });
  // Opening the window again runs the step that offers the shortcuts, which must not revive a
  // dismissed offer.
  permissions.createPermissionsWindow();
  expect(await request('shortcut-onboarding-state')).toEqual({ shouldShow: false, stage: 'none' });

  // Someone who already uses the command style gets no offer either, and the preferences end up
  // marked as seen.
  appState.preferences = { ...createDefaultAppPreferences(false), globalShortcutStyle: 'command' };
  expect(await request('shortcut-onboarding-state')).toEqual({ shouldShow: false, stage: 'none' });
  expect(preferences().shortcutOnboardingSeen).toBe(true);
});

// The person's answer matters only while the status is "not-determined". A restricted microphone
// stays refused without a prompt, and outside macOS the result is false even for "granted".
test.each([
  ['darwin', 'granted', true, true],
  ['darwin', 'not-determined', true, true],
  ['darwin', 'not-determined', false, false],
  ['darwin', 'restricted', true, false],
  ['linux', 'granted', true, false],
])('on %s, a microphone that is "%s" (the person says %s)', async (system, access, answer, isAllowed) => {
  vi.stubEnv('LUMAREK_PLATFORM', system);
  systemPreferences.mediaAccess.microphone = access;
  systemPreferences.grantsWhenAsked = answer;
  const dock = new BrowserWindow();
  markTrustedWindow(dock as never, 'app');
  expect(await ipcMain.request(dock.webContents, 'ensure-microphone-access')).toBe(isAllowed);
  dock.destroy();
});

test('a test capture that takes too long does not say that the screen permission is missing', async () => {
  const dock = new BrowserWindow();
  markTrustedWindow(dock as never, 'app');
  // Simulates a tool that was killed at its time limit.
  provideTool(folder, 'screencapture', 'kill $$');
  // The script ends itself by a signal instead of exiting with 1, and that must not count as a
  // refusal. No dialog answer is provided, because none should be asked for.
  expect(await ipcMain.request(dock.webContents, 'ensure-screen-recording-access')).toBe(true);
  dock.destroy();
});

test('a recording without the screen permission leads to the settings', async () => {
  const dock = new BrowserWindow();
  markTrustedWindow(dock as never, 'app');
  const ensure = () => ipcMain.request(dock.webContents, 'ensure-screen-recording-access');
  expect(await ensure()).toBe(true);

  // The successful check just before may still be cached. An hour later the capture has to be
  // tried again, and now it fails.
  now += 3_600_000;
  vi.setSystemTime(now);
  provideFreshPrograms({ canCapture: false });
  // The first answer presses the button for the settings, the second cancels. Both requests return
  // false, and the list of opened pages doesn't grow the second time.
  dialog.answers.push({ response: 0 }, { response: 1 });
  expect([await ensure(), shell.opened]).toEqual([false, [pane('ScreenCapture')]]);
  expect([await ensure(), shell.opened]).toEqual([false, [pane('ScreenCapture')]]);
  dock.destroy();
});
