import type { RecordingTime, SourceTime, VideoTime } from '#contracts/base/time-axes';
import type { VideoSegment } from '#contracts/project/video-segment';
import { clamp, isFiniteNumber } from '../base/numbers';

export const isSourceBound = (segment: VideoSegment): boolean =>
  isFiniteNumber(segment.sourceIndex) ||
  isFiniteNumber(segment.sourceStartTime) ||
  isFiniteNumber(segment.sourceEndTime);

export const sortByStartTime = <Item extends { startTime: number }>(items: readonly Item[]): Item[] =>
  [...items].sort((a, b) => a.startTime - b.startTime);

/** Returns the index of a segment's video source. With a count, it is never beyond the last one. */
export const getSegmentSourceIndex = (segment: VideoSegment, sourceCount?: number): number => {
  const index = isFiniteNumber(segment.sourceIndex) ? Math.max(0, Math.trunc(segment.sourceIndex)) : 0;
  return isFiniteNumber(sourceCount) && sourceCount > 0 ? Math.min(index, sourceCount - 1) : index;
};

/**
 * Returns the indices of the sources that segments use. Other sources are only kept for Undo, and their files may be
 * gone.
 */
export const listPlayedSources = (segments: readonly VideoSegment[]): Set<number> =>
  new Set(segments.map((segment) => getSegmentSourceIndex(segment)));

export const getSegmentSourceStartTime = (segment: VideoSegment): SourceTime =>
  isFiniteNumber(segment.sourceStartTime) ? segment.sourceStartTime : (segment.startTime as number);

export const getSegmentSourceEndTime = (segment: VideoSegment): SourceTime =>
  isFiniteNumber(segment.sourceEndTime) ? segment.sourceEndTime : (segment.endTime as number);

/**
 * Returns where the segment's content starts in the recording. In these names, "source timeline" is the recording axis
 * and "timeline" the video axis.
 */
export const getSegmentSourceTimelineStartTime = (segment: VideoSegment): RecordingTime =>
  isFiniteNumber(segment.sourceTimelineStartTime) ? segment.sourceTimelineStartTime : (segment.startTime as number);

/** Returns how many seconds of media a segment plays, before its speed is applied. */
export const getSegmentSourceLength = (segment: VideoSegment): number =>
  Math.max(0, getSegmentSourceEndTime(segment) - getSegmentSourceStartTime(segment)) || 0;

export const getSegmentSourceTimeAtTimelineTime = (segment: VideoSegment, time: VideoTime): SourceTime =>
  Math.min(
    getSegmentSourceEndTime(segment),
    getSegmentSourceStartTime(segment) + Math.max(0, time - segment.startTime),
  );

/** Returns the recording time that a segment shows at a video time. */
export const getSegmentSourceTimelineTimeAtTimelineTime = (segment: VideoSegment, time: VideoTime): RecordingTime =>
  getSegmentSourceTimelineStartTime(segment) + clamp(time - segment.startTime, 0, getSegmentSourceLength(segment));

/** Splits a segment. The halves only have timing fields; the caller adds all others. */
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

/** Changes a segment's bounds and the range of media that it plays. */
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
