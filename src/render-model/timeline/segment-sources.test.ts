/*
 * Checks that splitting a segment and moving its bounds keep it on the right media, and that a bad
 * source index still gives a usable one.
 */
import { describe, expect, test } from 'vitest';
import {
  applySegmentBoundsPreservingSource,
  getSegmentSourceIndex,
  splitSegmentPreservingSource,
} from './segment-sources';

/**
 * Video time 10 reads source time 2, so a cut at 14 falls at source time 6. Without a
 * sourceTimelineStartTime, the recording time falls back to the start, 10.
 */
const clip = { id: 'clip', startTime: 10, endTime: 16, sourceIndex: 1, sourceStartTime: 2, sourceEndTime: 8 };

test('a damaged source index reads the nearest source there is', () => {
  const indexes = [2.9, -3, Number.NaN, 7].map((sourceIndex) => getSegmentSourceIndex({ ...clip, sourceIndex }, 4));
  expect(indexes).toEqual([2, 0, 0, 3]);
});

describe('a split', () => {
  test('reads on in the source and in the recording where the left half stops', () => {
    // The speed is copied to both halves but doesn't scale the cut: 4 s of video are 4 s of source
    // and of recording, 30 to 34.
    const [left, right] = splitSegmentPreservingSource({ ...clip, sourceTimelineStartTime: 30, speed: 2 }, 14);
    expect(left).toMatchObject({ startTime: 10, endTime: 14, sourceStartTime: 2, sourceEndTime: 6, speed: 2 });
    expect(right).toMatchObject({ startTime: 14, endTime: 16, sourceStartTime: 6, sourceEndTime: 8, speed: 2 });
    expect([left.sourceTimelineStartTime, right.sourceTimelineStartTime]).toEqual([30, 34]);
    expect(new Set([clip.id, left.id, right.id]).size).toBe(3);
  });

  test('of a plain segment stays inside it and makes plain halves', () => {
    // The cut at 9 is clamped to the end, 3, which leaves the right half empty.
    const [left, right] = splitSegmentPreservingSource({ id: 'plain', startTime: 1, endTime: 3 }, 9);
    expect(left).toEqual({ id: left.id, startTime: 1, endTime: 3 });
    expect(right).toEqual({ id: right.id, startTime: 3, endTime: 3 });
  });
});

test('moving the bounds moves the media, and never turns its range around', () => {
  expect(applySegmentBoundsPreservingSource(clip, { startTime: 11, endTime: 15 })).toMatchObject({
    sourceStartTime: 3,
    sourceEndTime: 7,
    sourceTimelineStartTime: 11,
  });
  // The source start moves by 10 to 12 and the source end by -4 to 4, so the two change places.
  const turned = applySegmentBoundsPreservingSource(clip, { startTime: 20, endTime: 12 });
  expect([turned.sourceStartTime, turned.sourceEndTime]).toEqual([4, 12]);
});
