import type { Point, Size } from '#contracts/base/geometry';
import type { AnnotationDocument, AnnotationPoint } from '#contracts/capture/annotation-document';
import { distanceBetween, mix } from '#render-model/base/vectors';
import { isUnitPoint, toPixels } from '#shared/boxes/unit-geometry.ts';
import { CAPTURE_ANNOTATION_BRUSH } from '../document/capture-defaults';
import { createLayerId } from '../document/layers';

/** Starts a freehand stroke. The pen follows the pointer with a delay, which smooths out the tremor of the hand. */
export function beginFreehandStroke(start: Point, color: string, frame: Size) {
  const brush = CAPTURE_ANNOTATION_BRUSH;
  const id = createLayerId('stroke');
  const points: AnnotationPoint[] = [{ ...start, timestamp: 0 }];
  let target = start;
  let pen = start;

  /** Moves the pen and returns whether the stroke has grown. */
  function movePen(to: Point, elapsedMs: number): boolean {
    pen = to;
    const hasMoved = distanceBetween(toPixels(pen, frame), toPixels(points.at(-1)!, frame)) >= brush.minDistance;
    if (hasMoved) points.push({ ...pen, timestamp: elapsedMs });
    return hasMoved;
  }

  return {
    /** Sets the point that the pen approaches. While the pointer is off the canvas, the pen waits. */
    setTarget(point: Point) {
      if (isUnitPoint(point)) target = point;
    },

    /** Moves the pen by one displayed frame. Returns whether the stroke has grown. */
    advance: (elapsedMs: number): boolean => movePen(mix(pen, target, brush.lerp), elapsedMs),

    /** Moves the pen to the pointer. A quick stroke would otherwise end before the place where the pen was lifted. */
    moveToTarget: (elapsedMs: number): boolean => movePen(target, elapsedMs),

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
