/*
 * Checks the ruler labels at zoom 1 and the rounding of block lengths.
 */
import { expect, test } from 'vitest';
import { formatBlockDurationLabel, getRulerLabels } from './time-labels';

// For 45 seconds, seven labels lie 7.5 apart and round to distinct texts. For 0.2, seven would
// repeat "0s", so the count falls to three.
test.each([
  [45, '0s 8s 15s 23s 30s 38s 45s'],
  [0.5, '0s 0.1s 0.2s 0.3s 0.4s 0.5s'],
  [0.2, '0s 0.1s 0.2s'],
  [90, '0:00 0:15 0:30 0:45 1:00 1:15 1:30'],
  [0, ''],
])('the ruler of %d seconds repeats no label', (duration, labels) => {
  expect(getRulerLabels(duration, 1).join(' ')).toBe(labels);
});

test('a length is rounded before it is told in minutes', () => {
  expect([7.4, 59.6, 75].map(formatBlockDurationLabel)).toEqual(['7s.', '1:00m.', '1:15m.']);
});
