/*
 * Checks a camera that moves on a spring towards its target, one call per frame, and keeps its
 * position and velocity in a state object that each call updates. Single steps show when it glides
 * and when it snaps, a long run shows how it comes to rest, and a table fixes the spring's
 * settings.
 */
import { describe, expect, test } from 'vitest';
import {
  type CameraStepOptions,
  createCameraControllerState,
  getCameraSpringConfig,
  stepCameraController,
} from './camera-controller';

const start = { centerX: 100, centerY: 50, zoom: 2, sourceTime: 1 };
const target = { centerX: 500, centerY: 50, zoom: 1 };

/** Makes one step towards the target with a zoomed view that rests at `start`. */
const stepAt = (sourceTime: number, options?: CameraStepOptions) => {
  const state = createCameraControllerState();
  // A fresh state has no position to glide from, so the first step snaps and leaves the view at
  // `start`.
  expect(stepCameraController(state, start)).toEqual({ centerX: 100, centerY: 50, zoom: 2, snapped: true });
  return stepCameraController(state, { ...target, sourceTime }, options);
};

describe('the camera', () => {
  // The view starts at 1 s, so 1.11 is a gap of 110 ms. NaN has its own case because every
  // ordering comparison with it is false.
  test.each([
    ['goes on', 1 + 1 / 30, {}, false],
    ['goes on while the time stands still', 1, {}, false],
    ['snaps when the time goes back', 0.9, {}, true],
    ['snaps over a gap', 1.11, {}, true],
    ['glides over a gap when told so', 9, { maxSourceDeltaSeconds: Number.POSITIVE_INFINITY }, false],
    ['snaps when told so', 1.02, { snap: true }, true],
    ['snaps when the time makes no sense', Number.NaN, {}, true],
  ])('%s', (_, sourceTime, options, snapped) => {
    const { centerX, snapped: hasSnapped } = stepAt(sourceTime, options);
    expect(hasSnapped).toBe(snapped);
    expect(centerX === target.centerX).toBe(snapped);
    expect(centerX).toBeGreaterThan(start.centerX);
  });

  test('counts long frames as 50 ms', () => {
    expect(stepAt(1.08)).toEqual(stepAt(1.05));
  });

  test('comes to rest exactly on its target and never zooms out beyond 1', () => {
    const state = createCameraControllerState();
    stepCameraController(state, start);
    for (let frame = 1; frame <= 90; frame++) {
      const { zoom } = stepCameraController(state, { ...target, sourceTime: 1 + frame / 30 });
      expect(zoom).toBeGreaterThanOrEqual(1);
    }
    // The comparison is exact. A spring by itself only approaches its target, so the state has to
    // land on it with no velocity left within these 3 seconds.
    expect(state).toMatchObject({ ...target, velocityX: 0, velocityZoom: 0 });
  });
});

test.each([
  [0, [1000, 100, 1]],
  [0.5, [340, 58, 1.35]],
  [2, [160, 80, 1.8]],
])('a smoothing factor of %s', (factor, [stiffness, damping, mass]) => {
  const spring = getCameraSpringConfig(factor);
  expect(spring.stiffness).toBeCloseTo(stiffness!, 9);
  expect(spring.damping).toBeCloseTo(damping!, 9);
  expect(spring.mass).toBeCloseTo(mass!, 9);
  // A multiplier of 10 has the effect of 3: a factor of 0.5 gives 1020 rather than 3400.
  expect(getCameraSpringConfig(factor, { stiffnessMultiplier: 10 }).stiffness).toBeCloseTo(3 * stiffness!, 9);
});
