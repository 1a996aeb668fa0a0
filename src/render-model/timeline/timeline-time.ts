import type { OutputTime, RecordingTime, SourceTime, VideoTime } from '#contracts/base/time-axes';
import type { FillerBlock } from '#contracts/project/filler-block';
import type { VideoSegment } from '#contracts/project/video-segment';
import { isFiniteNumber } from '../base/numbers';
import { getSegmentSourceLength, getSegmentSourceTimelineStartTime } from './segment-sources';
import type { Span } from './timeline-spans';

/** Times closer than this count as equal. */
export const TIME_TOLERANCE_SECONDS = 0.0001;

const LOWEST_SPEED = 0.0001;

export const getSegmentSpeed = ({ speed }: VideoSegment): number =>
  Math.max(LOWEST_SPEED, isFiniteNumber(speed) && speed !== 0 ? speed : 1);

/** Returns a segment's duration in the finished video, calculated from the media that it plays. */
const getSegmentOutputSeconds = (segment: VideoSegment): number =>
  getSegmentSourceLength(segment) / getSegmentSpeed(segment);

/** Returns a segment's duration in the finished video, calculated from its length on the video track. */
export const getSegmentSpanOutputSeconds = (segment: VideoSegment): number =>
  Math.max(0, segment.endTime - segment.startTime) / getSegmentSpeed(segment);

/** Returns how long a span of the video track plays. Gaps between segments don't play. */
export const getPlayedSeconds = (segments: readonly VideoSegment[], { startTime, endTime }: Span<VideoTime>): number =>
  segments.reduce((seconds, segment) => {
    const covered = Math.min(segment.endTime, endTime) - Math.max(segment.startTime, startTime);
    return covered > 0 ? seconds + covered / getSegmentSpeed(segment) : seconds;
  }, 0);

/** Returns the range of the recording that a segment shows. */
export function getSegmentSourceTimelineRange(segment: VideoSegment): Span<RecordingTime> {
  const startTime = getSegmentSourceTimelineStartTime(segment);
  return { startTime, endTime: startTime + getSegmentSourceLength(segment) };
}

/** Returns the title cards that play: those with a duration and an existing position between the segments. */
export const getValidFillerBlocks = (cards: readonly FillerBlock[], segmentCount: number): FillerBlock[] =>
  cards.filter(
    ({ sequenceIndex, duration }) =>
      Number.isInteger(sequenceIndex) &&
      sequenceIndex >= 0 &&
      sequenceIndex <= segmentCount &&
      isFiniteNumber(duration) &&
      duration > 0,
  );

/** Returns the duration of the finished video. */
export const computeSceneTimelineSeconds = (scene: {
  videoSegments: readonly VideoSegment[];
  fillerBlocks: readonly FillerBlock[];
}): OutputTime =>
  scene.videoSegments.reduce((sum, segment) => sum + getSegmentOutputSeconds(segment), 0) +
  getValidFillerBlocks(scene.fillerBlocks, scene.videoSegments.length).reduce((sum, card) => sum + card.duration, 0);

/**
 * Returns the index of the item at a time. A time between two items belongs to the later one; only the last item
 * includes its end.
 */
export const findSegmentIndexAtTime = (items: readonly Span[], time: number): number =>
  items.findIndex(
    ({ startTime, endTime }, index) =>
      time >= startTime - TIME_TOLERANCE_SECONDS &&
      (time < endTime - TIME_TOLERANCE_SECONDS ||
        (index === items.length - 1 && time <= endTime + TIME_TOLERANCE_SECONDS)),
  );

type HiddenIds = ReadonlySet<string> | readonly string[];

const isHidden = (hidden: HiddenIds, id: string) => ('has' in hidden ? hidden.has(id) : hidden.includes(id));

/** Finds the visible item at a time. Items include both of their ends. */
export function findSegmentCoveringTime<Item extends Span & { id: string }>(
  items: readonly Item[],
  time: number,
  hiddenIds: HiddenIds = [],
  { preferBoundary = 'earlier' }: { preferBoundary?: 'earlier' | 'later' } = {},
): Item | null {
  let found: Item | null = null;
  for (const item of items) {
    const covers = time >= item.startTime - TIME_TOLERANCE_SECONDS && time <= item.endTime + TIME_TOLERANCE_SECONDS;
    if (!covers || isHidden(hiddenIds, item.id)) continue;
    if (
      !found ||
      (preferBoundary === 'later' ? item.startTime >= found.startTime : item.startTime <= found.startTime)
    ) {
      found = item;
    }
  }
  return found;
}

/**
 * Returns the part of a segment for which media starting at `offset` exists, and where that part starts in the media.
 */
export function clipSegmentFrom(
  { startTime, endTime }: Span<VideoTime>,
  offset: number,
): (Span<VideoTime> & { recordingStartTime: SourceTime }) | null {
  const start = Math.max(startTime, offset);
  if (start >= endTime - TIME_TOLERANCE_SECONDS) return null;
  return { startTime: start, endTime, recordingStartTime: start - offset };
}

/** Returns the sorted times of a recording's pauses. A pause has no length in recording time. */
export const listPauses = (marks: readonly unknown[], duration: number): number[] =>
  [...new Set(marks.filter(isFiniteNumber))].filter((mark) => mark > 0 && mark < duration).sort((a, b) => a - b);

/** Whether two spans overlap by more than a rounding error. */
export const spansOverlap = (a: Span, b: Span): boolean =>
  a.startTime < b.endTime - TIME_TOLERANCE_SECONDS && a.endTime > b.startTime + TIME_TOLERANCE_SECONDS;
