/*
 * Checks which animation duration is stored for the camera bubble after a settings change that
 * starts in canvas mode.
 */
import { expect, test } from 'vitest';
import { resolveCameraAnimationDurationUpdate } from './camera-bubble-transitions';

test.each([
  ['a default moves with the style', 0.4, { positionTransitionStyle: 'slide' }, 1.4],
  ['a default moves with the mode', 0.4, { positionMode: 'screen' }, 0.65],
  ['a duration that the user chose stays', 0.9, { positionTransitionStyle: 'slide' }, undefined],
  ['a given duration wins', 0.9, { positionMode: 'screen', animationDuration: 2 }, 2],
  ['other settings leave it alone', 0.4, { padding: 3 }, undefined],
  ['a damaged one is replaced', Number.NaN, { positionMode: 'video' }, 0.4],
] as const)('%s', (_, animationDuration, updates, expected) => {
  const currentSettings = { positionMode: 'canvas', animationDuration } as const;
  const stored = resolveCameraAnimationDurationUpdate({ currentSettings, updates, previousPositionMode: 'canvas' });
  expect(stored).toBe(expected);
});
