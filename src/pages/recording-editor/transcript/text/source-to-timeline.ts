/* Where a stretch of a source file lies on the segments' axis, as the segments stand now. */
import type { SourceTime, VideoTime } from '#contracts/base/time-axes';
import type { TranscriptAnchor } from '#contracts/project/transcript';
import type { VideoSegment } from '#contracts/project/video-segment';
import { rememberRecent } from '#render-model/base/remember';
import { firstIndexWhere } from '#render-model/base/search';
import {
  getSegmentSourceEndTime,
  getSegmentSourceIndex,
  getSegmentSourceStartTime,
} from '#render-model/timeline/segment-sources';

export const EPSILON_SECONDS = 1e-9;
/** A word may lose this much to a cut, and its pieces may lie this far apart. */
const WORD_SLACK_SECONDS = 0.001;

export interface VideoRange {
  timelineStart: VideoTime;
  timelineEnd: VideoTime;
}

export interface SourceStretch {
  start: SourceTime;
  end: SourceTime;
}

interface SourceSpan extends SourceStretch {
  segment: VideoSegment;
  /** The latest end of this span and all before it. Spans overlap when a segment was copied. */
  reach: SourceTime;
}

const getSpansBySource = rememberRecent((segments: readonly VideoSegment[]) => {
  const bySource = new Map<number, SourceSpan[]>();
  const ordered = [...segments].sort((a, b) => getSegmentSourceStartTime(a) - getSegmentSourceStartTime(b));
  for (const segment of ordered) {
    const spans = bySource.get(getSegmentSourceIndex(segment)) ?? [];
    const end = getSegmentSourceEndTime(segment);
    const reach = Math.max(end, spans.at(-1)?.reach ?? end);
    spans.push({ segment, start: getSegmentSourceStartTime(segment), end, reach });
    bySource.set(getSegmentSourceIndex(segment), spans);
  }
  return bySource;
});

const NO_SPANS: readonly SourceSpan[] = [];

/** In the order of the source. */
function getSpansNear({ sourceIndex, start, end }: TranscriptAnchor, segments: readonly VideoSegment[]): SourceSpan[] {
  const spans = getSpansBySource(segments).get(sourceIndex) ?? NO_SPANS;
  return spans.slice(
    firstIndexWhere(spans, ({ reach }) => reach >= start - EPSILON_SECONDS),
    firstIndexWhere(spans, (span) => span.start > end + EPSILON_SECONDS),
  );
}

/** Outside of this stretch, every source shows at the same times with both versions of the segments. */
export function findChangedStretch(before: readonly VideoSegment[], after: readonly VideoSegment[]): SourceStretch {
  const shorter = Math.min(before.length, after.length);
  let first = 0;
  while (first < shorter && before[first] === after[first]) first++;
  let rest = 0;
  while (rest < shorter - first && before.at(-1 - rest) === after.at(-1 - rest)) rest++;
  const changed = [before, after].flatMap((segments) => segments.slice(first, segments.length - rest));
  return {
    start: Math.min(...changed.map(getSegmentSourceStartTime)) - EPSILON_SECONDS,
    end: Math.max(...changed.map(getSegmentSourceEndTime)) + EPSILON_SECONDS,
  };
}

function sourceRangeToSegmentTimeline(range: { start: number; end: number }, segment: VideoSegment): VideoRange {
  const timelineStart = segment.startTime + (range.start - getSegmentSourceStartTime(segment));
  return { timelineStart, timelineEnd: timelineStart + (range.end - range.start) };
}

const intersect = (anchor: TranscriptAnchor, spans: readonly SourceSpan[]) =>
  spans
    .map(({ segment, start, end }) => ({
      segment,
      start: Math.max(start, anchor.start),
      end: Math.min(end, anchor.end),
    }))
    .filter(({ start, end }) => end - start > EPSILON_SECONDS);

/** The parts of a stretch of a source that are still in the video. */
export const sourceRangeToTimelineRanges = (range: TranscriptAnchor, segments: readonly VideoSegment[]): VideoRange[] =>
  intersect(range, getSpansNear(range, segments)).map((piece) => sourceRangeToSegmentTimeline(piece, piece.segment));

/** Null unless the anchor is wholly in the video, as one continuous stretch. */
export function mapTranscriptAnchorToTimeline(
  anchor: TranscriptAnchor,
  segments: readonly VideoSegment[],
): VideoRange | null {
  const spans = getSpansNear(anchor, segments);
  let holder: VideoSegment | null = null;
  for (const { segment, start, end } of spans) {
    const holds = anchor.start >= start - EPSILON_SECONDS && anchor.end <= end + EPSILON_SECONDS;
    if (holds && (!holder || segment.startTime < holder.startTime)) holder = segment;
  }
  if (holder) return sourceRangeToSegmentTimeline(anchor, holder);

  const pieces = intersect(anchor, spans);
  let [covered, reached] = [0, anchor.start];
  for (const { start, end } of pieces) {
    covered += Math.max(0, end - Math.max(start, reached));
    reached = Math.max(reached, end);
  }
  if (covered < anchor.end - anchor.start - WORD_SLACK_SECONDS) return null;

  const [whole, ...rest] = pieces
    .map((piece) => sourceRangeToSegmentTimeline(piece, piece.segment))
    .sort((a, b) => a.timelineStart - b.timelineStart);
  if (!whole) return null;
  for (const { timelineStart, timelineEnd } of rest) {
    if (timelineStart > whole.timelineEnd + WORD_SLACK_SECONDS) return null;
    whole.timelineEnd = Math.max(whole.timelineEnd, timelineEnd);
  }
  return whole;
}

/** Whether one of the ranges, which are in order and don't overlap, holds all of the given one. */
export function isRangeCovered({ timelineStart, timelineEnd }: VideoRange, ranges: readonly VideoRange[]): boolean {
  if (timelineEnd <= timelineStart) return false;
  const range = ranges[firstIndexWhere(ranges, (each) => each.timelineEnd >= timelineEnd - EPSILON_SECONDS)];
  return range !== undefined && range.timelineStart <= timelineStart + EPSILON_SECONDS;
}
