import { getOwn } from '#contracts/base/get-own';
import type { OutputTime, RecordingTime, VideoTime } from '#contracts/base/time-axes';
import type { FillerBlock } from '#contracts/project/filler-block';
import type { VideoSegment } from '#contracts/project/video-segment';
import { clamp } from '#render-model/base/numbers';
import { compareFillersWithinSequence } from '#render-model/timeline/filler-blocks';
import type { FootageMap } from '#render-model/timeline/footage-map';
import {
  getSegmentSourceLength,
  getSegmentSourceTimelineStartTime,
  sortByStartTime,
} from '#render-model/timeline/segment-sources';
import type { Span } from '#render-model/timeline/timeline-spans';
import type { ById } from '../../document/recording-project';
import { getZoomFootage } from '../../document/zoom-edits';

/** Times that differ by less count as equal. */
export const EPSILON = 0.0001;

/**
 * Which of two adjacent segments a time at their border belongs to: the later for the start of a block, the earlier for
 * its end.
 */
export type Tie = 'later' | 'earlier';

/** Range of output time. */
export interface Position {
  start: number;
  end: number;
}

export interface PlacedSegment extends Position {
  segment: VideoSegment;
  index: number;
  speed: number;
  recording: Span<RecordingTime>;
  /** Range of the segment without any trim. */
  baseline: Span<VideoTime>;
}

interface PlacedCard extends Position {
  card: FillerBlock;
}

/** Positions of the segments and title cards in output time. */
export interface TimelineLayout {
  segments: PlacedSegment[];
  segmentsById: Map<string, PlacedSegment>;
  /** Slot n contains the title cards before segment n. The last slot follows the last segment. */
  slots: PlacedCard[][];
  cards: PlacedCard[];
  effectiveDuration: number;
  zoomFootage: FootageMap<RecordingTime>;
}

export function buildTimelineLayout(
  videoSegments: readonly VideoSegment[],
  fillerBlocks: readonly FillerBlock[],
  baselines: ById<Span<VideoTime>>,
): TimelineLayout {
  const orderedCards = fillerBlocks.filter(({ duration }) => duration > 0).sort(compareFillersWithinSequence);
  const cardsBySlot = new Map<number, FillerBlock[]>();
  for (const card of orderedCards)
    cardsBySlot.set(card.sequenceIndex, [...(cardsBySlot.get(card.sequenceIndex) ?? []), card]);

  let time = 0;
  const place = (seconds: number): Position => {
    const start = time;
    time += seconds;
    return { start, end: time };
  };
  const placeSlot = (slot: number) => (cardsBySlot.get(slot) ?? []).map((card) => ({ card, ...place(card.duration) }));

  const slots: PlacedCard[][] = [];
  const segments = sortByStartTime(videoSegments).map((segment, index): PlacedSegment => {
    slots.push(placeSlot(index));
    const { id, startTime, endTime } = segment;
    const speed = segment.speed || 1;
    const recordingStart = getSegmentSourceTimelineStartTime(segment);
    return {
      segment,
      index,
      speed,
      recording: { startTime: recordingStart, endTime: recordingStart + getSegmentSourceLength(segment) },
      baseline: getOwn(baselines, id) ?? { startTime, endTime },
      ...place((endTime - startTime) / speed),
    };
  });
  slots.push(placeSlot(segments.length));

  return {
    segments,
    segmentsById: new Map(segments.map((placed) => [placed.segment.id, placed])),
    slots,
    cards: slots.flat(),
    effectiveDuration: time,
    zoomFootage: getZoomFootage({ videoSegments, fillerBlocks }),
  };
}

export const hasCards = (layout: TimelineLayout, slot: number): boolean => Boolean(layout.slots[slot]?.length);

/** Whether two placed segments are equal except for their position. */
export const isSameSegment = (a: PlacedSegment, b: PlacedSegment): boolean =>
  a.segment === b.segment && a.baseline.startTime === b.baseline.startTime && a.baseline.endTime === b.baseline.endTime;

export const isOnCard = ({ cards }: TimelineLayout, time: OutputTime): boolean =>
  cards.some(({ start, end }) => time > start + EPSILON && time < end);

/**
 * Returns the segment that shows a moment of the recording. At a boundary, `tie` chooses one of two segments, which may
 * lie apart after a reorder.
 */
function findSegmentAtRecordingTime({ segments }: TimelineLayout, time: RecordingTime, tie: Tie) {
  const holds = ({ recording }: PlacedSegment, at: number, slack: number) =>
    at >= recording.startTime - slack && at <= recording.endTime + slack;
  const inward = time + (tie === 'later' ? EPSILON : -EPSILON);
  return segments.find((placed) => holds(placed, inward, 0)) ?? segments.find((placed) => holds(placed, time, EPSILON));
}

/** Converts a time of the recording to output time. Returns the end of the video for a moment that was cut away. */
export function recordingTimeToTimelineTime(layout: TimelineLayout, time: RecordingTime, tie: Tie): OutputTime {
  const placed = findSegmentAtRecordingTime(layout, time, tie);
  return placed ? placed.start + (time - placed.recording.startTime) / placed.speed : layout.effectiveDuration;
}

/** Converts output time to a time of the recording. A title card counts as the boundary before it. */
export function timelineTimeToRecordingTime({ segments }: TimelineLayout, time: OutputTime, tie: Tie): RecordingTime {
  const inward = time + (tie === 'later' ? EPSILON : -EPSILON);
  const placed = segments.findLast(({ start }) => start <= inward) ?? segments[0];
  if (!placed) return 0;
  const { startTime, endTime } = placed.recording;
  return clamp(startTime + (time - placed.start) * placed.speed, startTime, endTime);
}

/** Returns the moment of the recording at the playhead. On a cut, this is the first moment after it. */
export function playheadRecordingTime({ segments }: TimelineLayout, time: VideoTime): RecordingTime {
  const placed = segments.find(({ segment }) => time < segment.endTime - EPSILON) ?? segments.at(-1);
  if (!placed) return time as number;
  const { startTime, endTime } = placed.recording;
  return clamp(startTime + time - placed.segment.startTime, startTime, endTime);
}

/** Returns the time at which a title card would be inserted into a slot between segments. */
export function getSlotBoundaryTime({ segments, effectiveDuration }: TimelineLayout, slot: number): OutputTime {
  return slot <= 0 ? 0 : (segments[slot]?.start ?? effectiveDuration);
}
