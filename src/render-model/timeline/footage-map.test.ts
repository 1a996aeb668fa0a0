/*
 * Checks the conversion between video time and footage time in both directions, and how segments
 * are grouped into stretches. Spans are written as short strings, with a bar between stretches, so
 * that each case fits in one row: the stretches, a range of video, the footage expected in it, and
 * the video that this footage gives back.
 */
import { expect, test } from 'vitest';
import type { VideoSegment } from '#contracts/project/video-segment';
import { createFootageMap, divideIntoStretches } from './footage-map';
import type { Span } from './timeline-spans';

/** Parses spans such as "0-5 8-12". */
const parse = (text: string): Span[] =>
  text.split(' ').map((span) => {
    const [startTime, endTime] = span.split('-').map(Number) as [number, number];
    return { startTime, endTime };
  });
const parseStretches = (text: string) => text.split(' | ').map(parse);
/**
 * An empty list prints as an empty string, which is what a range in a gap expects.
 */
const print = (spans: readonly Span[]) => spans.map(({ startTime, endTime }) => `${startTime}-${endTime}`).join(' ');

/**
 * In footage, these pieces are 0-5, 5-9 and 9-19.
 */
const CUT_AND_CARD = '0-5 8-12 | 20-30';
/**
 * Playing order differs from time order here: the pieces are 0-10, 10-15 and 15-19 in footage.
 */
const MOVED = '20-30 | 0-5 8-12';

test.each([
  ['goes on over a cut', CUT_AND_CARD, '3-9', '3-6', '3-9'],
  ['begins with the later clip', CUT_AND_CARD, '5-12', '5-9', '8-12'],
  ['ends with the earlier clip', CUT_AND_CARD, '3-8', '3-5', '3-5'],
  ['leaves out gaps at its ends', CUT_AND_CARD, '6-15', '5-9', '8-12'],
  ['has nothing in a gap', CUT_AND_CARD, '5-8', '', ''],
  ['is divided at a title card', CUT_AND_CARD, '9-25', '6-9 9-14', '9-12 20-25'],
  ['is divided where footage was moved', MOVED, '3-22', '0-2 13-19', '20-22 3-12'],
])('a range %s', (_what, stretches, range, inFootage, inTime) => {
  const map = createFootageMap(parseStretches(stretches));
  const parts = map.findParts(parse(range)[0]!);
  // For 9-25, the first stretch gives 5 + (9 - 8) = 6 up to its end at 9, and the second gives 9
  // up to 14.
  expect(print(parts)).toBe(inFootage);
  // The way back loses ends that lay in a gap, so 6-15 returns as 8-12.
  expect(print(parts.map(map.toTime))).toBe(inTime);
  // `includes` compares by reference, so each part must hold the map's own stretch object and not
  // a copy.
  expect(parts.every(({ stretch }) => map.stretches.includes(stretch))).toBe(true);
});

test.each([
  [CUT_AND_CARD, [0, 5, 6, 9, 15, 99], [0, 5, 5, 6, 9, 19]],
  [MOVED, [0, 6, 12, 25, 99], [10, 15, 0, 5, 10]],
])('moments of %s are counted in playing order', (stretches, times, footage) => {
  // The end of a clip already counts as the next one in time. That is why 12 gives 0 in the moved
  // case: the clip at 20 plays first. Times after the last clip give its end.
  expect(times.map(createFootageMap(parseStretches(stretches)).toFootage)).toEqual(footage);
});

test('title cards and other borders divide segments into stretches', () => {
  const segments = parse('0-5 8-12 20-30 30-31').map((span, index): VideoSegment => ({ id: `${index}`, ...span }));
  // Only the card in slot 2 divides anything. Slot 0 begins a stretch anyway, and slot 4 lies
  // after the last segment. The last division comes from the border at 30.
  const stretches = divideIntoStretches(
    segments,
    [{ sequenceIndex: 0 }, { sequenceIndex: 2 }, { sequenceIndex: 4 }],
    ({ startTime, endTime }) => ({ startTime, endTime }),
    (before) => before.endTime === 30,
  );
  expect(stretches.map(print)).toEqual(['0-5 8-12', '20-30', '30-31']);
});
