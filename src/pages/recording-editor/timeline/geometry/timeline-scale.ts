import type { OutputTime, RecordingTime, VideoTime } from '#contracts/base/time-axes';
import { clamp } from '#render-model/base/numbers';
import type { Span } from '#render-model/timeline/timeline-spans';
import type { TimelineSeekOptions } from '../../actions/transport';
import type { Side } from '../timeline-parts';
import {
  EPSILON,
  type PlacedSegment,
  type Position,
  recordingTimeToTimelineTime,
  type Tie,
  type TimelineLayout,
} from './timeline-layout';
import { getShift, getTrimmedSeconds, shiftTime, type TrimGhostReveal, unshiftTime } from './trim-reveal';

const NEAR_SECONDS = 0.01;

/** Trim of a segment that is being dragged or awaits confirmation in the trim panel. */
export interface ActiveTrim extends Span<VideoTime> {
  id: string;
  side: Side;
}

/** Everything that determines the position of a time on the timeline. */
export interface TimelineScale {
  layout: TimelineLayout;
  /** Width in pixels. 0 until it is measured. */
  contentWidth: number;
  trim: (ActiveTrim & { placed: PlacedSegment }) | null;
  reveal: TrimGhostReveal | null;
}

/** A part of the timeline, in percent of its width. */
export interface Box {
  left: number;
  width: number;
}

export function getTrimGhostReveal(placed: PlacedSegment, side: Side): TrimGhostReveal | null {
  const revealDuration = getTrimmedSeconds(placed.segment, placed.baseline, side) / placed.speed;
  return revealDuration > EPSILON ? { side, insertionTime: placed[side], revealDuration } : null;
}

export function createTimelineScale(
  layout: TimelineLayout,
  contentWidth: number,
  activeTrim: ActiveTrim | null,
): TimelineScale {
  const placed = activeTrim && layout.segmentsById.get(activeTrim.id);
  if (!activeTrim || !placed) return { layout, contentWidth, trim: null, reveal: null };
  return { layout, contentWidth, trim: { ...activeTrim, placed }, reveal: getTrimGhostReveal(placed, activeTrim.side) };
}

const getVisualDuration = ({ layout, reveal }: TimelineScale) =>
  layout.effectiveDuration + (reveal?.revealDuration ?? 0);

/**
 * Converts seconds to percent of the timeline's width. While trimmed footage is revealed, the time must include its
 * length.
 */
export function toPercent(scale: TimelineScale, seconds: number): number {
  const visualDuration = getVisualDuration(scale);
  return visualDuration > 0 ? (seconds / visualDuration) * 100 : 0;
}

export const timeToPercent = (scale: TimelineScale, time: number): number =>
  toPercent(scale, shiftTime(scale.reveal, time));

export function positionToBox(scale: TimelineScale, { start, end }: Position, isTrimmed = false): Box {
  const left = toPercent(scale, start + getShift(scale.reveal, start, isTrimmed));
  return { left, width: toPercent(scale, end - start) };
}

export const pixelsToSeconds = ({ layout, contentWidth }: TimelineScale, pixels: number): number =>
  contentWidth > 0 ? (pixels / contentWidth) * layout.effectiveDuration : 0;

/** Converts a distance on the timeline to seconds. While trimmed footage is revealed, its length counts, too. */
export const pixelsToShownSeconds = (scale: TimelineScale, pixels: number): number =>
  scale.contentWidth > 0 ? (pixels / scale.contentWidth) * getVisualDuration(scale) : 0;

/** Returns the present position of a segment. Only a trimmed edge moves until the trim is committed. */
export function getLiveSegmentPosition({ trim }: TimelineScale, placed: PlacedSegment): Position {
  if (trim?.placed !== placed) return placed;
  const length = Math.max(0, (trim.endTime - trim.startTime) / placed.speed);
  return trim.side === 'start'
    ? { start: placed.end - length, end: placed.end }
    : { start: placed.start, end: placed.start + length };
}

export const getSegmentBox = (scale: TimelineScale, placed: PlacedSegment): Box =>
  positionToBox(scale, getLiveSegmentPosition(scale, placed), scale.trim?.placed === placed);

/**
 * Returns functions that convert between video times and positions in a trimmed segment and its revealed part. Null if
 * no trimmed footage is revealed.
 */
function getTrimGhostGeometry(scale: TimelineScale) {
  const { trim, reveal } = scale;
  if (!trim || !reveal) return null;
  const { placed, side, startTime, endTime } = trim;
  const visible = getSegmentBox(scale, placed);
  const percentPerSecond = toPercent(scale, 1 / placed.speed);
  const first = side === 'start' ? Math.min(placed.baseline.startTime, startTime) : startTime;
  const last = side === 'end' ? Math.max(placed.baseline.endTime, endTime) : endTime;
  return {
    covers: (time: number, slack: number) => time >= first - slack && time <= last + slack,
    percentAt: (time: number) => visible.left + (clamp(time, first, last) - startTime) * percentPerSecond,
    timeAt: (percent: number): VideoTime => startTime + (percent - visible.left) / percentPerSecond,
  };
}

type TimeTest = (placed: PlacedSegment, time: VideoTime) => boolean;

/** Defined once and not for each call, because hundreds of captions are placed after each edit. */
const endsAfter: TimeTest = ({ segment }, time) => segment.endTime - NEAR_SECONDS > time;
const beginsAtOrAfter: TimeTest = ({ segment }, time) => segment.startTime + NEAR_SECONDS >= time;

/** Returns the index of the first segment that passes a test. All later segments must pass, too. */
function bisect(segments: readonly PlacedSegment[], test: TimeTest, time: VideoTime): number {
  let [low, high] = [0, segments.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if (test(segments[middle]!, time)) high = middle;
    else low = middle + 1;
  }
  return low;
}

export function videoTimeToTimelinePercent(scale: TimelineScale, time: VideoTime, tie: Tie = 'later'): number {
  const { segments } = scale.layout;
  // Chooses the segment behind or before a cut, according to `tie`. This also applies to a time that was cut away,
  // because a title card may lie between the two segments.
  const index = tie === 'later' ? bisect(segments, endsAfter, time) : bisect(segments, beginsAtOrAfter, time) - 1;
  const placed = segments[clamp(index, 0, segments.length - 1)];
  if (!placed) return timeToPercent(scale, time);
  // Whether the time belongs to a neighbour of the trimmed segment. At the border, the neighbour counts, because a
  // title card may lie between the two.
  const isInNeighbour =
    placed !== scale.trim?.placed && time >= placed.segment.startTime && time <= placed.segment.endTime;
  const ghost = isInNeighbour ? null : getTrimGhostGeometry(scale);
  if (ghost?.covers(time, NEAR_SECONDS)) return ghost.percentAt(time);
  // Places a time that was cut away on the cut.
  const offset = clamp((time - placed.segment.startTime) / placed.speed, 0, placed.end - placed.start);
  return toPercent(scale, placed.start + getShift(scale.reveal, placed.start) + offset);
}

export function videoRangeToBox(scale: TimelineScale, { startTime, endTime }: Span<VideoTime>): Box {
  const left = videoTimeToTimelinePercent(scale, startTime, 'later');
  return { left, width: Math.max(0, videoTimeToTimelinePercent(scale, endTime, 'earlier') - left) };
}

function recordingTimeToPercent(scale: TimelineScale, time: RecordingTime, tie: Tie): number {
  const outputTime = recordingTimeToTimelineTime(scale.layout, time, tie);
  const { reveal } = scale;
  const isBehind = reveal && outputTime + (tie === 'later' ? EPSILON : -EPSILON) > reveal.insertionTime;
  return toPercent(scale, outputTime + (isBehind ? reveal.revealDuration : 0));
}

export function recordingRangeToBox(scale: TimelineScale, { startTime, endTime }: Span<RecordingTime>): Box {
  const left = recordingTimeToPercent(scale, startTime, 'later');
  return { left, width: Math.max(0, recordingTimeToPercent(scale, endTime, 'earlier') - left) };
}

interface VideoAxis {
  duration: number;
  timelineToSourceTime: (time: OutputTime) => VideoTime;
}

/**
 * Returns the output time at a fraction of the timeline's width. The revealed part of a trim has the time of its edge.
 */
export const fractionToTimelineTime = (scale: TimelineScale, fraction: number): OutputTime =>
  unshiftTime(scale.reveal, fraction * getVisualDuration(scale));

/**
 * Returns the video time at a fraction of the timeline's width. Over the revealed part of a trim, this is the hidden
 * video.
 */
export function fractionToSeekTime(scale: TimelineScale, axis: VideoAxis, fraction: number): VideoTime {
  const ghost = getTrimGhostGeometry(scale);
  const ghostTime = ghost?.timeAt(fraction * 100);
  const time =
    ghostTime !== undefined && ghost?.covers(ghostTime, EPSILON)
      ? ghostTime
      : axis.timelineToSourceTime(fractionToTimelineTime(scale, fraction));
  return clamp(time, 0, axis.duration);
}

/** Returns the options for seeking. Leaves out the output time over trimmed-away video, which has none. */
export function buildSeekOptions(
  { trim }: TimelineScale,
  time: VideoTime,
  timelineTime: OutputTime,
): TimelineSeekOptions {
  if (!trim) return { timelineTime };
  const { segment, baseline } = trim.placed;
  const holds = ({ startTime, endTime }: Span<VideoTime>) => time >= startTime && time <= endTime;
  return { allowSegmentTrimRange: baseline, ...((holds(segment) || !holds(baseline)) && { timelineTime }) };
}
