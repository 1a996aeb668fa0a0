import type { OutputTime, OutputTimeMs, RecordingTime, SourceTime, VideoTime } from '#contracts/base/time-axes';
import type { CursorSettings } from '#contracts/project/cursor-settings';
import type { FillerBlock } from '#contracts/project/filler-block';
import type { VideoSegment } from '#contracts/project/video-segment';
import { clamp, isFiniteNumber } from '../base/numbers';
import type { CursorEndEffectTiming } from '../cursor/cursor-end-effects';
import {
  getSegmentSourceEndTime,
  getSegmentSourceLength,
  getSegmentSourceStartTime,
  getSegmentSourceTimelineStartTime,
  sortByStartTime,
} from './segment-sources';
import { getSegmentSpeed } from './timeline-time';

/**
 * Tolerance for rounding errors in the times of pen strokes and cuts. A time exactly at a cut belongs to both segments.
 */
const EFFECT_TOLERANCE_SECONDS = 0.000001;

/** Position of a segment on each time axis. "Effect" times are on the recording axis. */
export interface ExportTimelineProjectionEntry {
  segment: VideoSegment;
  /** Index of the segment in playing order, which is also the place of the title cards before it. */
  sequenceIndex: number;
  outputStartTime: OutputTime;
  outputEndTime: OutputTime;
  sourceStartTime: SourceTime;
  sourceEndTime: SourceTime;
  effectSourceStartTime: RecordingTime;
  effectSourceEndTime: RecordingTime;
  speed: number;
}

/** A moment of a segment on each time axis. */
export interface ExportFrameTiming {
  mediaSourceTime: SourceTime;
  effectSourceTime: RecordingTime;
  sequenceTime: VideoTime;
  outputTime: OutputTime;
}

const sumFillersBySlot = (fillers: readonly FillerBlock[]): Map<number, number> => {
  const seconds = new Map<number, number>();
  for (const { sequenceIndex, duration } of fillers) {
    const length = isFiniteNumber(duration) ? Math.max(0, duration) : 0;
    seconds.set(sequenceIndex, (seconds.get(sequenceIndex) ?? 0) + length);
  }
  return seconds;
};

/** Calculates the segments' positions in the finished video, each after the title cards that play before it. */
export const buildExportTimelineProjection = (
  segments: readonly VideoSegment[],
  fillers: readonly FillerBlock[] = [],
): ExportTimelineProjectionEntry[] => {
  const fillerSeconds = sumFillersBySlot(fillers);
  let elapsed = 0;
  return sortByStartTime(segments).map((segment, sequenceIndex) => {
    const speed = getSegmentSpeed(segment);
    const length = getSegmentSourceLength(segment);
    const outputStartTime = elapsed + (fillerSeconds.get(sequenceIndex) ?? 0);
    elapsed = outputStartTime + length / speed;
    const effectSourceStartTime = getSegmentSourceTimelineStartTime(segment);
    return {
      segment,
      sequenceIndex,
      outputStartTime,
      outputEndTime: elapsed,
      sourceStartTime: getSegmentSourceStartTime(segment),
      sourceEndTime: getSegmentSourceEndTime(segment),
      effectSourceStartTime,
      effectSourceEndTime: effectSourceStartTime + length,
      speed,
    };
  });
};

const sourceLength = ({ sourceStartTime, sourceEndTime }: ExportTimelineProjectionEntry): number =>
  Math.max(0, sourceEndTime - sourceStartTime) || 0;

/** Converts seconds of the finished video since the segment's start into the moment's time on each axis. */
export const getExportFrameTiming = (
  entry: ExportTimelineProjectionEntry,
  secondsIntoSegment: number,
): ExportFrameTiming => {
  const advance = clamp(secondsIntoSegment * entry.speed, 0, sourceLength(entry));
  return {
    mediaSourceTime: entry.sourceStartTime + advance,
    effectSourceTime: entry.effectSourceStartTime + advance,
    sequenceTime: entry.segment.startTime + advance,
    outputTime: entry.outputStartTime + Math.max(0, secondsIntoSegment),
  };
};

const toOutputTime = (entry: ExportTimelineProjectionEntry, secondsIntoSource: number): OutputTime =>
  entry.outputStartTime + clamp(secondsIntoSource, 0, sourceLength(entry)) / entry.speed;

/**
 * Returns the output times at which a moment of the recording is shown: one for each segment that plays it, none if it
 * was cut out.
 */
export const projectEffectTimeToOutputTimes = (
  time: RecordingTime,
  entries: readonly ExportTimelineProjectionEntry[],
): OutputTime[] =>
  entries
    .filter(
      ({ effectSourceStartTime, effectSourceEndTime }) =>
        time >= effectSourceStartTime - EFFECT_TOLERANCE_SECONDS &&
        time <= effectSourceEndTime + EFFECT_TOLERANCE_SECONDS,
    )
    .map((entry) => toOutputTime(entry, time - entry.effectSourceStartTime));

/** Returns the recording time shown at an output time. During a title card, it is the end of the previous segment. */
const projectOutputTimeToEffectTime = (
  time: OutputTime,
  first: ExportTimelineProjectionEntry,
  entries: readonly ExportTimelineProjectionEntry[],
): RecordingTime => {
  if (time <= first.outputStartTime) return first.effectSourceStartTime;
  let passed = first;
  for (const entry of entries) {
    if (time < entry.outputStartTime) break;
    if (time <= entry.outputEndTime) return getExportFrameTiming(entry, time - entry.outputStartTime).effectSourceTime;
    passed = entry;
  }
  return passed.effectSourceEndTime;
};

/**
 * Returns when the cursor's return to its start and its freeze begin, counted back from the end of the finished video.
 */
export const getCursorEndEffectTiming = (
  entries: readonly ExportTimelineProjectionEntry[],
  currentTimeMs: OutputTimeMs,
  { loopSeconds, freezeSeconds }: Pick<CursorSettings, 'loopSeconds' | 'freezeSeconds'>,
): CursorEndEffectTiming | undefined => {
  const first = entries[0];
  const last = entries.at(-1);
  if (!first || !last) return undefined;
  const endTimeMs = 1000 * last.outputEndTime;
  const loopStartTimeMs = Math.max(0, endTimeMs - 1000 * loopSeconds);
  const freezeStartTimeMs = Math.max(0, endTimeMs - 1000 * freezeSeconds);
  return {
    currentTimeMs,
    endTimeMs,
    loopStartTimeMs,
    loopStartCursorTimeMs: 1000 * projectOutputTimeToEffectTime(loopStartTimeMs / 1000, first, entries),
    freezeStartTimeMs,
    freezeStartCursorTimeMs: 1000 * projectOutputTimeToEffectTime(freezeStartTimeMs / 1000, first, entries),
  };
};
