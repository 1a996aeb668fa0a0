import type { ZoomPoint } from '#contracts/project/zoom-point';
import { rememberFor } from '#render-model/base/remember';
import { sortByStartTime } from '#render-model/timeline/segment-sources';
import { findOverlapping, type Span } from '#render-model/timeline/timeline-spans';
import { derive } from './derived';
import { isSameList, merge } from './pieces';
import { getFootageSpans } from './zoom-edits';

/** Time that the view needs for zooming in or out without a rush. */
const CALM_SECONDS = 1;

const isShort = ({ startTime, endTime }: Span) => endTime - startTime < CALM_SECONDS;

/** Returns how many parts at the beginning last less than a second together. */
function countShort(parts: readonly Span[]): number {
  let seconds = 0;
  return parts.findIndex(({ startTime, endTime }) => {
    seconds += endTime - startTime;
    return seconds >= CALM_SECONDS;
  });
}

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
    // Leaves out short parts, in which the view would have to zoom in or out.
    if (zoom.startTime > 0) parts.splice(0, countShort(parts));
    if (!zoom.holdZoom) parts.splice(parts.length - countShort(parts.toReversed()));
  }
  const known = getKnownPieces(zoom);
  const times = parts.map(({ startTime, endTime }) => `${startTime}-${endTime}`).join();
  if (times !== known.times) {
    known.times = times;
    known.pieces = parts.map((part, index) =>
      merge(zoom, { ...part, id: `${zoom.id}-${index}`, ...(index < parts.length - 1 && { holdZoom: true }) }),
    );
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
