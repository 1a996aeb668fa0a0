import { isOnCard } from '../geometry/timeline-layout';
import {
  getSegmentBox,
  type TimelineScale,
  timeToPercent,
  toPercent,
  videoTimeToTimelinePercent,
} from '../geometry/timeline-scale';
import type { GestureState } from '../gestures/gesture-controller';
import type { PlayheadTimes } from './use-playhead-times';

const HELD_SLACK_SECONDS = 0.01;

/** Returns the place of the playhead while it isn't running, and where it was before a trim moved it to the edge. */
export function getPlayheadPosition(
  scale: TimelineScale,
  { gesture, heldTrim }: GestureState,
  { timelineTime, sourceCurrentTime }: PlayheadTimes,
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
  // Whether the playhead is on the video, and not on a title card. Footage that was trimmed from the very end also maps
  // to a closing title card, but has a later video time.
  const isVideo =
    !isOnCard(scale.layout, timelineTime) || sourceCurrentTime > scale.layout.segments.at(-1)!.segment.endTime;
  const percent =
    reveal && isVideo ? videoTimeToTimelinePercent(scale, sourceCurrentTime) : timeToPercent(scale, timelineTime);
  return { percent, ghostPercent: null };
}
