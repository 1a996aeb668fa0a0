import type { OutputTime, SourceTime, VideoTime } from '#contracts/base/time-axes';
import type { FillerBlock } from '#contracts/project/filler-block';
import type { VideoSegment } from '#contracts/project/video-segment';
import { clamp } from '#render-model/base/numbers';
import {
  getSegmentSourceEndTime,
  getSegmentSourceIndex,
  getSegmentSourceStartTime,
} from '#render-model/timeline/segment-sources';
import type { OutputRange, TimeMaps } from '#render-model/timeline/time-maps';
import { getFillerFadeSeconds } from '#render-model/title-cards/title-card-transition';
import type { PreviewInputs } from '../preview-inputs';
import type { MediaTarget } from './media-pair';

/** Times that differ by less belong to the same boundary between segments. */
export const BOUNDARY_SECONDS = 0.002;
/** Distance of a segment's last picture from its end. The frame at the very end is the first one that was cut away. */
const LAST_PICTURE_SECONDS = 0.001;
/**
 * Distance from a frame's start at which the frame is sought. The exact start can be rounded into the previous frame.
 * The distance also lies between two ticks of an element's clock, which are 0.1 ms apart: a seek to exactly the time of
 * a pause does nothing, although the element may already show the next frame.
 */
export const INTO_FRAME_SECONDS = 0.00015;

/** How much earlier or later than in its video a frame can begin in a playback proxy: half a frame. */
const PROXY_ERROR_SECONDS = 1 / 60;

/** Time by which the first picture of a clip can begin before the clip, which was cut between two pictures. */
const LONGEST_PICTURE_SECONDS = 0.1;

export interface FillerTimelinePosition {
  filler: FillerBlock;
  offsetSeconds: number;
}

/** A moment of the finished video, as the preview shows it. */
export interface PreviewPosition {
  /** Segment whose picture is visible, also behind a title card. */
  segment: VideoSegment;
  /** Video time of the segment's picture. */
  time: VideoTime;
  card: FillerTimelinePosition | null;
}

/** All title cards between two segments, taken together. */
export interface FillerSlotInfo extends OutputRange {
  sequenceIndex: number;
  /** Video time of the playhead during the title cards. */
  boundaryVideoTime: VideoTime;
}

export function getFillerSlotInfo(maps: TimeMaps, sequenceIndex: number): FillerSlotInfo | null {
  const ranges = maps.validFillerBlocks
    .filter((card) => card.sequenceIndex === sequenceIndex)
    .map(({ id }) => maps.fillerTimelineRangesById[id]!);
  const boundaryVideoTime = maps.sortedSegments[sequenceIndex - 1]?.endTime ?? maps.sortedSegments[0]?.startTime;
  if (!ranges[0] || boundaryVideoTime === undefined) return null;
  const { timelineStart } = ranges[0];
  return { sequenceIndex, boundaryVideoTime, timelineStart, timelineEnd: ranges.at(-1)!.timelineEnd };
}

/** Returns the title card at an output time. The very end of a card still belongs to it if nothing follows. */
function findFillerAtTimelineTime(maps: TimeMaps, timelineTime: OutputTime): FillerTimelinePosition | null {
  const filler = maps.getFillerAtTimelineTime(Math.min(timelineTime, maps.effectiveDuration - LAST_PICTURE_SECONDS));
  if (!filler) return null;
  return {
    filler,
    offsetSeconds: timelineTime - maps.fillerTimelineRangesById[filler.id]!.timelineStart,
  };
}

const getLastPictureTime = ({ startTime, endTime }: VideoSegment): VideoTime =>
  Math.max(startTime, endTime - LAST_PICTURE_SECONDS);

export const atEndOf = (segment: VideoSegment): PreviewPosition => ({
  segment,
  time: getLastPictureTime(segment),
  card: null,
});

export const atStartOf = (segment: VideoSegment): PreviewPosition => ({ segment, time: segment.startTime, card: null });

/**
 * Returns the position on a title card. Behind the card, the preview shows the last picture of the clip before, or the
 * first of the next clip once the card fades out.
 */
export function locateCard(maps: TimeMaps, timelineTime: OutputTime): PreviewPosition | null {
  const card = findFillerAtTimelineTime(maps, timelineTime);
  if (!card) return null;
  const { sequenceIndex, duration, animationDuration } = card.filler;
  const [before, after] = [maps.sortedSegments[sequenceIndex - 1], maps.sortedSegments[sequenceIndex]];
  const secondsLeft = (getFillerSlotInfo(maps, sequenceIndex)?.timelineEnd ?? 0) - timelineTime;
  const isLeaving = secondsLeft <= getFillerFadeSeconds(duration, animationDuration);
  if (after && (isLeaving || !before)) return { ...atStartOf(after), card };
  return before ? { ...atEndOf(before), card } : null;
}

/**
 * Returns the position at a video time. Outside all segments, this is in the hidden footage that a trim would restore
 * there.
 */
export function locateTime(maps: TimeMaps, time: VideoTime, trimmedSegmentId: string | null): PreviewPosition | null {
  const segments = maps.sortedSegments;
  const holder = segments.findLast(
    ({ startTime, endTime }) => time >= startTime - INTO_FRAME_SECONDS && time <= endTime + BOUNDARY_SECONDS,
  );
  if (holder) {
    return {
      segment: holder,
      time: Math.max(holder.startTime, Math.min(time, getLastPictureTime(holder))),
      card: null,
    };
  }
  const distanceOf = ({ startTime, endTime }: VideoSegment) => Math.max(startTime - time, time - endTime);
  const segment =
    segments.find(({ id }) => id === trimmedSegmentId) ?? segments.toSorted((a, b) => distanceOf(a) - distanceOf(b))[0];
  return segment ? { segment, time, card: null } : null;
}

export const getSourceTime = ({ segment, time }: PreviewPosition): SourceTime =>
  Math.max(0, getSegmentSourceStartTime(segment) + time - segment.startTime);

/** Moves a time away from the ends of a segment, where a proxy can still show a frame that was cut away. */
function keepInsideProxy(segment: VideoSegment, time: SourceTime): SourceTime {
  const [start, end] = [getSegmentSourceStartTime(segment), getSegmentSourceEndTime(segment)];
  // A trim also shows footage outside the segment.
  return time < start || time > end ? time : clamp(time, start + PROXY_ERROR_SECONDS, end - PROXY_ERROR_SECONDS);
}

/** Returns where the picture at a position is in the recorded video. */
export function getOriginalTarget(
  { document: { videoSources } }: PreviewInputs,
  position: PreviewPosition,
): MediaTarget {
  return {
    url: videoSources[getSegmentSourceIndex(position.segment, videoSources.length)] ?? '',
    time: getSourceTime(position) + INTO_FRAME_SECONDS,
  };
}

/** Returns where the picture at a position is in the file to play, which is the proxy if there is one. */
export function getVideoTarget(inputs: PreviewInputs, position: PreviewPosition): MediaTarget {
  const url = inputs.proxyUrls[getSegmentSourceIndex(position.segment, inputs.document.videoSources.length)];
  if (!url) return getOriginalTarget(inputs, position);
  return { url, time: keepInsideProxy(position.segment, getSourceTime(position)) + INTO_FRAME_SECONDS };
}

/** Returns the video time at which a picture of a file is shown. Null if it was cut out. */
export function findPictureTime(inputs: PreviewInputs, url: string | null, time: SourceTime): VideoTime | null {
  const segment = inputs.maps.sortedSegments.find(
    (each) =>
      time > getSegmentSourceStartTime(each) - LONGEST_PICTURE_SECONDS &&
      time < getSegmentSourceEndTime(each) &&
      [getVideoTarget, getOriginalTarget].some((getTarget) => getTarget(inputs, atStartOf(each)).url === url),
  );
  return segment ? segment.startTime + Math.max(0, time - getSegmentSourceStartTime(segment)) : null;
}
