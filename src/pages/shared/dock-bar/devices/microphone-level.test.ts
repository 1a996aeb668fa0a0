/*
 * Checks the scale from decibels to a level, and the smoothing and pacing of published levels,
 * with times passed in by hand.
 */
import { expect, test, vi } from 'vitest';
import { createLevelFollower, levelOfSamples } from './microphone-level';

test.each([
  { decibels: Number.NEGATIVE_INFINITY, level: 0 },
  { decibels: -50, level: 0 },
  { decibels: -32, level: 0.5 },
  { decibels: -14, level: 1 },
  { decibels: 0, level: 1 },
])('$decibels dB is level $level', ({ decibels, level }) => {
  // Samples of equal size and opposite sign have that size as their root mean square. For -32 dB
  // the level is (-32 + 50) / 36 = 0.5.
  const amplitude = 10 ** (decibels / 20);
  expect(levelOfSamples([amplitude, -amplitude])).toBeCloseTo(level, 6);
});

test('a level rises faster than it falls, and is told neither too often nor for nothing', () => {
  const publish = vi.fn<(level: number) => void>();
  const follow = createLevelFollower(publish);
  for (let nowMs = 0; nowMs <= 1000; nowMs += 16) follow(0, nowMs);
  expect(publish).not.toHaveBeenCalled();

  follow(1, 1016);
  // Comes 16 ms after the last publication, so 0.8556 is stored but held back. The next call,
  // after 34 ms, falls from there.
  follow(1, 1032);
  expect(publish.mock.calls).toEqual([[0.62]]);
  follow(0, 1050);
  expect(publish.mock.lastCall![0]).toBeCloseTo(0.8556 * 0.86);
});
