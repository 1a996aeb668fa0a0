/*
 * Starts a dock against a fake page bridge and checks what it takes from the preferences and what
 * it asks of the main process. A test starts through startWith, changes the dock's state or pushes
 * an event, and reads the requests from `main.callsOf`. The requests come a microtask after a
 * change, so `await Promise.resolve()` separates changes that are to be seen one by one. Many
 * expected lists begin with the request that the dock sends at its start.
 */
import { expect, test, vi } from 'vitest';
import type { AppPreferences } from '#contracts/application/preferences';
import { DEFAULT_APP_PREFERENCES } from '#page-services/preferences/preferences-store';
import { type BridgeAnswers, installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { barPropertiesOf } from './bar-properties';
import type { DockState } from './dock-state';
import type { Dock } from './dock-store';
import { startDock } from './start-dock';
import { createTestDock } from './testing/create-test-dock';

/**
 * The default device isn't the first one here. The dock has to move it to the front, which gives
 * built-in, desk, usb.
 */
const microphones = [
  { id: 'usb', label: 'USB Mic', isDefault: false },
  { id: 'built-in', label: 'Internal', isDefault: true },
  { id: 'desk', label: 'Desk Mic', isDefault: false },
];

/**
 * Members in `answers` win over the ones here, because they are spread last. The bridge and the
 * device list have to be in place before startDock runs.
 */
function startWith(preferences: Partial<AppPreferences>, answers: BridgeAnswers = {}) {
  const main = installFakePageBridge({
    getAppPreferences: () => ({ ...DEFAULT_APP_PREFERENCES, ...preferences }),
    updateAppPreferences: (patch) => ({ ...DEFAULT_APP_PREFERENCES, ...patch }),
    getNativeCaptureCapabilities: () => ({ sckAvailable: true, sckMicrophoneAvailable: true }),
    getNativeMicrophoneDevices: () => microphones,
    getPresetCache: (kind) => ({ kind, revision: 1, records: [], localUpdatedAtMs: null, startupPresetId: 'default' }),
    ...answers,
  });
  // Keeps the devices of the machine that runs the tests out of the result. A test that needs
  // cameras replaces this list afterwards.
  vi.spyOn(navigator.mediaDevices, 'enumerateDevices').mockResolvedValue([]);
  const dock = createTestDock();
  return { main, dock, stop: startDock(dock) };
}

test('the dock starts as the person likes it, once', async () => {
  const { main, dock, stop } = startWith({ defaultLaunchView: 'capture', recordingResolution: '4k' });
  await vi.waitFor(() => expect(dock.state.appPreferences).not.toBeNull());
  await Promise.resolve();
  expect(dock.state).toMatchObject({ view: 'controls', intent: 'capture', recordingResolution: '4k' });
  main.push('app-preferences:updated', { ...DEFAULT_APP_PREFERENCES, defaultLaunchView: 'recorder' });
  await Promise.resolve();
  expect(dock.state.intent).toBe('capture');
  // The first request belongs to the view before the preferences have arrived, the second to the
  // launch view. No third one follows, because a launch view that changes later has no effect on a
  // running dock.
  expect(main.callsOf('setDockShortcutSurface')).toEqual([['mode-picker'], ['capture-dock']]);
  stop();
});

test('a command that comes before the preferences keeps its view', async () => {
  const { main, dock, stop } = startWith({ defaultLaunchView: 'mode-picker' });
  // Nothing has been awaited since the start, so the preferences aren't there yet. When they
  // arrive, their launch view must not replace the one that the command has opened.
  main.push('dock:shortcut-command', 'show-recording-dock', { reveal: false });
  await vi.waitFor(() => expect(dock.state.appPreferences).not.toBeNull());
  await Promise.resolve();
  expect(dock.state.view).toBe('controls');
  stop();
});

// 'sold' is no id in the list, so the system's default is selected, as it is when no device was
// stored.
test.each([
  ['desk', 'desk'],
  ['sold', 'built-in'],
  [null, 'built-in'],
])('a microphone that is on by default is the last one, or the system’s: %s gives %s', async (last, expected) => {
  const { main, dock, stop } = startWith({ microphoneEnabledByDefault: true, lastMicrophoneDeviceId: last });
  await vi.waitFor(() => expect(dock.state.selectedMicId).toBe(expected));
  expect(dock.state.prefetchedMicDevices!.map(({ id }) => id)).toEqual(['built-in', 'desk', 'usb']);
  // The selection at the start isn't written back, so a stored microphone that is absent today is
  // still known later.
  expect(main.callsOf('updateAppPreferences')).toEqual([]);
  stop();
});

test('“None” holds through other changes of preferences, until the default is turned on again', async () => {
  const preferences = {
    ...DEFAULT_APP_PREFERENCES,
    ...{ microphoneEnabledByDefault: true, lastMicrophoneDeviceId: 'desk' },
    ...{ cameraEnabledByDefault: true, lastCameraDeviceId: 'front' },
  };
  const { main, dock, stop } = startWith(preferences);
  const cameras = ['other', 'front'].map((deviceId) => ({ kind: 'videoinput', deviceId, label: '' }));
  // Has to come after startWith, which has just set an empty list.
  vi.mocked(navigator.mediaDevices.enumerateDevices).mockResolvedValue(cameras as MediaDeviceInfo[]);
  const selected = () => [dock.state.selectedMicId, dock.state.selectedCameraId];
  const change = async (patch: Partial<AppPreferences>) => {
    // Every push starts from `preferences` again, so a patch doesn't carry over into the next
    // change.
    main.push('app-preferences:updated', { ...preferences, ...patch });
    await Promise.resolve();
  };
  await vi.waitFor(() => expect(selected()).toEqual(['desk', 'front']));
  const { onSelectedMicIdChange, onSelectedCameraIdChange } = barPropertiesOf(dock);
  onSelectedMicIdChange(null);
  onSelectedCameraIdChange(null);
  // Both defaults are still on in this push. If the dock applied them at every change, it would
  // undo the choice of "None".
  await change({ startAtLogin: true });
  expect(selected()).toEqual([null, null]);
  expect(main.callsOf('updateAppPreferences')).toEqual([]);

  await change({ microphoneEnabledByDefault: false, cameraEnabledByDefault: false });
  expect(selected()).toEqual([null, null]);
  // Without a patch, both defaults go from off to on, and only this step selects the last devices
  // again.
  await change({});
  expect(selected()).toEqual(['desk', 'front']);
  stop();
});

test.each([
  ['a moment later', () => vi.advanceTimersByTimeAsync(1000), 'desk'],
  ['when the dock is shown', (dock: Dock) => dock.update({ dockOnScreen: true }), 'desk'],
  ['not over “No Microphone”', (dock: Dock) => barPropertiesOf(dock).onSelectedMicIdChange(null), null],
] as const)('microphones that can’t be listed at first are asked for again: %s', async (_when, goOn, expected) => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // Has to come before the dock starts, or its wait before the next attempt would run on the real
  // clock.
  vi.useFakeTimers();
  const getNativeMicrophoneDevices = vi.fn(async () => [...microphones]).mockRejectedValueOnce(new Error('too slow'));
  const preferences = { microphoneEnabledByDefault: true, lastMicrophoneDeviceId: 'desk' };
  const { dock, stop } = startWith(preferences, { getNativeMicrophoneDevices });
  // Hides the dock first, so that showing it in the second case is a change.
  dock.update({ dockOnScreen: false });
  await vi.advanceTimersByTimeAsync(0);
  expect([getNativeMicrophoneDevices.mock.calls.length, dock.state.selectedMicId]).toEqual([1, null]);
  await goOn(dock);
  await vi.advanceTimersByTimeAsync(0);
  // The last case has neither moved the clock nor shown the dock, so the second attempt needs this
  // time. It fills the list, but the choice of no microphone stays.
  if (expected === null) await vi.advanceTimersByTimeAsync(10_000);
  expect(dock.state).toMatchObject({ selectedMicId: expected, prefetchedMicDevices: [{ id: 'built-in' }, {}, {}] });
  expect(getNativeMicrophoneDevices).toHaveBeenCalledTimes(2);
  stop();
  vi.useRealTimers();
});

test('a system that can’t record microphones has none, and the last one isn’t forgotten', async () => {
  const { main, dock, stop } = startWith(
    { microphoneEnabledByDefault: true, lastMicrophoneDeviceId: 'desk' },
    { getNativeCaptureCapabilities: () => Promise.reject(new Error('no')) },
  );
  await vi.waitFor(() => expect(dock.state.prefetchedMicDevices).toEqual([]));
  // A question about the capabilities that fails counts as an answer: loading is over, the native
  // recorder is off, and the list is empty instead of null.
  expect(dock.state).toMatchObject({ selectedMicId: null, nativeRecorderEnabled: false, capabilitiesLoaded: true });
  expect(main.callsOf('updateAppPreferences')).toEqual([]);
  stop();
});

test('the dock takes every click while something reaches beyond its bar, and keys while its controls are in view', async () => {
  const { main, dock, stop } = startWith({});
  await vi.waitFor(() => expect(dock.state.appPreferences).not.toBeNull());
  dock.update({ view: 'controls' });
  await Promise.resolve();
  dock.update({ devicePickerOpen: true });
  await Promise.resolve();
  dock.update({ devicePickerOpen: false, view: 'recording' });
  await Promise.resolve();
  // A value that stays the same isn't sent again. The mouse is held only while the picker is open,
  // so showing the controls adds no request here.
  expect(main.callsOf('setDockInteractiveHold')).toEqual([[false], [true], [false]]);
  // The keyboard is taken as soon as the controls are shown. Opening the picker changes nothing,
  // and the recording gives it back.
  expect(main.callsOf('setDockKeyboardFocus')).toEqual([[false], [true], [false]]);
  stop();
});

test('stored areas have their keys only while the controls wait for the person', async () => {
  const records = ['1', '2'].map((id) => ({ id, name: '', x: 0, y: 0, width: 100, height: 100 }));
  const getPresetCache = () =>
    ({ kind: 'area', revision: 1, records, localUpdatedAtMs: 1, startupPresetId: '' }) as const;
  const { main, dock, stop } = startWith({}, { getPresetCache });
  // The empty object matches any loaded preferences but not null, so this waits for the areas and
  // the preferences.
  await vi.waitFor(() => expect(dock.state).toMatchObject({ areaPresets: records, appPreferences: {} }));
  const changes: Partial<DockState>[] = [
    { view: 'controls' },
    { countdown: 3 },
    { countdown: null },
    { dockOnScreen: false },
  ];
  for (const change of changes) {
    dock.update(change);
    await Promise.resolve();
  }
  // The number sent is 2, for both stored areas, or 0 for none: 0 at the start, 2 with the
  // controls, 0 in the countdown, 2 after it, and 0 once the dock is hidden.
  expect(main.callsOf('setAreaPresetShortcuts').flat()).toEqual([0, 2, 0, 2, 0]);
  stop();
});

test('settings that were open while a screenshot hid the dock take mouse and keyboard again', async () => {
  const { main, dock, stop } = startWith({});
  // `settingsOpen` stays true through all three changes, so the dock has to ask again when it
  // reappears, although nobody opens the settings anew.
  for (const changes of [{ settingsOpen: true }, { dockOnScreen: false }, { dockOnScreen: true }]) {
    dock.update(changes);
    await Promise.resolve();
  }
  for (const request of ['setDockInteractiveHold', 'setDockKeyboardFocus'] as const) {
    expect(main.callsOf(request).flat()).toEqual([false, true, false, true]);
  }
  stop();
});

test('during a recording only a question takes mouse and keyboard, which the person may be using', async () => {
  const { main, dock, stop } = startWith({});
  const recordingNotice = { title: 'Recording without the camera', message: '' };
  const requests = ['setDockInteractiveHold', 'setDockKeyboardFocus'] as const;
  dock.update({ view: 'recording', recordingNotice });
  await Promise.resolve();
  for (const request of requests) expect(main.callsOf(request).flat()).toEqual([false]);
  // The action makes the notice a question that needs an answer. The same notice without actions
  // has left mouse and keyboard alone.
  dock.update({ recordingNotice: { ...recordingNotice, actions: [{ label: 'Try again', run: () => {} }] } });
  await Promise.resolve();
  for (const request of requests) expect(main.callsOf(request).flat()).toEqual([false, true]);
  stop();
});

test.each<[string, (dock: Dock) => unknown]>([
  ['Escape', () => dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))],
  ['a change of window', () => dispatchEvent(new Event('blur'))],
  ['a dock that is hidden', (dock) => dock.update({ dockOnScreen: false })],
  ['the end of the recording', (dock) => dock.update({ view: 'picker' })],
])('whoever calls the bar of a recording has the keyboard there, until %s', async (_what, release) => {
  const { main, dock, stop } = startWith({}, { showDock: () => {} });
  dock.update({ view: 'recording', dockState: 'recording' });
  await Promise.resolve();
  main.push('dock:shortcut-command', 'show-mode-picker', { reveal: false });
  // Both commands come during the recording, but together they may lead to only one request for
  // the keyboard.
  main.push('dock:shortcut-command', 'show-recording-dock', { reveal: false });
  await vi.waitFor(() => expect(main.callsOf('setDockKeyboardFocus')).toEqual([[false], [true]]));
  release(dock);
  await vi.waitFor(() => expect(main.callsOf('setDockKeyboardFocus').at(-1)).toEqual([false]));
  dock.update({ view: 'recording', dockOnScreen: true });
  await Promise.resolve();
  // The bar is in view again, but nobody has called it, so the requests stay at false, true,
  // false. A dock that still remembered the call would add a fourth.
  expect(main.callsOf('setDockKeyboardFocus')).toHaveLength(3);
  stop();
});
