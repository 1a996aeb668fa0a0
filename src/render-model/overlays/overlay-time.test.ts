/*
 * Checks the opacity of fading overlays at, between and near their ends.
 */
import { expect, test } from 'vitest';
import { getOverlayFadeOpacity } from './overlay-time';

// In the third row, half of 0.2 s leaves a ramp of 0.1 s, so 0.05 s after the start gives 0.5.
test.each([
  [2, 5, [2, 2.1, 2.2, 4.8, 5], [0, 0.5, 1, 1, 0]],
  [0, 5, [0, 0.1, 5], [1, 1, 0]],
  [1, 1.2, [1.05, 1.1, 1.15], [0.5, 1, 0.5]],
  [3, 3, [3], [1]],
  [0.5, Number.POSITIVE_INFINITY, [0.6, 1e9], [0.5, 1]],
])('an overlay from %d s to %d s fades at %o', (startTime, endTime, times, expected) => {
  const opacities = times.map((time) => getOverlayFadeOpacity({ startTime, endTime }, time, 'fade'));
  expect(opacities).toEqual(expected.map((opacity) => expect.closeTo(opacity, 9)));
  expect(getOverlayFadeOpacity({ startTime, endTime }, startTime, 'none')).toBe(1);
});
