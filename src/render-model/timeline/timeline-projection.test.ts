/*
 * Checks where segments and title cards land in the finished video, and how times convert between
 * it and the recording. Several tests share `entries`, in which a plays at 0–2 s, a 3 s card
 * follows and b plays at 5–11 s. Changing a segment or card here shifts the numbers expected
 * further down.
 */
import { describe, expect, test } from 'vitest';
import {
  buildExportTimelineProjection,
  getCursorEndEffectTiming,
  getExportFrameTiming,
  projectEffectTimeToOutputTimes,
} from './timeline-projection';

const segments = [
  { id: 'b', startTime: 4, endTime: 10, speed: 1 },
  { id: 'a', startTime: 0, endTime: 4, speed: 2 },
];
/**
 * The NaN duration adds nothing to slot 1, and no segment follows slot 2, so its card moves no
 * entry.
 */
const fillers = [
  { id: 'card', sequenceIndex: 1, duration: 3 },
  { id: 'broken', sequenceIndex: 1, duration: Number.NaN },
  { id: 'last', sequenceIndex: 2, duration: 5 },
];
const entries = buildExportTimelineProjection(segments, fillers);

describe('the finished video', () => {
  test('plays segments by their start, at their speed, after the title cards of their slot', () => {
    expect(entries.map(({ segment, outputStartTime, outputEndTime }) => [segment.id, outputStartTime, outputEndTime])) //
      .toEqual([
        ['a', 0, 2],
        ['b', 5, 11],
      ]);
  });

  test.each([
    [0, 1],
    [undefined, 1],
    [Number.NaN, 1],
    [Number.POSITIVE_INFINITY, 1],
    [-2, 0.0001],
  ])('a speed of %s counts as %s', (speed, effective) => {
    const [entry] = buildExportTimelineProjection([
      { id: 'a', startTime: 0, endTime: 4, ...(speed === undefined ? {} : { speed }) },
    ]);
    expect(entry!.speed).toBe(effective);
  });

  test('a segment without times takes none and leaves the others their place', () => {
    const broken = { id: 'broken', startTime: 1, endTime: Number.NaN };
    expect(buildExportTimelineProjection([...segments, broken]).at(-1)!.outputEndTime).toBe(8);
  });
});

test('a frame past the end of its segment repeats the last picture while the video goes on', () => {
  expect(getExportFrameTiming(entries[0]!, 1)).toEqual({
    mediaSourceTime: 2,
    effectSourceTime: 2,
    sequenceTime: 2,
    outputTime: 1,
  });
  // At speed 2, 7 s would reach 14 s of media, so it is held at 4, while the output time isn't
  // limited.
  expect(getExportFrameTiming(entries[0]!, 7)).toMatchObject({ mediaSourceTime: 4, sequenceTime: 4, outputTime: 7 });
});

test('a moment of the recording shows once for each segment that plays it', () => {
  const again = { id: 'again', startTime: 20, endTime: 22, sourceStartTime: 1, sourceEndTime: 3 };
  const cut = buildExportTimelineProjection([segments[1]!, { ...again, sourceTimelineStartTime: 1 }]);
  // Segment a reaches moment 2 after 2 / 2 = 1 s. The other one starts at output 2 s with moment
  // 1.
  expect(projectEffectTimeToOutputTimes(2, cut)).toEqual([1, 3]);
  expect(projectEffectTimeToOutputTimes(7, cut)).toEqual([]);
});

describe('the end effects of the cursor', () => {
  const timing = (loopSeconds: number, freezeSeconds: number) =>
    getCursorEndEffectTiming(entries, 1234, { loopSeconds, freezeSeconds });

  test('count back from the end of the last segment, through speeds and cards', () => {
    // The loop starts at 11 − 3 = 8 s, 3 s into b, which is recording time 4 + 3 = 7.
    expect(timing(3, 10)).toEqual({
      currentTimeMs: 1234,
      endTimeMs: 11000,
      loopStartTimeMs: 8000,
      loopStartCursorTimeMs: 7000,
      freezeStartTimeMs: 1000,
      freezeStartCursorTimeMs: 2000,
    });
  });

  test('hold the end of the segment before a title card, and the start when the video is too short', () => {
    // 11 − 8 = 3 s falls within the card, so the end of a is held. 11 − 60 is raised to 0.
    expect(timing(8, 60)).toMatchObject({ loopStartCursorTimeMs: 4000, freezeStartCursorTimeMs: 0 });
    expect(getCursorEndEffectTiming([], 0, { loopSeconds: 3, freezeSeconds: 3 })).toBeUndefined();
  });
});
