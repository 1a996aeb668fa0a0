import type { OutputTime, SourceTime, VideoTime } from '#contracts/base/time-axes';
import type { FillerBlock } from '#contracts/project/filler-block';
import type { VideoSegment } from '#contracts/project/video-segment';
import { getSegmentSourceIndex, getSegmentSourceStartTime } from '#render-model/timeline/segment-sources';
import type { OutputRange, TimeMaps } from '#render-model/timeline/time-maps';
import { getFillerFadeSeconds } from '#render-model/title-cards/title-card-transition';
import type { PreviewInputs } from '../preview-inputs';
import type { MediaTarget } from './media-pair';

/** Times this close together are the same boundary. */
export const BOUNDARY_SECONDS = 0.002;
/** The frame at a segment's very end is the first one that was cut away, so its last picture is taken this much earlier. */
const LAST_PICTURE_SECONDS = 0.001;
/**
 * Media counts in microseconds: the exact time of a frame can be rounded into the frame before it. An element's clock
 * ticks in tenths of a millisecond, so this also lies between two ticks: a seek to the very time at which an element was
 * paused is left out, and what it shows then may be the next frame.
 */
export const INTO_FRAME_SECONDS = 0.00015;

export interface FillerTimelinePosition {
  filler: FillerBlock;
  offsetSeconds: number;
}

/** A moment of the finished video, as the preview shows it. */
export interface PreviewPosition {
  /** The segment whose picture shows, also behind a title card. */
  segment: VideoSegment;
  /** The moment of that picture. */
  time: VideoTime;
  card: FillerTimelinePosition | null;
}

/** The title cards of one slot, taken together. */
export interface FillerSlotInfo extends OutputRange {
  sequenceIndex: number;
  /** Where the playhead's video time stands while they show. */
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

/** The very end of a card still belongs to it when nothing follows. */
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

/** A card enters over the last picture before its slot and leaves over the first one after it. */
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

/** Outside every segment it gives the media that a trim would bring back there. */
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

export function getVideoTarget({ document, proxyUrls }: PreviewInputs, position: PreviewPosition): MediaTarget {
  const index = getSegmentSourceIndex(position.segment, document.videoSources.length);
  return {
    url: proxyUrls[index] ?? document.videoSources[index] ?? '',
    time: getSourceTime(position) + INTO_FRAME_SECONDS,
  };
}
