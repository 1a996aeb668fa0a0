/*
 * Converts ranges of video and recording to boxes in percent, and points of the timeline back to
 * times. The layouts combine speed, title cards, cuts, reordered segments and a trim in progress.
 * Many cases sit exactly on a border, where a range's start must go to the later segment and its
 * end to the earlier one.
 */
import { describe, expect, test } from 'vitest';
import { card, item, SWAPPED, scaleOf, span } from '../testing/sample-scale';
import { playheadRecordingTime, timelineTimeToRecordingTime } from './timeline-layout';
import { fractionToSeekTime, getSegmentBox, recordingRangeToBox, videoRangeToBox } from './timeline-scale';

/**
 * The percentages come from floating-point arithmetic, so they are compared approximately.
 */
const box = (left: number, width: number) => ({ left: expect.closeTo(left), width: expect.closeTo(width) });

describe('with a fast segment, a title card and a cut', () => {
  // On the timeline: the fast segment at 0 to 5 s, the title card at 5 to 10 s, and the others at 10 to 20 s.
  const scale = scaleOf([{ ...item('a', 0, 10), speed: 2 }, item('b', 10, 15), item('c', 25, 30)], {
    cards: [card(1, 5)],
  });

  // A second is 5 percent. Video 4 to 10 plays at double speed from 2 to 5 s, which gives 10 to 25
  // percent.
  test.each([
    ['that ends at the card stops before it', span(4, 10), box(10, 15)],
    ['that starts at the card starts after it', span(10, 12), box(50, 10)],
    ['across the cut covers only what remains', span(14, 26), box(70, 10)],
    ['that was cut away has no width', span(17, 22), box(75, 0)],
  ])('a range of video %s', (_name, range, expected) => {
    expect(videoRangeToBox(scale, range)).toEqual(expected);
  });

  // The card takes 10 to 15 s of 20. Video time 20 is the start of b, but as the end of a range it
  // stays at the end of a, at 50 percent. The start at 15 was cut away and moves to b, at 75
  // percent.
  test('a range stays on its side of a card that stands on a cut, also where it covers what was cut away', () => {
    const withCard = scaleOf([item('a', 0, 10), item('b', 20, 25)], { cards: [card(1, 5)] });
    expect([videoRangeToBox(withCard, span(5, 20)), videoRangeToBox(withCard, span(15, 25))]).toEqual([
      box(25, 25),
      box(75, 25),
    ]);
  });

  test('a time on the card belongs to the boundary before it', () => {
    // At 7 s the card is showing, so the result is held at 10, the end of the segment before it.
    const times = [2, 7, 12, 16].map((time) => timelineTimeToRecordingTime(scale.layout, time, 'later'));
    expect(times).toEqual([4, 10, 12, 26]);
  });
});

// Recording time 10 is the end of the segment now shown last and the start of the one shown first.
// The first range ends there and the second starts there, so they land at opposite ends of the
// timeline.
test('zooms that meet in the recording follow their segments when those are swapped', () => {
  const scale = scaleOf(SWAPPED);
  expect(recordingRangeToBox(scale, span(6, 10))).toEqual(box(80, 20));
  expect(recordingRangeToBox(scale, span(10, 14))).toEqual(box(0, 20));
  expect([0, 10, 20].map((time) => playheadRecordingTime(scale.layout, time))).toEqual([10, 0, 10]);
});

describe('while an edge that was trimmed before is dragged', () => {
  // The 5 trimmed seconds, which are revealed during the drag, extend the timeline from 15 to 20 s.
  const segments = [item('a', 0, 5), item('b', 10, 15), item('c', 20, 25)];
  // Maps the three 5-second segments to their starts at 0, 10 and 20. It skips what was cut away,
  // so it can't give the times inside the revealed part.
  const axis = { duration: 25, timelineToSourceTime: (time: number) => time + 5 * Math.floor(time / 5) };

  // With the start dragged, b is laid out from video time 5, at 25 percent, and its draft start at
  // 8 lies 3 s further, at 40 percent. The fraction 0.35 is 7 s, which is video time 7 there, but
  // 12 when the end is dragged, because b then begins at 10.
  test.each([
    ['start', span(8, 15), [box(0, 25), box(40, 35), box(75, 25)], [2, 7, 12, 22]],
    ['end', span(10, 17), [box(0, 25), box(25, 35), box(75, 25)], [2, 12, 17, 22]],
  ] as const)('the hidden %s is laid open, and the pointer reaches into it', (side, draft, boxes, times) => {
    const scale = scaleOf(segments, { baselines: { b: span(5, 20) }, trim: { id: 'b', side, ...draft } });
    expect(scale.layout.segments.map((placed) => getSegmentBox(scale, placed))).toEqual(boxes);
    expect([0.1, 0.35, 0.6, 0.85].map((fraction) => fractionToSeekTime(scale, axis, fraction))).toEqual(
      times.map((time) => expect.closeTo(time)),
    );
  });
});

// The 5 revealed seconds come first, so a keeps 25 to 50 percent and the card 50 to 75. Video time
// 10 ends one range at 50 percent and starts the other at 75.
test('during such a drag, what begins where the trimmed segment ends stays behind the title card between them', () => {
  const scale = scaleOf([item('a', 5, 10), item('b', 10, 15)], {
    cards: [card(1, 5)],
    baselines: { a: span(0, 10) },
    trim: { id: 'a', side: 'start', ...span(3, 10) },
  });
  expect([videoRangeToBox(scale, span(5, 10)), videoRangeToBox(scale, span(10, 15))]).toEqual([
    box(25, 25),
    box(75, 25),
  ]);
});
