/*
 * Pins down how a typed trim length moves a clip's edge, which characters the length field keeps
 * while typing, and how lengths are displayed.
 */
import { expect, test } from 'vitest';
import { formatTenths, keepLengthCharacters, withTrimmedSeconds } from './trim-length';

/**
 * The footage runs from 2 to 12, so it lasts 10 seconds. The draft from 4 to 9 lasts 5.
 */
const TRIM = { segmentId: 'a', baselineStartTime: 2, baselineEndTime: 12, draftStartTime: 4, draftEndTime: 9 };

test.each([
  { what: 'moves the end', side: 'end', seconds: 3, patch: { draftEndTime: 7 } },
  { what: 'moves the start', side: 'start', seconds: 3, patch: { draftStartTime: 6 } },
  { what: 'stops where the footage ends', side: 'end', seconds: 99, patch: { draftEndTime: 12 } },
  { what: 'stops where the footage begins', side: 'start', seconds: 9, patch: { draftStartTime: 2 } },
  { what: 'leaves a tenth of a second', side: 'end', seconds: -1, patch: { draftEndTime: 4.1 } },
] as const)('a typed length $what', ({ side, seconds, patch }) => {
  expect(withTrimmedSeconds({ ...TRIM, side }, seconds)).toEqual(patch);
});

// Extra decimals are cut off, not rounded, and a trailing point survives so that typing can go on.
test.each([
  ['1.25', '1.2'],
  ['a1b.c.7', '1.7'],
  ['0,5', '0.5'],
  ['１２．５', '12.5'],
  ['.5', '0.5'],
  ['3.', '3.'],
  ['-s', ''],
])('typing "%s" leaves "%s"', (typed, kept) => {
  expect(keepLengthCharacters(typed)).toBe(kept);
});

// 59.96 rounds to 600 tenths before minutes are split off, which prevents '0:60.0'.
test.each([
  [5, '0:05.0'],
  [75.25, '1:15.3'],
  [59.96, '1:00.0'],
])('%d seconds read %s', (seconds, text) => {
  expect(formatTenths(seconds)).toBe(text);
});
