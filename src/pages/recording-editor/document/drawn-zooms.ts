import type { ZoomPoint } from '#contracts/project/zoom-point';
import type { Span } from '#render-model/timeline/timeline-spans';
import { spansOverlap } from '#render-model/timeline/timeline-time';
import { derive } from './derived';
import { isSameList, merge } from './pieces';
import { getFootageSpans } from './zoom-edits';

/** Time that the view needs for zooming in or out without a rush. */
const CALM_SECONDS = 1;

const isShort = ({ startTime, endTime }: Span) => endTime - startTime < CALM_SECONDS;

/** Divides a zoom at the cuts inside it. Each piece holds its view into the next one. */
function divideAtCuts(zoom: ZoomPoint, spans: readonly Span[]): ZoomPoint | ZoomPoint[] {
  const pieces = spans
    .filter((span) => spansOverlap(span, zoom))
    .map((span) => ({
      startTime: Math.max(zoom.startTime, span.startTime),
      endTime: Math.min(zoom.endTime, span.endTime),
    }));
  if (pieces.length < 2) return zoom;
  if (!pieces.every(isShort)) {
    // Leaves out a short piece in which the view would have to zoom in or out.
    if (zoom.startTime > 0 && isShort(pieces[0]!)) pieces.shift();
    if (!zoom.holdZoom && isShort(pieces.at(-1)!)) pieces.pop();
  }
  return pieces.map((piece, index) =>
    merge(zoom, { ...piece, id: `${zoom.id}-${index}`, ...(index < pieces.length - 1 && { holdZoom: true }) }),
  );
}

const isEqual = (a: ZoomPoint, b: ZoomPoint) => merge(a, b) === a && merge(b, a) === b;

/**
 * Returns the zooms as they are drawn. The view follows the times of the recording, which jump at a cut, so a zoom over
 * cuts is drawn in pieces.
 */
export const getDrawnZooms = derive(
  ['zoomPoints', 'videoSegments', 'fillerBlocks'],
  (pieces): readonly ZoomPoint[] => {
    const spans = getFootageSpans(pieces);
    const drawn = pieces.zoomPoints.flatMap((zoom) => divideAtCuts(zoom, spans));
    return isSameList(drawn, pieces.zoomPoints) ? pieces.zoomPoints : drawn;
  },
  (a, b) => a.length === b.length && a.every((zoom, index) => isEqual(zoom, b[index]!)),
);
