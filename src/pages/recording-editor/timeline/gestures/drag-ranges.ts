/** Limits of dragged blocks. Each function returns the current range after the pointer has moved by `delta` seconds. */
import type { VideoTime } from '#contracts/base/time-axes';
import { clamp } from '#render-model/base/numbers';
import type { FootageMap } from '#render-model/timeline/footage-map';
import { sortByStartTime } from '#render-model/timeline/segment-sources';
import { findOverlayOverlapRanges, type Span } from '#render-model/timeline/timeline-spans';
import type { OverlayKind } from '../../document/overlay-edits';
import { isSameTime } from '../../document/pieces';
import { overlaps } from '../geometry/overlay-lanes';
import {
  EPSILON,
  type PlacedSegment,
  recordingTimeToTimelineTime,
  timelineTimeToRecordingTime,
} from '../geometry/timeline-layout';
import { pixelsToSeconds, type TimelineScale } from '../geometry/timeline-scale';
import type { VoiceoverClip } from '../geometry/voiceover-placement';
import type { Side } from '../timeline-parts';

const VOICEOVER_GAP_SECONDS = 0.1;
/**
 * Shortest width to which a segment, zoom or voiceover can be trimmed. Without this limit, somebody who means to move a
 * short block, but presses its end, would cut off nearly all of it.
 */
const MIN_TRIMMED_WIDTH_PX = 16;
const MIN_OVERLAY_SECONDS = 1;

export type DragPart = Side | 'move';

export interface RangeDrag {
  id: string;
  part: DragPart;
  /** Range of the block at the press, on the block's own time axis. */
  original: Span;
}

type Item = Span & { id: string };

interface Bounds extends Span {
  /** Shortest length that a trim may leave, if the bounds allow it. */
  minimum: number;
}

/** Moves a range, or one of its ends, within the bounds. */
function dragWithin({ startTime, endTime }: Span, part: DragPart, delta: number, { minimum, ...bounds }: Bounds): Span {
  if (part === 'start') return { startTime: clamp(startTime + delta, bounds.startTime, endTime - minimum), endTime };
  if (part === 'end')
    return { startTime, endTime: Math.min(bounds.endTime, Math.max(startTime + minimum, endTime + delta)) };
  const length = endTime - startTime;
  const start = clamp(startTime + delta, bounds.startTime, bounds.endTime - length);
  return { startTime: start, endTime: start + length };
}

/** Returns the bounds around a range, shortened so that they are free of obstacles. */
function limitToFreeRange(bounds: Span, range: Span, obstacles: readonly Span[], gap = 0): Span {
  const before = obstacles.filter(({ endTime }) => endTime <= range.startTime + EPSILON);
  const after = obstacles.filter(({ startTime }) => startTime >= range.endTime - EPSILON);
  return {
    startTime: Math.max(bounds.startTime, ...before.map(({ endTime }) => Math.min(endTime + gap, range.startTime))),
    endTime: Math.min(bounds.endTime, ...after.map(({ startTime }) => Math.max(startTime - gap, range.endTime))),
  };
}

/**
 * Drags a zoom, which can't cross another zoom or the end of its stretch of footage. `shown` is the new range in output
 * time.
 */
export function dragZoom(scale: TimelineScale, zooms: readonly Item[], drag: RangeDrag, delta: number) {
  const { layout } = scale;
  const { id, part, original } = drag;
  const toOutput = ({ startTime, endTime }: Span): Span => ({
    startTime: recordingTimeToTimelineTime(layout, startTime, 'later'),
    endTime: recordingTimeToTimelineTime(layout, endTime, 'earlier'),
  });
  const [footage] = layout.zoomFootage.findParts(original);
  const others = zooms.filter((zoom) => zoom.id !== id);
  const bounds = footage
    ? toOutput(limitToFreeRange(layout.zoomFootage.toTime(footage.stretch), original, others))
    : { startTime: 0, endTime: layout.effectiveDuration };
  const shown = dragWithin(toOutput(original), part, delta, {
    ...bounds,
    minimum: Math.max(0.25, pixelsToSeconds(scale, MIN_TRIMMED_WIDTH_PX)),
  });
  const live: Span = {
    startTime: part === 'end' ? original.startTime : timelineTimeToRecordingTime(layout, shown.startTime, 'later'),
    endTime: part === 'start' ? original.endTime : timelineTimeToRecordingTime(layout, shown.endTime, 'earlier'),
  };
  return { live, shown };
}

/**
 * Trims a segment, within its untrimmed range and up to its neighbours. `delta` is in output time, like the pointer.
 */
export function dragSegmentEdge(
  scale: TimelineScale,
  { placed: { index, baseline, speed }, duration }: { placed: PlacedSegment; duration: number },
  { part, original }: RangeDrag,
  delta: number,
): Span {
  const { segments } = scale.layout;
  const bounds = {
    startTime: Math.max(segments[index - 1]?.segment.endTime ?? 0, baseline.startTime),
    endTime: Math.min(segments[index + 1]?.segment.startTime ?? duration, baseline.endTime),
  };
  const leastSeconds = Math.max(0.5, pixelsToSeconds(scale, MIN_TRIMMED_WIDTH_PX) * speed);
  const minimum = Math.min(original.endTime - original.startTime, leastSeconds);
  return dragWithin(original, part, delta * speed, { ...bounds, minimum });
}

/**
 * Returns the voiceovers that the dragged one can't cover. Clips touch if one waits for the other to end. An edge can
 * then be pulled over its neighbour: a waiting neighbour makes room, and a waiting clip grows at its end instead.
 */
function listObstacles(clips: readonly VoiceoverClip[], { id, part, original }: RangeDrag) {
  const others = sortByStartTime(clips.map(({ clip }) => clip).filter((clip) => clip.id !== id));
  const isTouched = others.some(({ startTime, endTime }) =>
    part === 'start'
      ? Math.abs(endTime - original.startTime) <= EPSILON
      : part === 'end' && Math.abs(startTime - original.endTime) <= EPSILON,
  );
  return isTouched ? [] : others;
}

/** Drags a voiceover. A moved clip may cover its neighbours until `placeDroppedVoiceover` finds its final place. */
export function dragVoiceover(scale: TimelineScale, clips: readonly VoiceoverClip[], drag: RangeDrag, delta: number) {
  const { id, part, original } = drag;
  const timeline = { startTime: 0, endTime: scale.layout.effectiveDuration };
  if (part === 'move') return dragWithin(original, part, delta, { ...timeline, minimum: 0 });
  const baseline = clips.find(({ clip }) => clip.id === id)?.baseline ?? original;
  const recorded = {
    startTime: Math.max(0, baseline.startTime),
    endTime: Math.min(timeline.endTime, baseline.endTime),
  };
  const bounds = limitToFreeRange(recorded, original, listObstacles(clips, drag), VOICEOVER_GAP_SECONDS);
  const minimum = Math.min(
    original.endTime - original.startTime,
    Math.max(0.05, pixelsToSeconds(scale, MIN_TRIMMED_WIDTH_PX)),
  );
  return dragWithin(original, part, delta, { ...bounds, minimum });
}

/** Returns the final place of a dropped voiceover: beside a clip that it would cover, or else where it was before. */
export function placeDroppedVoiceover(
  clips: readonly VoiceoverClip[],
  effectiveDuration: number,
  drag: RangeDrag,
  live: Span,
): Span {
  const { part, original } = drag;
  const others = listObstacles(clips, drag);
  const covered = others.filter((other) => overlaps(live, other));
  let range = live;
  if (part === 'move' && covered.length > 0) {
    const length = original.endTime - original.startTime;
    const startTime =
      live.startTime < original.startTime
        ? covered.at(-1)!.endTime + VOICEOVER_GAP_SECONDS
        : covered[0]!.startTime - VOICEOVER_GAP_SECONDS - length;
    range = { startTime, endTime: startTime + length };
  }
  const isInside = range.startTime >= 0 && range.endTime <= effectiveDuration + EPSILON;
  return isInside && !others.some((other) => overlaps(range, other)) ? range : original;
}

/**
 * Drags an overlay over cuts, but not over a title card, nor to where two others already fill both lanes. `delta` is in
 * seconds of footage. Blurred areas may reach beyond the footage, where they are invisible.
 */
export function dragOverlay(
  footage: FootageMap<VideoTime>,
  overlays: Record<OverlayKind, readonly Item[]>,
  { id, part, original }: RangeDrag,
  delta: number,
): Span<VideoTime> {
  const parts = footage.findParts(original);
  const [first, last] = [parts[0], parts.at(-1)];
  if (!first || !last) return original;
  const shown = { startTime: first.startTime, endTime: last.endTime };
  const bounds = { startTime: first.stretch.startTime, endTime: last.stretch.endTime };
  const others = (kind: OverlayKind) => overlays[kind].filter((overlay) => overlay.id !== id);
  const stacked = findOverlayOverlapRanges({ blur: others('blur'), image: others('image'), text: others('text') });
  const free = limitToFreeRange(bounds, shown, stacked.flatMap(footage.findParts));
  const minimum = Math.min(shown.endTime - shown.startTime, MIN_OVERLAY_SECONDS);
  const dragged = dragWithin(shown, part, delta, { ...free, minimum });
  const range = footage.toTime(dragged);
  // Keeps the stored end of a blur on the side that wasn't dragged. It may lie beyond the footage, where the blur waits
  // for trimmed parts to come back.
  return {
    startTime: isSameTime(dragged.startTime, shown.startTime) ? original.startTime : range.startTime,
    endTime: isSameTime(dragged.endTime, shown.endTime) ? original.endTime : range.endTime,
  };
}

/** Returns a title card's new duration, which changes in whole seconds. */
export const resizeCard = (startDuration: number, side: Side, delta: number): number =>
  Math.max(1, startDuration + Math.round(side === 'end' ? delta : -delta));
