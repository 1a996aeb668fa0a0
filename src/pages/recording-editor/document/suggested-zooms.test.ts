/*
 * Runs the zoom suggestions on artificial cursor tracks and compares start, end and level of each
 * result. `suggest` builds a track from a motion function, and `clicks` and `between` create such
 * functions, so that a case only states how it differs from a resting cursor. The expected times
 * follow from the lead and tail times in `suggested-zooms.ts`, and from the limits of the footage.
 */
import { expect, test } from 'vitest';
import type { CropRegion } from '#contracts/base/geometry';
import type { CursorPoint } from '#contracts/capture/cursor-data';
import { rangesOf } from '../testing/sample-editor';
import { suggestZoomsFromCursorData } from './suggested-zooms';

type Motion = (ms: number) => Partial<CursorPoint>;

/** Returns the zooms for a cursor track of 30 seconds. The cursor rests in the middle unless `motion` moves it. */
function suggest(
  motion: Motion,
  discontinuityTimestamps: number[] = [],
  spans = [{ startTime: 0, endTime: 30 }],
  crop: CropRegion | null = null,
) {
  // The last sample is at 29.98 s. Zooms can therefore end at 29.48 s at the latest, as in the
  // case with the stop button.
  const positions = Array.from({ length: 1500 }, (_, at) => ({
    x: 0.5,
    y: 0.5,
    timestamp: at * 20,
    ...motion(at * 20),
  }));
  const zooms = suggestZoomsFromCursorData({ positions, discontinuityTimestamps }, spans, crop);
  return rangesOf(zooms).map((range, index) => [...range, zooms[index]!.zoomLevel]);
}

/**
 * A press lasts for one sample and needs an exact match, so the times must be multiples of 20 ms.
 */
const clicks =
  (times: number[], how: Partial<CursorPoint> = {}): Motion =>
  (ms) => ({ pressed: times.includes(ms), ...how });

test.each<[string, Motion, number[][]]>([
  ['two clicks on one spot', clicks([10_000, 11_500]), [[9.6, 13.3, 2]]],
  ['one click, too short', clicks([8000]), []],
  ['two clicks far enough apart to be two zooms, merged', clicks([8000, 13_000]), [[7.6, 14.8, 2]]],
  ['the first click, early on', clicks([4000, 5500]), []],
  ['a double click, which ends with its first press', clicks([10_000, 11_500, 11_700]), [[9.6, 13.3, 2]]],
  ['right clicks', clicks([10_000, 11_500], { button: 'right' }), []],
  ['clicks with Control', clicks([10_000, 11_500], { controlKey: true }), []],
  ['clicks on the way to the stop button', clicks([26_000, 28_400]), [[25.6, 29.48, 2]]],
  ['two long moves', (ms) => ({ x: ms >= 10_000 && ms < 12_000 ? 0.75 : 0.5 }), [[9.7, 13.5, 1.5]]],
])('%s', (_what, motion, expected) => {
  expect(suggest(motion)).toEqual(expected);
});

test('shaking the cursor is no reason to zoom', () => {
  // The first three steps still count as moves, because a wiggle needs two reversals. Their zooms
  // merge to 9.74–11.58 s, which is too short to be kept.
  expect(suggest((ms) => ({ x: ms > 10_000 && ms < 16_000 && ms % 40 === 0 ? 0.62 : 0.5 }))).toEqual([]);
});

test('the jump at a pause is no move, and footage that was cut has no zooms', () => {
  expect(suggest((ms) => ({ x: ms >= 10_000 && ms < 12_000 ? 0.75 : 0.5 }), [10_000, 12_000])).toEqual([]);
  // The second pair of clicks would give 19.6–23.3 s. The span cuts this to 3.6 s, just above the
  // shortest length.
  expect(suggest(clicks([10_000, 11_500, 20_000, 21_500]), [], [{ startTime: 15, endTime: 23.2 }])).toEqual([
    [19.6, 23.2, 2],
  ]);
});

test.each<[string, Partial<CursorPoint>, CropRegion | null]>([
  ['outside the recording', { x: 1, y: 0.4, outsideBounds: true }, null],
  ['in what the crop leaves out', { x: 0.9, y: 0.4 }, { x: 0.25, y: 0.25, width: 0.5, height: 0.5 }],
])('clicks and moves %s are no reason to zoom, and end a zoom', (_where, place, crop) => {
  const between =
    (start: number, end: number, motion: Motion): Motion =>
    (ms) =>
      ms >= start && ms < end ? { ...motion(ms), ...place } : motion(ms);
  const suggestIn = (motion: Motion) => suggest(motion, [], undefined, crop);
  expect(suggestIn(between(9000, 14_000, clicks([10_000, 11_500])))).toEqual([]);
  // The cursor leaves the video at 12.5 s, which ends the zoom.
  expect(suggestIn(between(12_500, 20_000, clicks([8000, 10_000, 11_500])))).toEqual([[7.6, 12.5, 2]]);
  // The zoom continues if the cursor leaves the video only for a short time.
  expect(suggestIn(between(10_500, 11_000, clicks([10_000, 11_500])))).toEqual([[9.6, 13.3, 2]]);
});
