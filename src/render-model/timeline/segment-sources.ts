import type { RecordingTime, SourceTime, VideoTime } from '#contracts/base/time-axes';
import type { VideoSegment } from '#contracts/project/video-segment';
import { clamp, isFiniteNumber } from '../base/numbers';

export const isSourceBound = (segment: VideoSegment): boolean =>
  isFiniteNumber(segment.sourceIndex) ||
  isFiniteNumber(segment.sourceStartTime) ||
  isFiniteNumber(segment.sourceEndTime);

export const sortByStartTime = <Item extends { startTime: number }>(items: readonly Item[]): Item[] =>
  [...items].sort((a, b) => a.startTime - b.startTime);

/** Which source video a segment reads; with a count, never one past the last. */
export const getSegmentSourceIndex = (segment: VideoSegment, sourceCount?: number): number => {
  const index = isFiniteNumber(segment.sourceIndex) ? Math.max(0, Math.trunc(segment.sourceIndex)) : 0;
  return isFiniteNumber(sourceCount) && sourceCount > 0 ? Math.min(index, sourceCount - 1) : index;
};

/** A clip that was removed leaves its source to Undo, whose file may be gone by then. */
export const listPlayedSources = (segments: readonly VideoSegment[]): Set<number> =>
  new Set(segments.map((segment) => getSegmentSourceIndex(segment)));

export const getSegmentSourceStartTime = (segment: VideoSegment): SourceTime =>
  isFiniteNumber(segment.sourceStartTime) ? segment.sourceStartTime : (segment.startTime as number);

export const getSegmentSourceEndTime = (segment: VideoSegment): SourceTime =>
  isFiniteNumber(segment.sourceEndTime) ? segment.sourceEndTime : (segment.endTime as number);

/**
 * Where the segment's content begins in the recording. In these names, "source timeline" is the recording axis and
 * "timeline" the video axis.
 */
export const getSegmentSourceTimelineStartTime = (segment: VideoSegment): RecordingTime =>
  isFiniteNumber(segment.sourceTimelineStartTime) ? segment.sourceTimelineStartTime : (segment.startTime as number);

/** Seconds of media that a segment plays at its own pace. */
export const getSegmentSourceLength = (segment: VideoSegment): number =>
  Math.max(0, getSegmentSourceEndTime(segment) - getSegmentSourceStartTime(segment)) || 0;

export const getSegmentSourceTimeAtTimelineTime = (segment: VideoSegment, time: VideoTime): SourceTime =>
  Math.min(
    getSegmentSourceEndTime(segment),
    getSegmentSourceStartTime(segment) + Math.max(0, time - segment.startTime),
  );

/** The moment of the recording that shows at a moment of the segment. */
export const getSegmentSourceTimelineTimeAtTimelineTime = (segment: VideoSegment, time: VideoTime): RecordingTime =>
  getSegmentSourceTimelineStartTime(segment) + clamp(time - segment.startTime, 0, getSegmentSourceLength(segment));

/** The two halves of a segment. They carry its timing only: the caller adds whatever else it keeps. */
export const splitSegmentPreservingSource = (
  segment: VideoSegment,
  time: VideoTime,
): [left: VideoSegment, right: VideoSegment] => {
  const { startTime, endTime } = segment;
  const cut: VideoTime = clamp(time, startTime, endTime);
  const speed = segment.speed === undefined ? {} : { speed: segment.speed };
  const left: VideoSegment = { id: crypto.randomUUID(), startTime, endTime: cut, ...speed };
  const right: VideoSegment = { id: crypto.randomUUID(), startTime: cut, endTime, ...speed };
  if (!isSourceBound(segment)) return [left, right];

  const source = isFiniteNumber(segment.sourceIndex) ? { sourceIndex: segment.sourceIndex } : {};
  const sourceCut = getSegmentSourceTimeAtTimelineTime(segment, cut);
  const sourceTimelineStartTime = getSegmentSourceTimelineStartTime(segment);
  return [
    {
      ...left,
      ...source,
      sourceStartTime: getSegmentSourceStartTime(segment),
      sourceEndTime: sourceCut,
      sourceTimelineStartTime,
    },
    {
      ...right,
      ...source,
      sourceStartTime: sourceCut,
      sourceEndTime: getSegmentSourceEndTime(segment),
      sourceTimelineStartTime: sourceTimelineStartTime + (cut - startTime),
    },
  ];
};

/** The segment with new bounds; the media it reads moves along with them. */
export const applySegmentBoundsPreservingSource = (
  segment: VideoSegment,
  { startTime, endTime }: Pick<VideoSegment, 'startTime' | 'endTime'>,
): VideoSegment => {
  if (!isSourceBound(segment)) return { ...segment, startTime, endTime };
  const shift = startTime - segment.startTime;
  const sourceStart = getSegmentSourceStartTime(segment) + shift;
  const sourceEnd = getSegmentSourceEndTime(segment) + (endTime - segment.endTime);
  return {
    ...segment,
    startTime,
    endTime,
    sourceStartTime: Math.min(sourceStart, sourceEnd),
    sourceEndTime: Math.max(sourceStart, sourceEnd),
    sourceTimelineStartTime: getSegmentSourceTimelineStartTime(segment) + shift,
  };
};
