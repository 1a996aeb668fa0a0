/*
 * Checks how spans are joined, split and compared, with spans written as short text that `parse`
 * and `print` convert in both directions.
 */
import { expect, test } from 'vitest';
import {
  findOverlayOverlapRanges,
  getSourceSpansBetweenFillers,
  mergeTimelineRanges,
  type Span,
} from './timeline-spans';

/** Parses spans such as "0-5 5-9". */
const parse = (text: string) =>
  text.split(' ').map((id) => {
    const [startTime, endTime] = id.split('-').map(Number) as [number, number];
    return { id, startTime, endTime };
  });
const print = (spans: Span[]) => spans.map(({ startTime, endTime }) => `${startTime}-${endTime}`).join(' ');

// A card in slot 1 splits the first two segments even though they touch, unless its duration is 0.
// In the last row, 0.00005 s is below the tolerance and is dropped.
test.each([
  ['5-9 0-5 9-12', null, '0-12'],
  ['0-5 5-9 9-12', 2, '0-5 5-12'],
  ['0-5 5-9 9-12', 0, '0-12'],
  ['0-5 4-8', null, '0-5 4-8'],
  ['0-5 6-6.00005', null, '0-5'],
])('segments %s with a card of %s s after the first', (segments, duration, spans) => {
  const cards = duration === null ? [] : [{ sequenceIndex: 1, duration }];
  expect(print(getSourceSpansBetweenFillers(parse(segments), cards))).toBe(spans);
});

// In the last row, the end at 4 is counted before the start at 4, and the two touching ranges then
// become one.
test.each([
  ['0-4 4-8', ''],
  ['0-4 2-6 5-8', '2-4 5-6'],
  ['0-4 2-6 3-5', '2-5'],
  ['0-8 2-4 4-6', '2-6'],
])('overlays %s stack at "%s"', (overlays, stacked) => {
  const [first, ...others] = parse(overlays);
  expect(print(findOverlayOverlapRanges({ blur: [first!], image: [], text: others }))).toBe(stacked);
});

test('touching ranges merge into a copy of the first, and empty ones are dropped', () => {
  // Freezing makes the test fail if merging writes to its input.
  const ranges = parse('5-6 1-2 2-3 4-4').map(({ id, startTime, endTime }) =>
    Object.freeze({ id, timelineStart: startTime, timelineEnd: endTime }),
  );
  expect(mergeTimelineRanges(ranges)).toEqual([{ id: '1-2', timelineStart: 1, timelineEnd: 3 }, ranges[0]]);
});
