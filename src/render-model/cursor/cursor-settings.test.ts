/*
 * Checks that incomplete or invalid stored settings become usable ones, and that mode and enabled
 * end up in agreement.
 */
import { expect, test } from 'vitest';
import { DEFAULT_CURSOR_SETTINGS, normalizeCursorSettings } from './cursor-settings';

test.each([
  [undefined, 'smooth'],
  [{ enabled: false }, 'disable'],
  [{ enabled: false, mode: 'smooth' }, 'smooth'],
  [{ mode: 'disable' }, 'disable'],
  [{ mode: 'sparkle' }, 'smooth'],
])('%j shows the cursor as %s', (input, mode) => {
  expect(normalizeCursorSettings(input)).toEqual({ ...DEFAULT_CURSOR_SETTINGS, mode, enabled: mode === 'smooth' });
});

test.each([
  ['size', 10, 4],
  ['size', null, 2],
  ['size', 'big', 1],
  ['swayStrength', 0, 0.2],
  ['hideWhenIdleSeconds', 12, 8],
  ['loopSeconds', 3.333, 3.33],
  ['freezeSeconds', 7.999, 8],
  ['smoothing', Number.NaN, 0],
])('%s %s becomes %s', (key, value, expected) => {
  // Null counts as missing and gives the default, whereas text and NaN give the lowest allowed
  // value.
  const settings = normalizeCursorSettings({ [key]: value });
  expect(settings).toMatchObject({ [key]: expected });
  // Normalizing twice must change nothing, or settings would drift with each pass.
  expect(normalizeCursorSettings(settings)).toEqual(settings);
});
