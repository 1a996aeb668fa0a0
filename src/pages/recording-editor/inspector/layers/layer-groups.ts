import type { RecordingTime, VideoTime } from '#contracts/base/time-axes';
import { rememberFor } from '#render-model/base/remember';
import { sortByStartTime } from '#render-model/timeline/segment-sources';
import type { OutputRange, TimeMaps } from '#render-model/timeline/time-maps';
import type { Span } from '#render-model/timeline/timeline-spans';
import { getSegmentSourceTimelineRange, spansOverlap } from '#render-model/timeline/timeline-time';
import { derive, getTimeMaps } from '../../document/derived';
import { OVERLAY_KINDS, type OverlayKind } from '../../document/overlay-edits';

export type LayerKind = 'segment' | 'transition' | 'scene' | 'zoom' | 'audio' | 'camera' | OverlayKind;

/** A block of the timeline, with its place in the finished video. */
export interface Layer extends OutputRange {
  kind: LayerKind;
  id: string;
  /** Overlays of a segment. */
  children?: Layer[];
}

const toLayer = (
  maps: TimeMaps,
  kind: LayerKind,
  { id, startTime, endTime }: Span<VideoTime> & { id: string },
): Layer => ({
  kind,
  id,
  ...maps.mapSourceRangeToTimelineRange(startTime, endTime),
});

const getFootage = rememberFor(({ sortedSegments }: TimeMaps) =>
  sortedSegments.map((segment) => {
    const { startTime, endTime } = getSegmentSourceTimelineRange(segment);
    return { startTime, endTime, toVideoTime: segment.startTime - startTime };
  }),
);

/** Returns the time from the first to the last frame of the finished video that shows this part of the recording. */
function mapRecordingRange(maps: TimeMaps, { startTime, endTime }: Span<RecordingTime>): OutputRange {
  const shown = getFootage(maps).filter((footage) => footage.endTime > startTime && footage.startTime < endTime);
  const [first, last] = [shown[0], shown.at(-1)];
  if (!first || !last) return maps.mapSourceRangeToTimelineRange(0, 0);
  return maps.mapSourceRangeToTimelineRange(
    Math.max(startTime, first.startTime) + first.toVideoTime,
    Math.min(endTime, last.endTime) + last.toVideoTime,
  );
}

/**
 * Lists title cards and segments in the order of play. Each overlay is listed under the first segment that it covers.
 */
const listVideoLayers = derive(
  ['videoSegments', 'fillerBlocks', 'blurOverlays', 'imageOverlays', 'textOverlays'],
  (pieces) => {
    const maps = getTimeMaps(pieces);
    const { sortedSegments, validFillerBlocks, fillerTimelineRangesById } = maps;
    const segments = sortedSegments.map((segment) => ({
      ...toLayer(maps, 'segment', segment),
      children: [] as Layer[],
    }));
    for (const kind of OVERLAY_KINDS) {
      for (const overlay of sortByStartTime<Span<VideoTime> & { id: string }>(pieces[`${kind}Overlays`])) {
        const covered = sortedSegments.filter((segment) => spansOverlap(segment, overlay));
        const [first, last] = [covered[0], covered.at(-1)];
        if (!first || !last) continue;
        // Leaves out the ends of a blur beyond its clip, where the blur waits for footage that was trimmed away.
        const startTime = Math.max(overlay.startTime, first.startTime);
        const endTime = Math.min(overlay.endTime, last.endTime);
        segments[sortedSegments.indexOf(first)]!.children.push(toLayer(maps, kind, { ...overlay, startTime, endTime }));
      }
    }
    const cardsIn = (slot: number) =>
      validFillerBlocks
        .filter(({ sequenceIndex }) => sequenceIndex === slot)
        .map(
          ({ id }): Layer => ({
            kind: slot > 0 && slot < segments.length ? 'transition' : 'scene',
            id,
            ...fillerTimelineRangesById[id]!,
          }),
        );
    return [...segments.flatMap((segment, slot): Layer[] => [...cardsIn(slot), segment]), ...cardsIn(segments.length)];
  },
);

const listZoomLayers = derive(['videoSegments', 'fillerBlocks', 'zoomPoints'], (pieces) =>
  sortByStartTime(pieces.zoomPoints).map(
    (zoom): Layer => ({ kind: 'zoom', id: zoom.id, ...mapRecordingRange(getTimeMaps(pieces), zoom) }),
  ),
);

const listAudioLayers = derive(
  [
    'videoSegments',
    'fillerBlocks',
    'voiceoverSegments',
    'hasRecordedAudio',
    'audioTrackEnabled',
    'deletedVideoAudioSegmentIds',
  ],
  (pieces): Layer[] => {
    const maps = getTimeMaps(pieces);
    // Keeps the times of voiceovers, which are those of the finished video already.
    const voiceovers = sortByStartTime(pieces.voiceoverSegments).map(
      ({ id, startTime, endTime }): Layer => ({ kind: 'audio', id, timelineStart: startTime, timelineEnd: endTime }),
    );
    if (!pieces.audioTrackEnabled) return [];
    if (voiceovers.length > 0 || !pieces.hasRecordedAudio) return voiceovers;
    const kept = maps.sortedSegments.filter(({ id }) => !pieces.deletedVideoAudioSegmentIds.includes(id));
    return kept.map((segment) => toLayer(maps, 'audio', segment));
  },
);

const listCameraLayers = derive(['videoSegments', 'fillerBlocks', 'cameraSegments'], (pieces) =>
  sortByStartTime(pieces.cameraSegments).map((camera) => toLayer(getTimeMaps(pieces), 'camera', camera)),
);

/** Functions that list the layers of each track. They return the same list until the track changes. */
export const LAYERS_OF_TRACK = {
  video: listVideoLayers,
  zoom: listZoomLayers,
  audio: listAudioLayers,
  camera: listCameraLayers,
};
