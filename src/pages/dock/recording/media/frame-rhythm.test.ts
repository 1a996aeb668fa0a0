/*
 * Checks which lists of frame intervals count as steady.
 */
import { expect, test } from 'vitest';
import { isSteady } from './frame-rhythm';

const sevenSteady = [33, 34, 33, 33, 32, 33, 33];

// With a median of 33, the allowed deviation is 9.9, so 42 passes and 44 fails.
test.each([
  ['too few', sevenSteady, false],
  ['steady', [...sevenSteady, 42], true],
  ['one late', [...sevenSteady, 44], false],
  ['steady after a poor start', [200, 15, 90, ...sevenSteady, 33], true],
  ['all at once', [0, 0, 0, 0, 0, 0, 0, 0], false],
])('%s intervals between pictures: %j', (_case, intervals, expected) => {
  expect(isSteady(intervals)).toBe(expected);
});
