import type { OutputTime, RecordingTime, VideoTime } from '#contracts/base/time-axes';
import type { FillerBlock } from '#contracts/project/filler-block';
import type { VideoSegment } from '#contracts/project/video-segment';
import { rememberRecent } from '../base/remember';
import { firstIndexWhere } from '../base/search';
import { compareFillersWithinSequence } from './filler-blocks';
import { getSegmentSourceTimelineTimeAtTimelineTime, sortByStartTime } from './segment-sources';
import {
  getSegmentSourceTimelineRange,
  getSegmentSpanOutputSeconds,
  getSegmentSpeed,
  getValidFillerBlocks,
  TIME_TOLERANCE_SECONDS,
} from './timeline-time';

/** Tolerance for rounding errors: a segment's calculated end can be slightly after the next segment's start. */
const ROUNDING_SECONDS = 1e-9;

export interface OutputRange {
  timelineStart: OutputTime;
  timelineEnd: OutputTime;
}

/**
 * Converts between the time axes for one arrangement of segments and title cards. In these names, "timeline" is the
 * output axis and "source" the video axis: `timelineToSourceTime` returns a `VideoTime`.
 */
export interface TimeMaps {
  sortedSegments: readonly VideoSegment[];
  /** The valid title cards in playing order. */
  validFillerBlocks: readonly FillerBlock[];
  /** Duration of the finished video. */
  effectiveDuration: OutputTime;
  /** Latest time of the recording that a segment shows. */
  zoomDuration: RecordingTime;
  fillerTimelineRangesById: Readonly<Record<string, OutputRange>>;
  /**
   * Converts a video time to the output time at which it is shown. In a gap, that is the start of the next segment.
   * After the last segment, time continues at that segment's speed.
   */
  videoToTimelineTime(time: VideoTime): OutputTime;
  /**
   * Returns the video time shown at an output time. During a title card, that is the time of the cut at which the card
   * is.
   */
  timelineToSourceTime(time: OutputTime): VideoTime;
  mapSourceRangeToTimelineRange(start: VideoTime, end: VideoTime): OutputRange;
  /** Returns the recording time that is shown. In a gap, it is the start of the next segment. */
  videoToRecordingTime(time: VideoTime): RecordingTime;
  getFillerAtTimelineTime(time: OutputTime): FillerBlock | null;
  isInFillerPeriod(time: OutputTime): boolean;
}

interface PlacedSegment extends OutputRange {
  segment: VideoSegment;
}

function layOut(segments: readonly VideoSegment[], cards: readonly FillerBlock[]) {
  const placed: PlacedSegment[] = [];
  const cardRanges: Record<string, OutputRange> = {};
  let elapsed = 0;
  let nextCard = 0;
  for (let slot = 0; slot <= segments.length; slot += 1) {
    for (let card = cards[nextCard]; card?.sequenceIndex === slot; card = cards[++nextCard]) {
      const timelineStart = elapsed;
      elapsed += card.duration;
      cardRanges[card.id] = { timelineStart, timelineEnd: elapsed };
    }
    const segment = segments[slot];
    if (!segment) break;
    const timelineStart = elapsed;
    elapsed += getSegmentSpanOutputSeconds(segment);
    placed.push({ segment, timelineStart, timelineEnd: elapsed });
  }
  return { placed, cardRanges, duration: elapsed };
}

function buildTimeMaps(segments: readonly VideoSegment[], cards: readonly FillerBlock[]): TimeMaps {
  const sortedSegments = sortByStartTime(segments);
  const validFillerBlocks = getValidFillerBlocks(cards, segments.length).sort(
    (a, b) => a.sequenceIndex - b.sequenceIndex || compareFillersWithinSequence(a, b),
  );
  const { placed, cardRanges, duration } = layOut(sortedSegments, validFillerBlocks);

  const placedAtOrAfter = (time: VideoTime) =>
    placed[firstIndexWhere(placed, ({ segment }) => time < segment.endTime - ROUNDING_SECONDS)] ?? placed.at(-1);

  const videoToTimelineTime = (time: VideoTime): OutputTime => {
    const entry = placedAtOrAfter(time);
    if (!entry) return time as number;
    return entry.timelineStart + Math.max(0, time - entry.segment.startTime) / getSegmentSpeed(entry.segment);
  };

  const getFillerAtTimelineTime = (time: OutputTime) => {
    const card = validFillerBlocks[firstIndexWhere(validFillerBlocks, ({ id }) => time < cardRanges[id]!.timelineEnd)];
    return card && time >= cardRanges[card.id]!.timelineStart ? card : null;
  };

  return {
    sortedSegments,
    validFillerBlocks,
    effectiveDuration: duration,
    zoomDuration: segments.reduce((end, segment) => Math.max(end, getSegmentSourceTimelineRange(segment).endTime), 0),
    fillerTimelineRangesById: cardRanges,
    videoToTimelineTime,
    getFillerAtTimelineTime,
    isInFillerPeriod: (time) => getFillerAtTimelineTime(time) !== null,

    timelineToSourceTime(time) {
      const index = firstIndexWhere(placed, ({ timelineEnd }) => time <= timelineEnd);
      const [before, entry] = [placed[index - 1], placed[index]];
      if (!entry) return before?.segment.endTime ?? (time as number);
      const { segment, timelineStart } = entry;
      if (time <= timelineStart) return before?.segment.endTime ?? segment.startTime;
      return Math.min(segment.endTime, segment.startTime + (time - timelineStart) * getSegmentSpeed(segment));
    },

    mapSourceRangeToTimelineRange(start, end) {
      const whole = placedAtOrAfter(start + TIME_TOLERANCE_SECONDS);
      if (
        whole &&
        Math.abs(whole.segment.startTime - start) <= TIME_TOLERANCE_SECONDS &&
        Math.abs(whole.segment.endTime - end) <= TIME_TOLERANCE_SECONDS
      ) {
        return { timelineStart: whole.timelineStart, timelineEnd: whole.timelineEnd };
      }
      // Finds the segment with which the range ends. A range that ends at a title card must end before the card,
      // although the time itself maps to the moment after it.
      const last = placed.find(
        ({ segment }) => end > start && Math.abs(segment.endTime - end) <= TIME_TOLERANCE_SECONDS,
      );
      const ends = [videoToTimelineTime(start), last?.timelineEnd ?? videoToTimelineTime(end)];
      if (!ends.every(Number.isFinite)) return { timelineStart: 0, timelineEnd: 0 };
      return { timelineStart: Math.min(...ends), timelineEnd: Math.max(...ends) };
    },

    videoToRecordingTime(time) {
      const entry = placedAtOrAfter(time);
      return entry ? getSegmentSourceTimelineTimeAtTimelineTime(entry.segment, time) : (time as number);
    },
  };
}

const mapsFor = rememberRecent((segments: readonly VideoSegment[]) =>
  rememberRecent((cards: readonly FillerBlock[]) => buildTimeMaps(segments, cards)),
);

/**
 * Returns the time maps for these segments and title cards. They are cached for the two lists, so this can be called
 * for every frame.
 */
export const createTimeMaps = (segments: readonly VideoSegment[], cards: readonly FillerBlock[]): TimeMaps =>
  mapsFor(segments)(cards);
