/* Converts times in a source file to video time, according to the current segments. */
import type { SourceTime, VideoTime } from '#contracts/base/time-axes';
import type { TranscriptAnchor } from '#contracts/project/transcript';
import type { VideoSegment } from '#contracts/project/video-segment';
import { rememberRecent } from '#render-model/base/remember';
import { firstIndexWhere } from '#render-model/base/search';
import {
  getSegmentSourceEndTime,
  getSegmentSourceIndex,
  getSegmentSourceStartTime,
  sortByStartTime,
} from '#render-model/timeline/segment-sources';

export const EPSILON_SECONDS = 1e-9;
/** Tolerance for a word at a cut: seconds that may be missing from the word, or lie between its parts. */
const WORD_SLACK_SECONDS = 0.001;

export interface VideoRange {
  timelineStart: VideoTime;
  timelineEnd: VideoTime;
}

export interface SourceSpan {
  start: SourceTime;
  end: SourceTime;
}

interface SourceSegments {
  ordered: VideoSegment[];
  /**
   * For each segment, the latest end of all segments up to it. Copied segments overlap, so an earlier one may end
   * later.
   */
  reaches: SourceTime[];
}

const getSegmentsBySource = rememberRecent((segments: readonly VideoSegment[]) => {
  const bySource = new Map<number, SourceSegments>();
  for (const segment of [...segments].sort((a, b) => getSegmentSourceStartTime(a) - getSegmentSourceStartTime(b))) {
    const index = getSegmentSourceIndex(segment);
    const source = bySource.get(index) ?? { ordered: [], reaches: [] };
    source.ordered.push(segment);
    source.reaches.push(Math.max(getSegmentSourceEndTime(segment), source.reaches.at(-1) ?? 0));
    bySource.set(index, source);
  }
  return bySource;
});

/** Returns the segments near a range of their video file, sorted by their time in the file. */
function getSegmentsNear({ sourceIndex, start, end }: TranscriptAnchor, segments: readonly VideoSegment[]) {
  const source = getSegmentsBySource(segments).get(sourceIndex);
  if (!source) return [];
  return source.ordered.slice(
    firstIndexWhere(source.reaches, (reach) => reach >= start - EPSILON_SECONDS),
    firstIndexWhere(source.ordered, (segment) => getSegmentSourceStartTime(segment) > end + EPSILON_SECONDS),
  );
}

/** Returns the range of source times that two versions of the segments may show at different video times. */
export function findChangedSpan(before: readonly VideoSegment[], after: readonly VideoSegment[]): SourceSpan {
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

const intersect = (anchor: TranscriptAnchor, segments: readonly VideoSegment[]) =>
  segments
    .map((segment) => ({
      segment,
      start: Math.max(getSegmentSourceStartTime(segment), anchor.start),
      end: Math.min(getSegmentSourceEndTime(segment), anchor.end),
    }))
    .filter(({ start, end }) => end - start > EPSILON_SECONDS);

/** Returns the parts of a video file's range that are still in the edited video. */
export const sourceRangeToTimelineRanges = (range: TranscriptAnchor, segments: readonly VideoSegment[]): VideoRange[] =>
  intersect(range, getSegmentsNear(range, segments)).map((piece) => sourceRangeToSegmentTimeline(piece, piece.segment));

/** Returns the video time of a word, or null unless the whole word is in the video without a gap. */
export function mapTranscriptAnchorToTimeline(
  anchor: TranscriptAnchor,
  segments: readonly VideoSegment[],
): VideoRange | null {
  const near = getSegmentsNear(anchor, segments);
  let holder: VideoSegment | null = null;
  for (const segment of near) {
    const holds =
      anchor.start >= getSegmentSourceStartTime(segment) - EPSILON_SECONDS &&
      anchor.end <= getSegmentSourceEndTime(segment) + EPSILON_SECONDS;
    if (holds && (!holder || segment.startTime < holder.startTime)) holder = segment;
  }
  if (holder) return sourceRangeToSegmentTimeline(anchor, holder);

  const pieces = intersect(anchor, near);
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

const sortSegments = rememberRecent((segments: readonly VideoSegment[]) => sortByStartTime(segments));

/** Returns the seconds of footage in a range of video time. Footage that was cut out leaves a gap there. */
export function measureFootage(start: VideoTime, end: VideoTime, segments: readonly VideoSegment[]): number {
  const ordered = sortSegments(segments);
  let seconds = 0;
  let index = firstIndexWhere(ordered, ({ endTime }) => endTime > start);
  for (let segment = ordered[index]; segment && segment.startTime < end; segment = ordered[++index]) {
    seconds += Math.min(segment.endTime, end) - Math.max(segment.startTime, start);
  }
  return seconds;
}

/** Whether one of the ranges contains the whole given range. `ranges` must be sorted and not overlap. */
export function isRangeCovered({ timelineStart, timelineEnd }: VideoRange, ranges: readonly VideoRange[]): boolean {
  if (timelineEnd <= timelineStart) return false;
  const range = ranges[firstIndexWhere(ranges, (each) => each.timelineEnd >= timelineEnd - EPSILON_SECONDS)];
  return range !== undefined && range.timelineStart <= timelineStart + EPSILON_SECONDS;
}
