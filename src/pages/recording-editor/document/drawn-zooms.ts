import type { ZoomPoint } from '#contracts/project/zoom-point';
import { rememberFor } from '#render-model/base/remember';
import { sortByStartTime } from '#render-model/timeline/segment-sources';
import { findOverlapping, type Span } from '#render-model/timeline/timeline-spans';
import { OLDER_TRANSITION_SECONDS } from '#render-model/zoom/zoom-plan';
import { DEFAULT_ZOOM_TRANSITION_SECONDS } from '#render-model/zoom/zoom-settings';
import { derive } from './derived';
import { getSeconds, isSameList, merge } from './pieces';
import { getFootageSpans } from './zoom-edits';

/** Shortest piece at an end of a zoom. In a shorter one, the view would have to zoom in or out in a rush. */
const CALM_SECONDS = 0.6;

const isShort = (part: Span) => getSeconds(part) < CALM_SECONDS;

/**
 * Returns the length that a last piece needs for following the cursor before it zooms out. Zooms of older projects have
 * a time for each, of which zooming out would get only the rest.
 */
const getFollowingSeconds = ({ animationDuration, easeInDuration, easeOutDuration }: ZoomPoint): number =>
  animationDuration === undefined
    ? (easeInDuration ?? OLDER_TRANSITION_SECONDS) + (easeOutDuration ?? OLDER_TRANSITION_SECONDS)
    : (animationDuration ?? DEFAULT_ZOOM_TRANSITION_SECONDS);

/** Lets the view zoom out during the whole piece, from where the piece before has held it. */
const zoomOutOver = (piece: ZoomPoint): ZoomPoint =>
  merge(piece, { zoomLevel: 1, animationDuration: undefined, easeInDuration: getSeconds(piece), easeOutDuration: 0 });

/** Caches the pieces of each zoom, so that they stay the same objects after edits elsewhere in the video. */
const getKnownPieces = rememberFor((_: ZoomPoint) => ({ times: '', pieces: [] as readonly ZoomPoint[] }));

/** Divides a zoom at the cuts inside it. Each piece holds its view into the next one. */
function divideAtCuts(zoom: ZoomPoint, spans: readonly Span[]): ZoomPoint | readonly ZoomPoint[] {
  const parts = findOverlapping(spans, zoom).map((span) => ({
    startTime: Math.max(zoom.startTime, span.startTime),
    endTime: Math.min(zoom.endTime, span.endTime),
  }));
  if (parts.length < 2) return zoom;
  if (!parts.every(isShort)) {
    if (zoom.startTime > 0) while (isShort(parts[0]!)) parts.shift();
    if (!zoom.holdZoom) while (isShort(parts.at(-1)!)) parts.pop();
  }
  const known = getKnownPieces(zoom);
  const times = parts.map(({ startTime, endTime }) => `${startTime}-${endTime}`).join();
  if (times !== known.times) {
    known.times = times;
    known.pieces = parts.map((part, index) => {
      const piece = merge(zoom, { ...part, id: `${zoom.id}-${index}` });
      if (index < parts.length - 1) return merge(piece, { holdZoom: true });
      const isOnlyWayOut = index > 0 && !zoom.holdZoom && getSeconds(part) < getFollowingSeconds(zoom);
      return isOnlyWayOut ? zoomOutOver(piece) : piece;
    });
  }
  return known.pieces;
}

/**
 * Returns the zooms as they are drawn. The view follows the times of the recording, which jump at a cut, so a zoom over
 * cuts is drawn in pieces.
 */
export const getDrawnZooms = derive(
  ['zoomPoints', 'videoSegments', 'fillerBlocks'],
  (pieces): readonly ZoomPoint[] => {
    const spans = sortByStartTime(getFootageSpans(pieces));
    const drawn = pieces.zoomPoints.flatMap((zoom) => divideAtCuts(zoom, spans));
    return isSameList(drawn, pieces.zoomPoints) ? pieces.zoomPoints : drawn;
  },
  isSameList,
);
