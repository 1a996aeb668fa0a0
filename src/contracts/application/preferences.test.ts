/*
 * Tests how stored values and patches become complete preferences. Most expectations are written
 * as changes to the defaults of an ordinary build, which come from the tested code itself. The
 * cases cover the cleaning of single values, the keys for development builds, the rule that at
 * least one icon stays on, and the conditions for the shortcut onboarding.
 */
import { expect, test } from 'vitest';
import {
  type AppPreferences,
  createDefaultAppPreferences,
  normalizeAppPreferencePatch,
  normalizeAppPreferences,
  shouldRunShortcutOnboarding,
} from './preferences';

const defaults = createDefaultAppPreferences(false);

// Each row has a title, the stored record, and the values expected on top of the defaults. An
// empty last record means that nothing stored is accepted: "Capture", for example, fails because
// choices are compared with their case.
test.each<[string, Record<string, unknown>, Partial<AppPreferences>]>([
  ['a boolean of another type', { loopPlayback: 'true', showDockIcon: 0 }, { loopPlayback: false, showDockIcon: true }],
  ['an unknown choice', { recordingResolution: '8k', defaultLaunchView: 'Capture' }, {}],
  [
    'a known choice',
    { recordingResolution: '4k', exportPerformanceMode: 'off' },
    { recordingResolution: '4k', exportPerformanceMode: 'off' },
  ],
  ['a folder with blanks around it', { captureFolder: '  /shots ' }, { captureFolder: '/shots' }],
  ['a relative folder', { captureFolder: 'shots', recordingProjectFolder: ' ' }, {}],
  ['a display id as text', { dockDisplayId: '7' }, {}],
  ['a fractional display id', { dockDisplayId: 3.5 }, { dockDisplayId: 3.5 }],
  ['an infinite display id', { dockDisplayId: Number.POSITIVE_INFINITY }, {}],
  ['a blank device', { lastCameraDeviceId: '  ', lastMicrophoneDeviceId: ' mic ' }, { lastMicrophoneDeviceId: 'mic' }],
  ['no icon at all', { showDockIcon: false, showMenuBarIcon: false }, { showDockIcon: true, showMenuBarIcon: false }],
  ['a foreign key', { wallpaper: true }, {}],
  [
    'shortcuts, some of them unusable',
    { customShortcuts: { ' area ': ' Cmd+1 ', blank: '  ', ' ': 'Cmd+2', number: 3 } },
    { customShortcuts: { area: 'Cmd+1' } },
  ],
  ['shortcuts as a list', { customShortcuts: ['Cmd+1'] }, {}],
  ['development keys', { exportShowDevSettings: true, showAppDocksInScreenCaptures: true }, {}],
])('%s is cleaned', (_, stored, expected) => {
  // Compares the whole record, so a foreign key that slipped through would fail as well.
  expect(normalizeAppPreferences(stored, false)).toEqual({ ...defaults, ...expected });
});

test('development keys count only in a development build, and only when they are stored', () => {
  expect(createDefaultAppPreferences(true).alwaysOpenExportTelemetryDevTools).toBe(true);
  // An existing record that lacks the key reads as false even in a development build; only fresh
  // defaults turn it on.
  expect(normalizeAppPreferences({}, true).alwaysOpenExportTelemetryDevTools).toBe(false);
  expect(normalizeAppPreferences({ exportShowDevSettings: true }, true).exportShowDevSettings).toBe(true);
});

// The patch that turns off both icons ends differently by the state before it. From [true, true]
// the Dock icon comes back, but from [true, false] the user hides the last visible icon, so the
// menu-bar icon takes its place.
test.each([
  // [Dock icon, menu-bar icon] before, the change, and the result
  [[true, false], { showDockIcon: false }, [false, true]],
  [[false, true], { showMenuBarIcon: false }, [true, false]],
  [[true, true], { showDockIcon: false, showMenuBarIcon: false }, [true, false]],
  [[true, false], { showDockIcon: false, showMenuBarIcon: false }, [false, true]],
  [[true, true], { showDockIcon: false }, [false, true]],
])('with icons %j the patch %j leaves %j', ([showDockIcon, showMenuBarIcon], patch, expected) => {
  const current = { ...defaults, showDockIcon: showDockIcon!, showMenuBarIcon: showMenuBarIcon! };
  const next = normalizeAppPreferencePatch(current, patch, false);
  expect([next.showDockIcon, next.showMenuBarIcon]).toEqual(expected);
});

test('a patch changes what it names and nothing else', () => {
  const current = { ...defaults, loopPlayback: true, captureFolder: '/shots' };
  // Null is a valid value for a folder, so it replaces "/shots", while the unknown key `other` is
  // dropped.
  expect(normalizeAppPreferencePatch(current, { captureFolder: null, other: 1 }, false)).toEqual({
    ...current,
    captureFolder: null,
  });
  // None of these is a record, so each counts as a patch without changes, even the list with a
  // valid record in it.
  for (const patch of ['loopPlayback', [{ loopPlayback: false }], null, undefined]) {
    expect(normalizeAppPreferencePatch(current, patch, false)).toEqual(current);
  }
});

test('the shortcut onboarding runs until it was seen or made superfluous, and while a stage is open', () => {
  const runs = (changes: Partial<AppPreferences>) => shouldRunShortcutOnboarding({ ...defaults, ...changes });
  expect(runs({})).toBe(true);
  expect(runs({ shortcutOnboardingSeen: true })).toBe(false);
  expect(runs({ globalShortcutStyle: 'command' })).toBe(false);
  // An open stage outweighs the fact that the onboarding was already seen.
  expect(runs({ shortcutOnboardingSeen: true, shortcutOnboardingStage: 'setup' })).toBe(true);
});
