/*
 * Works out a segment's padding and corner radius at a video time, easing over a cut. Both exports
 * hand getSegmentValueAtTime a function that reads one segment's value, and it does the rest: it
 * finds the segment, checks whether it joins the one before, and blends the two values. Where no
 * segment is shown, the default applies.
 */
import { getOwn } from '#contracts/base/get-own';
import type { VideoTime } from '#contracts/base/time-axes';
import type { VideoSegment } from '#contracts/project/video-segment';
import { easeSplitPaddingMotion } from '../base/easing';
import { isFiniteNumber, lerp } from '../base/numbers';
import { rememberRecent } from '../base/remember';
import { firstIndexWhere } from '../base/search';
import { sortByStartTime } from './segment-sources';

const TOUCH_TOLERANCE_SECONDS = 0.02;
const LONGEST_RAMP_SECONDS = 0.75;
const SAME_VALUE = 0.0001;

type PaddingById = Readonly<Record<string, number | null | undefined>>;

/** Sorts the segments by time. Cached, because each frame needs them, and a long recording can have thousands. */
const getOrdered = rememberRecent((segments: readonly VideoSegment[]) => sortByStartTime(segments));

/**
 * Segments join if they touch, or if both sides carry the same split mark, which still holds when
 * a gap has opened between them.
 */
const isJoined = (before: VideoSegment, segment: VideoSegment): boolean =>
  Math.abs(before.endTime - segment.startTime) <= TOUCH_TOLERANCE_SECONDS ||
  (Boolean(before.splitBoundaryRight) && before.splitBoundaryRight === segment.splitBoundaryLeft);

/**
 * Returns the segment's value at a time, with a transition from the previous segment's value. Never negative, although
 * the easing curve is.
 */
const getSegmentValueAtTime = (
  segments: readonly VideoSegment[],
  time: VideoTime,
  fallback: number,
  getValue: (segment: VideoSegment) => number,
): number => {
  const ordered = getOrdered(segments);
  // The first match wins, so for 0.02 s after a cut the segment before still answers.
  const index = firstIndexWhere(ordered, ({ endTime }) => time <= endTime + TOUCH_TOLERANCE_SECONDS);
  const segment = ordered[index];
  if (!segment || time < segment.startTime - TOUCH_TOLERANCE_SECONDS) return fallback;
  const value = getValue(segment);
  const before = ordered[index - 1];
  if (!before || !isJoined(before, segment)) return value;
  const from = getValue(before);
  // A segment from 4 to 4.5 has a transition of 0.5 s, so the full value is reached by its end.
  const ramp = Math.min(LONGEST_RAMP_SECONDS, segment.endTime - segment.startTime);
  // A length of 0 would divide by zero below, and the negated test catches NaN as well.
  if (Math.abs(from - value) < SAME_VALUE || !(ramp > 0)) return value;
  return Math.max(0, lerp(from, value, easeSplitPaddingMotion((time - segment.startTime) / ramp)));
};

/**
 * An id without a value of its own, or with null, gets the default; 0 is a value and stays.
 */
export const getSegmentPaddingAtTime = ({
  segments,
  segmentPaddingById,
  defaultPadding,
  time,
}: {
  segments: readonly VideoSegment[];
  segmentPaddingById: PaddingById;
  defaultPadding: number;
  time: VideoTime;
}): number =>
  getSegmentValueAtTime(segments, time, defaultPadding, ({ id }) => getOwn(segmentPaddingById, id) ?? defaultPadding);

/** Returns the corner radius, which is 0 for a segment without padding. */
export const getSegmentBorderRadiusAtTime = ({
  segments,
  segmentPaddingById,
  defaultBorderRadius,
  time,
}: {
  segments: readonly VideoSegment[];
  segmentPaddingById: PaddingById;
  defaultBorderRadius: number;
  time: VideoTime;
}): number =>
  getSegmentValueAtTime(segments, time, defaultBorderRadius, ({ id }) => {
    // Null isn't 0: such a segment has the default padding and so keeps its round corners.
    const padding = getOwn(segmentPaddingById, id);
    return isFiniteNumber(padding) && Math.abs(padding) <= SAME_VALUE ? 0 : defaultBorderRadius;
  });
