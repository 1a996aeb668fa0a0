import type { Patch } from '#contracts/base/patch';
import type { RecordingTime } from '#contracts/base/time-axes';
import type { FillerBlock } from '#contracts/project/filler-block';
import type { ZoomPoint } from '#contracts/project/zoom-point';
import { clamp } from '#render-model/base/numbers';
import { isValidCrop } from '#render-model/frame/canvas-crop';
import { createFootageMap, divideIntoStretches } from '#render-model/timeline/footage-map';
import { getSegmentSourceTimelineStartTime, sortByStartTime } from '#render-model/timeline/segment-sources';
import { getSourceSpansBetweenFillers, type Span } from '#render-model/timeline/timeline-spans';
import { getSegmentSourceTimelineRange, spansOverlap } from '#render-model/timeline/timeline-time';
import {
  clampZoomLevel,
  MAX_AUTO_ZOOM_EDGE_PADDING_PX,
  resolveAutoZoomEdgePaddingPx,
  resolveAutoZoomSnapToVideoEdge,
} from '#render-model/zoom/zoom-settings';
import { derive, getPlaybackCursorData, getTimeMaps } from './derived';
import {
  changeById,
  changeEach,
  findById,
  getSeconds,
  isSameList,
  isSameSpan,
  merge,
  overlapsAny,
  removeById,
} from './pieces';
import type { Edit, RecordingProjectState as Project } from './recording-project';
import { type SuggestedZoom, suggestZoomsFromCursorData } from './suggested-zooms';

const HOLD_TO_END_SECONDS = 0.1;
const HOLD_TO_NEXT_SECONDS = 0.75;
/** A shorter part is left out when a zoom is divided. */
const SHORTEST_PART_SECONDS = 1;
/** An edit of the footage deletes a zoom if it leaves less than this, and less than half of the zoom. */
const SHORTEST_REST_SECONDS = 1.5;

type Footage = Pick<Project, 'videoSegments' | 'fillerBlocks'>;

/** Returns the parts of the recording that play without a cut or a title card. */
export const getFootageSpans = derive(['videoSegments', 'fillerBlocks'], (pieces) => {
  const { sortedSegments, validFillerBlocks } = getTimeMaps(pieces);
  return getSourceSpansBetweenFillers(sortedSegments, validFillerBlocks);
});

/**
 * Counts seconds of footage for zooms. Their borders are title cards, and the places where the next clip isn't the one
 * that follows in the recording, because a clip was moved.
 */
function countFootage(document: Footage, cards: readonly FillerBlock[]) {
  const { sortedSegments } = getTimeMaps(document);
  const recorded = sortedSegments.toSorted(
    (a, b) => getSegmentSourceTimelineStartTime(a) - getSegmentSourceTimelineStartTime(b),
  );
  const followers = new Map(recorded.map((segment, index) => [segment, recorded[index + 1]]));
  return createFootageMap(
    divideIntoStretches(
      sortedSegments,
      cards,
      getSegmentSourceTimelineRange,
      (before, after) => followers.get(before) !== after,
    ),
  );
}

export const getZoomFootage = derive(['videoSegments', 'fillerBlocks'], (pieces) =>
  countFootage(pieces, getTimeMaps(pieces).validFillerBlocks),
);

/** Counts footage without borders at title cards, because a zoom can hold its view until after a title card. */
const getHeldFootage = derive(['videoSegments', 'fillerBlocks'], (pieces) => countFootage(pieces, []));

/**
 * Returns the zooms that can stay zoomed in at their end, because the next zoom or the end of the recording follows at
 * once.
 */
function findHoldablePoints(document: Project, points: readonly ZoomPoint[]): Set<ZoomPoint> {
  const { stretches, findParts } = getHeldFootage(document);
  const { zoomDuration } = getTimeMaps(document);
  const ordered = sortByStartTime(points).map((point) => ({ point, parts: findParts(point) }));
  return new Set(
    ordered
      .filter(({ point, parts }, index) => {
        const [end, next] = [parts.at(-1), ordered[index + 1]];
        if (!end) return false;
        // Without a next zoom, the view would be held over everything that was recorded later, also over a clip that was
        // moved in front of this zoom.
        if (!next) {
          const secondsAfter = Math.max(zoomDuration - point.endTime, stretches.at(-1)!.endTime - end.endTime);
          return secondsAfter <= HOLD_TO_END_SECONDS;
        }
        const [start] = next.parts;
        return start?.stretch === end.stretch && start.startTime - end.endTime <= HOLD_TO_NEXT_SECONDS;
      })
      .map(({ point }) => point),
  );
}

export const canHoldZoom = (document: Project, point: ZoomPoint): boolean =>
  findHoldablePoints(document, document.zoomPoints).has(point);

/**
 * Stores zooms. A zoom that is followed by another at once, or by the end, stays zoomed in, unless the user has turned
 * that off.
 */
function withZoomPoints(document: Project, points: readonly ZoomPoint[]): Project {
  const holding = findHoldablePoints(document, points);
  const zoomPoints = changeEach(points, (point) =>
    point.holdZoom === false ? point : merge(point, { holdZoom: holding.has(point) || undefined }),
  );
  return merge(document, { zoomPoints });
}

/**
 * Lets the zooms of an older project go on zooming out at a long cut. Earlier versions counted what was cut out between
 * two zooms, and therefore didn't hold the first one.
 */
export function keepZoomOutsAtCuts(document: Project): Project {
  const holdable = findHoldablePoints(document, document.zoomPoints);
  const ordered = sortByStartTime(document.zoomPoints);
  const isFarFromNext = (zoom: ZoomPoint) => {
    const next = ordered[ordered.indexOf(zoom) + 1];
    return next !== undefined && next.startTime - zoom.endTime > HOLD_TO_NEXT_SECONDS;
  };
  const zoomPoints = changeEach(document.zoomPoints, (zoom) =>
    zoom.holdZoom === undefined && holdable.has(zoom) && isFarFromNext(zoom) ? { ...zoom, holdZoom: false } : zoom,
  );
  return merge(document, { zoomPoints });
}

/** Creates a zoom on the centre of the video, with the project's settings for new zooms. */
export const createZoomPoint = (
  { zoomPresetSettings: preset, settings }: Project,
  { startTime, endTime }: Span<RecordingTime>,
): ZoomPoint => ({
  id: crypto.randomUUID(),
  startTime,
  endTime,
  centerX: 0.5,
  centerY: 0.5,
  zoomLevel: clampZoomLevel(preset.zoomLevel),
  animationDuration: preset.animationDuration,
  mode: preset.mode,
  zoomPositionMode: 'video-based',
  snapToVideoEdge: resolveAutoZoomSnapToVideoEdge(preset),
  snapToVideoEdgePadding: resolveAutoZoomEdgePaddingPx(preset, settings.video.borderRadius),
});

const fits = (document: Project, point: ZoomPoint) =>
  point.endTime > point.startTime &&
  getFootageSpans(document).some((span) => spansOverlap(span, point)) &&
  !overlapsAny(point, document.zoomPoints, point.id);

export const addZoom = (document: Project, point: ZoomPoint): Project =>
  fits(document, point) ? withZoomPoints(document, [...document.zoomPoints, point]) : document;

/** Changes a zoom, unless it would then overlap another one. */
export function updateZoom(document: Project, id: string, patch: Patch<ZoomPoint>): Project {
  const point = findById(document.zoomPoints, id);
  if (!point) return document;
  const { centerX, centerY, zoomLevel, snapToVideoEdgePadding: padding } = patch;
  const updated = merge(point, {
    ...patch,
    ...(centerX !== undefined && { centerX: clamp(centerX, 0, 1) }),
    ...(centerY !== undefined && { centerY: clamp(centerY, 0, 1) }),
    ...(zoomLevel !== undefined && { zoomLevel: clampZoomLevel(zoomLevel) }),
    ...(padding !== undefined && {
      snapToVideoEdgePadding: clamp(padding, -MAX_AUTO_ZOOM_EDGE_PADDING_PX, MAX_AUTO_ZOOM_EDGE_PADDING_PX),
    }),
  });
  if (!fits(document, updated)) return document;
  return withZoomPoints(
    document,
    changeById(document.zoomPoints, id, () => updated),
  );
}

export const removeZoom = (document: Project, id: string): Project =>
  withZoomPoints(document, removeById(document.zoomPoints, id));

/**
 * Lets zooms begin and end in footage, and divides them at title cards and where a clip was moved. Deletes a zoom of
 * which an edit of the footage leaves only a short rest. The cuts inside a zoom count as part of it, because their
 * footage may be recovered.
 */
export function keepZoomsInFootage(document: Project, previous: Project): Project {
  const { findParts, toTime } = getZoomFootage(document);
  const isFootageEdit = document.zoomPoints === previous.zoomPoints;
  const zoomPoints = document.zoomPoints.flatMap((zoom) => {
    const parts = findParts(zoom);
    const secondsLeft = parts.reduce((sum, part) => sum + getSeconds(toTime(part)), 0);
    const isRest = secondsLeft < Math.min(SHORTEST_REST_SECONDS, getSeconds(zoom) / 2);
    // Keeps the rest of a held zoom, without which the view would zoom out for a moment before the next zoom.
    if (isFootageEdit && isRest && !zoom.holdZoom) return [];
    const long = parts.filter((part) => getSeconds(part) >= SHORTEST_PART_SECONDS);
    return (long.length > 0 ? long : parts).map((part, index, { length }) => {
      const range = toTime(part);
      return merge(zoom, {
        ...(index > 0 && { id: crypto.randomUUID() }),
        ...(!isSameSpan(range, zoom) && range),
        // Only the last part ends where the user may have wanted the view to zoom out.
        ...(index < length - 1 && { holdZoom: undefined }),
      });
    });
  });
  return withZoomPoints(document, isSameList(zoomPoints, document.zoomPoints) ? document.zoomPoints : zoomPoints);
}

/**
 * Returns the suggested zooms. Reads the whole cursor track, so it should run only when the page is idle or on a
 * command.
 */
export const getSuggestedZooms = derive(
  ['cursorData', 'videoSegments', 'fillerBlocks', 'cropRegion'],
  (pieces): SuggestedZoom[] =>
    suggestZoomsFromCursorData(
      getPlaybackCursorData(pieces),
      getFootageSpans(pieces),
      isValidCrop(pieces.cropRegion) ? pieces.cropRegion : null,
    ),
);

/** Adds the suggested zooms to a project that has none. */
export const addSuggestedZooms: Edit = (document) => {
  const suggestions = document.zoomPoints.length === 0 ? getSuggestedZooms(document) : [];
  if (suggestions.length === 0) return document;
  return withZoomPoints(
    document,
    suggestions.map((zoom) => ({ ...createZoomPoint(document, zoom), zoomLevel: zoom.zoomLevel, mode: 'auto' })),
  );
};
