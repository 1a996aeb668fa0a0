import type { FillerBlock } from '#contracts/project/filler-block';
import type { VideoSegment } from '#contracts/project/video-segment';
import { getSegmentSourceEndTime, getSegmentSourceIndex, getSegmentSourceStartTime } from './segment-sources';
import { getSegmentSourceTimelineRange } from './timeline-time';

const CUT_TOLERANCE_SECONDS = 0.0005;
const touch = (end: number, start: number): boolean => Math.abs(start - end) <= CUT_TOLERANCE_SECONDS;

/** Gap between two parts of a file up to which playback continues without a seek. */
const SHORTEST_JUMP_SECONDS = 0.002;

/** Whether one segment plays on in the same file where the other one ends. Title cards between them don't count. */
export const continuesSource = (before: VideoSegment, after: VideoSegment): boolean =>
  getSegmentSourceIndex(before) === getSegmentSourceIndex(after) &&
  Math.abs(getSegmentSourceEndTime(before) - getSegmentSourceStartTime(after)) <= SHORTEST_JUMP_SECONDS;

/**
 * Whether a segment continues the recording where the previous one ended, so that the split must be invisible. The
 * segments must be in playing order. Their own times aren't compared, because segments touch after every cut.
 */
export function continuesFootage(
  segments: readonly VideoSegment[],
  cards: readonly FillerBlock[],
  index: number,
): boolean {
  const [before, segment] = [segments[index - 1], segments[index]];
  return (
    before !== undefined &&
    segment !== undefined &&
    getSegmentSourceIndex(before) === getSegmentSourceIndex(segment) &&
    touch(getSegmentSourceEndTime(before), getSegmentSourceStartTime(segment)) &&
    touch(getSegmentSourceTimelineRange(before).endTime, getSegmentSourceTimelineRange(segment).startTime) &&
    !cards.some(({ sequenceIndex }) => sequenceIndex === index)
  );
}
