/*
 * Checks image animations by numbers alone, without a canvas: the state at a moment, given the
 * seconds since the start and until the end, and the choice of the duration among its possible
 * sources.
 */
import { expect, test } from 'vitest';
import { getBidirectionalImageAnimationRenderState, resolveImageAnimationSettings } from './image-animation';

const endless = Number.POSITIVE_INFINITY;

test.each([
  ['a fade under way', 'fade', 0.1, endless, false, { opacity: 0.578, translateY: 5.06 }],
  ['a shake under way', 'shake', 0.03125, endless, false, { opacity: 0.176, translateX: 8.24, translateY: 1.65 }],
  ['a growing picture', 'scale', 0, endless, false, { opacity: 0, scale: 0.92 }],
  ['the exit, which mirrors the entrance', 'blur', 9, 0.225, false, { opacity: 0.875, blur: 1.5, translateY: 3 }],
  ['the first frame of a short one that starts the video', 'fade', 0, 0.2, true, { opacity: 1 }],
  ['the middle of it', 'fade', 0.1, 0.1, true, { opacity: 0.875 }],
  ['an unknown animation', 'wobble', 0, 0, false, { opacity: 1, scale: 1 }],
])('%s', (_, type, elapsed, remaining, skipEntrance, expected) => {
  const state = getBidirectionalImageAnimationRenderState({ animation: type }, elapsed, remaining, skipEntrance);
  // Compares only the listed fields, each to within 0.005.
  expect(state).toMatchObject(
    Object.fromEntries(Object.entries(expected).map(([field, value]) => [field, expect.closeTo(value, 2)])),
  );
});

test('a delay holds back the entrance but not the exit', () => {
  const opacityAt = (elapsed: number, remaining: number) =>
    getBidirectionalImageAnimationRenderState(
      { animation: 'fade', animationSettings: { delay: 1 } },
      elapsed,
      remaining,
    ).opacity;
  // With a duration of 0.4, the entrance runs from 1 to 1.4. The exit fills the last 0.4 seconds,
  // so 0.2 before the end it is halfway.
  expect([opacityAt(0.9, 4.1), opacityAt(1.4, 3.6), opacityAt(4.6, 0.4), opacityAt(4.8, 0.2)]).toEqual([
    0, 1, 1, 0.875,
  ]);
});

// 20 is limited to 5, and NaN counts as not set, so the older record's value applies.
test.each([
  [{ duration: 20 }, 1, 5],
  [{ duration: Number.NaN }, 1, 1],
  [null, null, 0.4],
])('the duration comes from %o, an older record with %s, or the preset', (settings, legacyDuration, duration) => {
  expect(resolveImageAnimationSettings('fade', settings, legacyDuration).duration).toBe(duration);
});
