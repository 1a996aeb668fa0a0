import { getOwn } from '#contracts/base/get-own';
import type { OutputTime, RecordingTime, VideoTime } from '#contracts/base/time-axes';
import type { FillerBlock } from '#contracts/project/filler-block';
import type { VideoSegment } from '#contracts/project/video-segment';
import { clamp } from '#render-model/base/numbers';
import { compareFillersWithinSequence } from '#render-model/timeline/filler-blocks';
import {
  getSegmentSourceLength,
  getSegmentSourceTimelineStartTime,
  sortByStartTime,
} from '#render-model/timeline/segment-sources';
import {
  getSegmentSpansBetweenFillers,
  getSourceSpansBetweenFillers,
  type Span,
} from '#render-model/timeline/timeline-spans';
import type { ById } from '../../document/recording-project';

/** Times closer than this count as equal. */
export const EPSILON = 0.0001;

/** Where two segments meet, one time belongs to both: the start of a block takes the later, its end the earlier. */
export type Tie = 'later' | 'earlier';

/** A stretch of output time. */
export interface Position {
  start: number;
  end: number;
}

export interface PlacedSegment extends Position {
  segment: VideoSegment;
  index: number;
  speed: number;
  recording: Span<RecordingTime>;
  /** Its range before any trim. */
  baseline: Span<VideoTime>;
}

interface PlacedCard extends Position {
  card: FillerBlock;
}

/** Where the segments and title cards lie in output time. */
export interface TimelineLayout {
  segments: PlacedSegment[];
  segmentsById: Map<string, PlacedSegment>;
  /** Slot n holds the cards before segment n; the last slot follows the last segment. */
  slots: PlacedCard[][];
  cards: PlacedCard[];
  effectiveDuration: number;
  recordingSpans: Span<RecordingTime>[];
  videoSpans: Span<VideoTime>[];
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
    recordingSpans: getSourceSpansBetweenFillers(videoSegments, orderedCards),
    videoSpans: getSegmentSpansBetweenFillers(videoSegments, orderedCards),
  };
}

export const hasCards = (layout: TimelineLayout, slot: number): boolean => Boolean(layout.slots[slot]?.length);

/** Whether nothing but the place can have changed. */
export const isSameSegment = (a: PlacedSegment, b: PlacedSegment): boolean =>
  a.segment === b.segment && a.baseline.startTime === b.baseline.startTime && a.baseline.endTime === b.baseline.endTime;

export const isOnCard = ({ cards }: TimelineLayout, time: OutputTime): boolean =>
  cards.some(({ start, end }) => time > start + EPSILON && time < end);

/** The segment that shows a moment of the recording. Reordered segments may meet in it and still lie far apart. */
function findSegmentAtRecordingTime({ segments }: TimelineLayout, time: RecordingTime, tie: Tie) {
  const holds = ({ recording }: PlacedSegment, at: number, slack: number) =>
    at >= recording.startTime - slack && at <= recording.endTime + slack;
  const inward = time + (tie === 'later' ? EPSILON : -EPSILON);
  return segments.find((placed) => holds(placed, inward, 0)) ?? segments.find((placed) => holds(placed, time, EPSILON));
}

/** A moment that was cut away maps to the end. */
export function recordingTimeToTimelineTime(layout: TimelineLayout, time: RecordingTime, tie: Tie): OutputTime {
  const placed = findSegmentAtRecordingTime(layout, time, tie);
  return placed ? placed.start + (time - placed.recording.startTime) / placed.speed : layout.effectiveDuration;
}

/** A time inside a title card maps to the boundary before the card. */
export function timelineTimeToRecordingTime({ segments }: TimelineLayout, time: OutputTime, tie: Tie): RecordingTime {
  const inward = time + (tie === 'later' ? EPSILON : -EPSILON);
  const placed = segments.findLast(({ start }) => start <= inward) ?? segments[0];
  if (!placed) return 0;
  const { startTime, endTime } = placed.recording;
  return clamp(startTime + (time - placed.start) * placed.speed, startTime, endTime);
}

/** On a cut, also one where footage was removed, that is the first moment behind it. */
export function playheadRecordingTime({ segments }: TimelineLayout, time: VideoTime): RecordingTime {
  const placed = segments.find(({ segment }) => time < segment.endTime - EPSILON) ?? segments.at(-1);
  if (!placed) return time as number;
  const { startTime, endTime } = placed.recording;
  return clamp(startTime + time - placed.segment.startTime, startTime, endTime);
}

/** Where a title card that is dropped into a slot would be inserted. */
export function getSlotBoundaryTime({ segments, effectiveDuration }: TimelineLayout, slot: number): OutputTime {
  return slot <= 0 ? 0 : (segments[slot]?.start ?? effectiveDuration);
}
