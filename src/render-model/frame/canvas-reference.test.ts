/*
 * Checks which source determines the size of a canvas that fits its video, and how a crop shrinks
 * that size.
 */
import { expect, test } from 'vitest';
import { applyCropToCanvasReferenceDimensions, resolveCanvasReferenceDimensions } from './canvas-reference';

const small = { width: 640, height: 480 };
const large = { width: 1920.4, height: 1080 };
/**
 * Builds one segment of one second for each given source index.
 */
const reads = (...indexes: number[]) =>
  indexes.map((sourceIndex) => ({
    id: `${sourceIndex}`,
    startTime: sourceIndex,
    endTime: sourceIndex + 1,
    sourceIndex,
  }));

// The source of 9000 × 9000 is ignored because no segment reads it. An unknown source in use
// brings back the first size, even though the large one is known.
test.each([
  [
    'the largest source in use',
    [small, large, { width: 9000, height: 9000 }],
    reads(0, 1),
    { width: 1920, height: 1080 },
  ],
  ['the first source without segments', [small, large], [], small],
  ['the first source while a used one is unknown', [small, large, null], reads(1, 2), small],
  ['the first source when none in use exists', [small, large], reads(-1, 5), small],
  ['nothing without a usable size', [{ width: Number.NaN, height: 5 }], reads(0), null],
])('a canvas that fits is measured against %s', (_, sizes, segments, expected) => {
  expect(resolveCanvasReferenceDimensions(sizes, segments)).toEqual(expected);
});

// A crop height of 0 is raised to 0.0001, so 480 becomes 0.048. A width of 0.2 rounds to 0 and
// gives null.
test('a crop never leaves a canvas without area', () => {
  const crop = { x: 0, y: 0, width: 0.25, height: 0 };
  expect(applyCropToCanvasReferenceDimensions(small, crop)).toEqual({ width: 160, height: 0.048 });
  expect(applyCropToCanvasReferenceDimensions({ width: 0.2, height: 9 }, null)).toBeNull();
});
