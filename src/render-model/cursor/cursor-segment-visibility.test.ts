/*
 * Checks the fades at the borders of hidden segments, on three segments of one second each.
 */
import { expect, test } from 'vitest';
import {
  applyCursorSegmentVisibilityTransition,
  getCursorSegmentVisibilityTransition,
} from './cursor-segment-visibility';

const segments = ['a', 'b', 'c'].map((id, index) => ({ id, startTime: index, endTime: index + 1 }));
const shown = { x: 0, y: 0, pressed: false, visible: true, cursorType: 'default', opacity: 1, scale: 1 };

const opacityAt = (time: number, ...hidden: string[]) =>
  applyCursorSegmentVisibilityTransition(
    shown,
    time,
    getCursorSegmentVisibilityTransition(segments, new Set(hidden), time),
  ).opacity;

test('the cursor fades out into a hidden segment and back in after it', () => {
  // The fade takes 220 ms and is cubic: at 1110 it is halfway, so 0.5 ** 3 = 0.125 of the opacity
  // is gone. At 1220 it is over.
  expect([999, 1000, 1110, 1220, 1999].map((time) => opacityAt(time, 'b'))).toEqual([1, 1, 0.875, 0, 0]);
  expect([2000, 2110, 2220, 3000].map((time) => opacityAt(time, 'b'))).toEqual([0, 0.125, 1, 1]);
});

test('a video that begins hidden shows no cursor to fade, and two hidden segments are one', () => {
  expect([0, 1000, 1999].map((time) => opacityAt(time, 'a', 'b'))).toEqual([0, 0, 0]);
  // A time after the last segment belongs to none, so nothing hides the cursor.
  expect(opacityAt(5000, 'a')).toBe(1);
});
