import type { RecordingTime, VideoTime } from '#contracts/base/time-axes';
import type { FillerBlock } from '#contracts/project/filler-block';
import type { VideoSegment } from '#contracts/project/video-segment';
import { firstIndexWhere } from '../base/search';
import { getSegmentSourceLength, getSegmentSourceTimelineStartTime, sortByStartTime } from './segment-sources';

const TOLERANCE_SECONDS = 0.0001;
const MERGE_TOLERANCE_SECONDS = 1e-9;

export interface Span<Time extends number = number> {
  startTime: Time;
  endTime: Time;
}

type SlotCard = Pick<FillerBlock, 'sequenceIndex' | 'duration'>;

const hasLength = ({ startTime, endTime }: Span) => endTime - startTime > TOLERANCE_SECONDS;

/** Returns the spans that overlap a range. They must be sorted and lie apart. */
export const findOverlapping = <Item extends Span>(spans: readonly Item[], { startTime, endTime }: Span): Item[] =>
  spans.slice(
    firstIndexWhere(spans, (span) => span.endTime > startTime + TOLERANCE_SECONDS),
    firstIndexWhere(spans, (span) => span.startTime >= endTime - TOLERANCE_SECONDS),
  );

/** Returns the parts of the recording that play without a cut or title card, in playing order. */
export function getSourceSpansBetweenFillers(
  segments: readonly VideoSegment[],
  cards: readonly SlotCard[],
): Span<RecordingTime>[] {
  const cardSlots = new Set(
    cards.filter((card) => card.duration > TOLERANCE_SECONDS).map((card) => card.sequenceIndex),
  );
  const spans: Span<RecordingTime>[] = [];
  sortByStartTime(segments).forEach((segment, slot) => {
    const startTime = getSegmentSourceTimelineStartTime(segment);
    const endTime = startTime + getSegmentSourceLength(segment);
    const open = spans.at(-1);
    if (open && !cardSlots.has(slot) && Math.abs(startTime - open.endTime) <= TOLERANCE_SECONDS) open.endTime = endTime;
    else spans.push({ startTime, endTime });
  });
  return spans.filter(hasLength);
}

/**
 * Returns the ranges in which several overlays are visible at once, sorted by time. Overlays that only touch don't
 * count.
 */
export function findOverlayOverlapRanges({
  blur,
  image,
  text,
}: Record<'blur' | 'image' | 'text', readonly Span<VideoTime>[]>): Span<VideoTime>[] {
  const changes = [...blur, ...image, ...text]
    .filter(hasLength)
    .flatMap(({ startTime, endTime }) => [
      { time: startTime, step: 1 },
      { time: endTime, step: -1 },
    ])
    .sort((a, b) => a.time - b.time || a.step - b.step);

  const ranges: Span<VideoTime>[] = [];
  let depth = 0;
  let startTime: VideoTime = 0;
  for (const { time, step } of changes) {
    depth += step;
    if (step === 1 && depth === 2) startTime = time;
    if (step === -1 && depth === 1 && hasLength({ startTime, endTime: time })) {
      const last = ranges.at(-1);
      if (last && startTime <= last.endTime + TOLERANCE_SECONDS) last.endTime = time;
      else ranges.push({ startTime, endTime: time });
    }
  }
  return ranges;
}

/** Joins ranges that touch or overlap. Other fields are taken from the first range of each group. */
export function mergeTimelineRanges<Range extends { timelineStart: number; timelineEnd: number }>(
  ranges: readonly Range[],
): Range[] {
  const ordered = ranges
    .filter((range) => range.timelineEnd > range.timelineStart + MERGE_TOLERANCE_SECONDS)
    .sort((a, b) => a.timelineStart - b.timelineStart);
  const merged: Range[] = [];
  for (const range of ordered) {
    const last = merged.at(-1);
    if (last && range.timelineStart <= last.timelineEnd + MERGE_TOLERANCE_SECONDS) {
      last.timelineEnd = Math.max(last.timelineEnd, range.timelineEnd);
    } else {
      merged.push({ ...range });
    }
  }
  return merged;
}
