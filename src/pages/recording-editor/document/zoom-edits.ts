import type { Patch } from '#contracts/base/patch';
import type { RecordingTime } from '#contracts/base/time-axes';
import type { ZoomPoint } from '#contracts/project/zoom-point';
import { clamp } from '#render-model/base/numbers';
import { isValidCrop } from '#render-model/frame/canvas-crop';
import { sortByStartTime } from '#render-model/timeline/segment-sources';
import { getSourceSpansBetweenFillers, type Span } from '#render-model/timeline/timeline-spans';
import { spansOverlap, TIME_TOLERANCE_SECONDS } from '#render-model/timeline/timeline-time';
import {
  clampZoomLevel,
  MAX_AUTO_ZOOM_EDGE_PADDING_PX,
  resolveAutoZoomEdgePaddingPx,
  resolveAutoZoomSnapToVideoEdge,
} from '#render-model/zoom/zoom-settings';
import { derive, getPlaybackCursorData, getTimeMaps } from './derived';
import { changeById, changeEach, findById, merge, overlapsAny, removeById } from './pieces';
import type { Edit, RecordingProjectState as Project } from './recording-project';
import { type SuggestedZoom, suggestZoomsFromCursorData } from './suggested-zooms';

const HOLD_TO_END_SECONDS = 0.1;
const HOLD_TO_NEXT_SECONDS = 0.75;

/** Returns the parts of the recording that play without a cut or a title card. */
export const getFootageSpans = derive(['videoSegments', 'fillerBlocks'], (pieces) => {
  const { sortedSegments, validFillerBlocks } = getTimeMaps(pieces);
  return getSourceSpansBetweenFillers(sortedSegments, validFillerBlocks);
});

/**
 * Returns the zooms that can stay zoomed in at their end, because the next zoom or the end of the recording follows at
 * once.
 */
function findHoldablePoints(document: Project, points: readonly ZoomPoint[]): Set<ZoomPoint> {
  const { zoomDuration } = getTimeMaps(document);
  return new Set(
    sortByStartTime(points).filter(
      ({ endTime }, index, ordered) =>
        Math.abs(zoomDuration - endTime) <= HOLD_TO_END_SECONDS ||
        (ordered[index + 1]?.startTime ?? Number.POSITIVE_INFINITY) - endTime <= HOLD_TO_NEXT_SECONDS,
    ),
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

/** Limits zooms that contain a cut or a title card to their largest part. */
export const keepZoomsInFootage: Edit = (document) => {
  const spans = getFootageSpans(document);
  const clip = (point: ZoomPoint) => {
    let startTime = 0;
    let endTime = 0;
    for (const span of spans) {
      const start = Math.max(point.startTime, span.startTime);
      const end = Math.min(point.endTime, span.endTime);
      if (end - start <= endTime - startTime + TIME_TOLERANCE_SECONDS) continue;
      if (start === point.startTime && end === point.endTime) return point;
      startTime = start;
      endTime = end;
    }
    return endTime > startTime ? merge(point, { startTime, endTime }) : null;
  };
  return withZoomPoints(document, changeEach(document.zoomPoints, clip));
};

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
