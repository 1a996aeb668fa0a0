/*
 * Checks when a start-up preset is applied, and how presets survive the way to the account and
 * back. The first test replays sequences of arrivals through the state machine, carrying the phase
 * from step to step as the hook does. The others feed rows to the storage definition and compare
 * what comes out.
 */
import { expect, test } from 'vitest';
import { DEFAULT_CAPTURE_SETTINGS } from '../document/capture-defaults';
import { CAPTURE_PRESET_STORAGE, type CapturePreset } from './capture-presets';
import { advanceStartupPhase, type StartupPhase } from './startup-preset';

const dark: CapturePreset = {
  id: 'dark',
  name: 'Dark',
  isDefault: false,
  settings: DEFAULT_CAPTURE_SETTINGS,
  globalColor: '#000000',
};
/**
 * Differs from `dark` only in its id, which is enough to count as another preset.
 */
const light = { ...dark, id: 'light' };
/**
 * Taken apart so that a case can rebuild the settings with their fields in another order, which
 * must not count as a change.
 */
const { video, background } = dark.settings;

// Each case lists what arrives, where undefined is a load without the preset and 'edit' is a
// change by the user, and then the ids applied in order.
test.each<[string, (CapturePreset | undefined | 'edit')[], string[]]>([
  ['only the account knows it', [undefined, undefined, dark], ['dark']],
  ['cache and account agree', [undefined, dark, { ...dark, settings: { background, video } }], ['dark']],
  ['the account knows better', [dark, light], ['dark', 'light']],
  ['it was changed elsewhere', [dark, { ...dark, globalColor: '#FFFFFF' }], ['dark', 'dark']],
  ['the user is faster than the cache', [undefined, 'edit', dark], []],
  ['the user is faster than the account', [dark, 'edit', light], ['dark']],
])('the start-up preset when %s', (_, arrivals, expected) => {
  let phase: StartupPhase = { name: 'waiting' };
  let isEdited = false;
  const applied = arrivals.flatMap((arrival) => {
    // Stays true after the first edit, as the editor's flag does.
    isEdited ||= arrival === 'edit';
    if (arrival === 'edit') return [];
    const step = advanceStartupPhase(phase, arrival, isEdited);
    phase = step.phase;
    return step.apply?.id ?? [];
  });
  expect(applied).toEqual(expected);
});

test("the account's rows are completed, or left out when they can't frame anything", () => {
  const payloads = [
    null,
    { globalColor: '#000000' },
    { settings: { video: 7 }, globalColor: '#000000' },
    { settings: { video: { padding: 5 } }, globalColor: '#000000' },
  ];
  // The index becomes the id, so the expected '3' proves that only the fourth payload got through.
  const rows = payloads.map((payload, index) => ({ clientId: `${index}`, name: 'Row', payload }));
  expect(CAPTURE_PRESET_STORAGE.fromRemote(rows)).toEqual([
    { ...dark, id: '3', name: 'Row', settings: { background, video: { ...video, padding: 5 } } },
  ]);
});

test('a preset with the wallpaper of the desktop names no file, which would soon be gone', () => {
  const wallpaper = { wallpaperUploadUrl: 'lumarek-file:///old.png', wallpaperUploadSource: 'desktop' as const };
  const preset = { ...dark, settings: { video, background: { ...background, ...wallpaper } } };
  // Sends the preset out and reads it in again: the source 'desktop' must remain, while the file's
  // address must be gone.
  const payload = CAPTURE_PRESET_STORAGE.toRemote(preset).payload;
  const [read] = CAPTURE_PRESET_STORAGE.fromRemote([{ clientId: 'dark', name: 'Dark', payload }]);
  expect(read!.settings.background).toEqual({ ...background, wallpaperUploadSource: 'desktop' });
});
