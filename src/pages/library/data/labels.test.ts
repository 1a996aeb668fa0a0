/*
 * Checks the label functions at rounding limits, with bad input and around midnight.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { formatProjectEditedLabel, formatShareDate, formatShareDurationMs, formatShareSizeBytes } from './labels';

afterEach(() => vi.useRealTimers());

test('lengths, sizes and dates at their edges', () => {
  expect([-5, 59_500, 3_725_000].map(formatShareDurationMs)).toEqual(['0:00', '1:00', '62:05']);
  // 1,048,575 bytes are just under 1024 KB, so the unit stays KB although the number rounds to
  // 1024.0. GB is the last unit.
  expect([1023, 1536, 1_048_575, 2 ** 41].map(formatShareSizeBytes)).toEqual([
    '1023 B',
    '1.5 KB',
    '1024.0 KB',
    '2048.0 GB',
  ]);
  expect(formatShareDate('soon')).toBe('');
});

test('the day of an edit goes by the calendar, not by 24 hours', () => {
  // One minute past midnight, so an edit two minutes ago already counts as yesterday.
  vi.setSystemTime(new Date(2026, 2, 10, 0, 1));
  const labelOf = (day: number) => formatProjectEditedLabel(new Date(2026, 2, day, 23, 59).toISOString());
  expect([11, 9, 4, 3].map(labelOf)).toEqual([
    'Edited today',
    'Edited yesterday',
    'Edited 6 days ago',
    `Edited ${new Date(2026, 2, 3).toLocaleDateString()}`,
  ]);
});
