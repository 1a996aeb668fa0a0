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

interface SourceSpan {
  segment: VideoSegment;
  start: SourceTime;
  end: SourceTime;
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

/** The spans at a stretch of a source, as their list with the first and the last index. */
function findSpansNear({ sourceIndex, start, end }: TranscriptAnchor, segments: readonly VideoSegment[]) {
  const spans = getSpansBySource(segments).get(sourceIndex) ?? NO_SPANS;
  const first = firstIndexWhere(spans, ({ reach }) => reach >= start - EPSILON_SECONDS);
  return { spans, first, end: firstIndexWhere(spans, (span) => span.start > end + EPSILON_SECONDS) };
}

/** In the order of the source. */
function getSpansNear(range: TranscriptAnchor, segments: readonly VideoSegment[]): SourceSpan[] {
  const { spans, first, end } = findSpansNear(range, segments);
  return spans.slice(first, end);
}

/** The only segments that decide where these stretches of sources lie, and every part of them. */
export const getSegmentsNear = (ranges: readonly TranscriptAnchor[], segments: readonly VideoSegment[]) =>
  ranges.flatMap((range) => getSpansNear(range, segments).map(({ segment }) => segment));

/** Whether these are still the segments near the stretches. It is asked for every paragraph after every edit. */
export function areSegmentsNear(
  known: readonly VideoSegment[],
  ranges: readonly TranscriptAnchor[],
  segments: readonly VideoSegment[],
): boolean {
  let count = 0;
  for (const range of ranges) {
    const { spans, first, end } = findSpansNear(range, segments);
    for (let index = first; index < end; index++) if (spans[index]!.segment !== known[count++]) return false;
  }
  return count === known.length;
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
