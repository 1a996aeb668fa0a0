import type { OutputTime, RecordingTime, SourceTime, VideoTime } from '#contracts/base/time-axes';
import type { FillerBlock } from '#contracts/project/filler-block';
import type { VideoSegment } from '#contracts/project/video-segment';
import { isFiniteNumber } from '../base/numbers';
import { getSegmentSourceLength, getSegmentSourceTimelineStartTime } from './segment-sources';
import type { Span } from './timeline-spans';

/** Times that lie closer together than this count as the same. */
export const TIME_TOLERANCE_SECONDS = 0.0001;

const LOWEST_SPEED = 0.0001;

export const getSegmentSpeed = ({ speed }: VideoSegment): number =>
  Math.max(LOWEST_SPEED, isFiniteNumber(speed) && speed !== 0 ? speed : 1);

/** How long a segment lasts in the finished video, by the media that it reads. */
const getSegmentOutputSeconds = (segment: VideoSegment): number =>
  getSegmentSourceLength(segment) / getSegmentSpeed(segment);

/** How long a segment lasts in the finished video, by its place on the video track. */
export const getSegmentSpanOutputSeconds = (segment: VideoSegment): number =>
  Math.max(0, segment.endTime - segment.startTime) / getSegmentSpeed(segment);

/** The part of the recording that a segment shows. */
export function getSegmentSourceTimelineRange(segment: VideoSegment): Span<RecordingTime> {
  const startTime = getSegmentSourceTimelineStartTime(segment);
  return { startTime, endTime: startTime + getSegmentSourceLength(segment) };
}

/** The title cards that play: those with a length, in a slot that exists. */
export const getValidFillerBlocks = (cards: readonly FillerBlock[], segmentCount: number): FillerBlock[] =>
  cards.filter(
    ({ sequenceIndex, duration }) =>
      Number.isInteger(sequenceIndex) &&
      sequenceIndex >= 0 &&
      sequenceIndex <= segmentCount &&
      isFiniteNumber(duration) &&
      duration > 0,
  );

/** The length of the finished video. */
export const computeSceneTimelineSeconds = (scene: {
  videoSegments: readonly VideoSegment[];
  fillerBlocks: readonly FillerBlock[];
}): OutputTime =>
  scene.videoSegments.reduce((sum, segment) => sum + getSegmentOutputSeconds(segment), 0) +
  getValidFillerBlocks(scene.fillerBlocks, scene.videoSegments.length).reduce((sum, card) => sum + card.duration, 0);

/** In the order of the list. A time on a boundary belongs to the later item; only the last one holds its own end. */
export const findSegmentIndexAtTime = (items: readonly Span[], time: number): number =>
  items.findIndex(
    ({ startTime, endTime }, index) =>
      time >= startTime - TIME_TOLERANCE_SECONDS &&
      (time < endTime - TIME_TOLERANCE_SECONDS ||
        (index === items.length - 1 && time <= endTime + TIME_TOLERANCE_SECONDS)),
  );

type HiddenIds = ReadonlySet<string> | readonly string[];

const isHidden = (hidden: HiddenIds, id: string) => ('has' in hidden ? hidden.has(id) : hidden.includes(id));

/** The visible item that holds a time, both of its ends included. */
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

/** The part of a segment that media starting at `offset` covers, and where in that media it begins. */
export function clipSegmentFrom(
  { startTime, endTime }: Span<VideoTime>,
  offset: number,
): (Span<VideoTime> & { recordingStartTime: SourceTime }) | null {
  const start = Math.max(startTime, offset);
  if (start >= endTime - TIME_TOLERANCE_SECONDS) return null;
  return { startTime: start, endTime, recordingStartTime: start - offset };
}

/** The times at which a recording was paused, in order. Nothing was recorded during a pause, so it has no length. */
export const listPauses = (marks: readonly unknown[], duration: number): number[] =>
  [...new Set(marks.filter(isFiniteNumber))].filter((mark) => mark > 0 && mark < duration).sort((a, b) => a - b);

/** Whether two spans share more than a rounding error. */
export const spansOverlap = (a: Span, b: Span): boolean =>
  a.startTime < b.endTime - TIME_TOLERANCE_SECONDS && a.endTime > b.startTime + TIME_TOLERANCE_SECONDS;
