import type { Point, Size } from '#contracts/base/geometry';
import type { AnnotationDocument, AnnotationPoint } from '#contracts/capture/annotation-document';
import { distanceBetween, mix } from '#render-model/base/vectors';
import { isUnitPoint, toPixels } from '#shared/boxes/unit-geometry.ts';
import { CAPTURE_ANNOTATION_BRUSH } from '../document/capture-defaults';
import { createLayerId } from '../document/layers';

/** A stroke while the pen is down. The pen trails the pointer, which evens out the hand's tremor. */
export function beginFreehandStroke(start: Point, color: string, frame: Size) {
  const brush = CAPTURE_ANNOTATION_BRUSH;
  const id = createLayerId('stroke');
  const points: AnnotationPoint[] = [{ ...start, timestamp: 0 }];
  let target = start;
  let pen = start;

  /** Tells whether the stroke has grown. */
  function movePen(to: Point, elapsedMs: number): boolean {
    pen = to;
    const hasMoved = distanceBetween(toPixels(pen, frame), toPixels(points.at(-1)!, frame)) >= brush.minDistance;
    if (hasMoved) points.push({ ...pen, timestamp: elapsedMs });
    return hasMoved;
  }

  return {
    /** While the pointer is off the canvas, the stroke waits for it. */
    aimAt(point: Point) {
      if (isUnitPoint(point)) target = point;
    },

    /** One displayed frame. Tells whether the stroke has grown. */
    advance: (elapsedMs: number): boolean => movePen(mix(pen, target, brush.lerp), elapsedMs),

    /** The pen is still behind the pointer: a quick stroke would end before the place where it was lifted. */
    catchUp: (elapsedMs: number): boolean => movePen(target, elapsedMs),

    toDocument: (completedAt: number | null): AnnotationDocument => ({
      version: 1,
      coordinateSpace: 'video-normalized',
      brush,
      sourceWidth: frame.width,
      sourceHeight: frame.height,
      strokes: [{ id, color, points: [...points], startedAt: 0, completedAt }],
    }),
  };
}
