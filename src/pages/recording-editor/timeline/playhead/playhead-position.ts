import { getSegmentBox, type TimelineScale, toPercent, videoTimeToTimelinePercent } from '../geometry/timeline-scale';
import type { GestureState } from '../gestures/gesture-controller';
import type { TimelineTimes } from '../timeline-props';

const HELD_SLACK_SECONDS = 0.01;

/** Where the playhead stands while it isn't running, and where it stood before a trim took it to the edge. */
export function getPlayheadPosition(
  scale: TimelineScale,
  { gesture, heldTrim }: GestureState,
  { timelineTime, sourceCurrentTime }: Pick<TimelineTimes, 'timelineTime' | 'sourceCurrentTime'>,
): { percent: number; ghostPercent: number | null } {
  const { trim, reveal } = scale;
  if (!trim) return { percent: toPercent(scale, timelineTime), ghostPercent: null };

  const { left, width } = getSegmentBox(scale, trim.placed);
  const edgePercent = trim.side === 'start' ? left : left + width;
  if (gesture?.kind === 'segment-trim' && reveal) {
    return { percent: edgePercent, ghostPercent: videoTimeToTimelinePercent(scale, gesture.ghostTime) };
  }
  const isHeld =
    heldTrim?.segmentId === trim.id &&
    heldTrim.side === trim.side &&
    Math.abs(sourceCurrentTime - heldTrim.sourceTime) <= HELD_SLACK_SECONDS;
  if (isHeld) return { percent: edgePercent, ghostPercent: null };
  const percent = reveal ? videoTimeToTimelinePercent(scale, sourceCurrentTime) : toPercent(scale, timelineTime);
  return { percent, ghostPercent: null };
}
