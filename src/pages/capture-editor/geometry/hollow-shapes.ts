/** Hollow shapes, whose empty inside can be dragged like their line. */
import type { Rectangle, Size } from '#contracts/base/geometry';
import type { ShapeOverlay } from '#contracts/project/capture-manifest';
import { isLineShape } from './line-geometry';

/** Difference in size, in page pixels, below which a shape on a picture counts as the picture's frame. */
const FRAME_SLACK_PX = 24;

export const isHollowShape = (shape: ShapeOverlay): boolean =>
  !shape.fillColor && shape.kind !== 'numbered' && !isLineShape(shape);

const contains = (outer: Rectangle, inner: Rectangle): boolean =>
  outer.x <= inner.x &&
  outer.y <= inner.y &&
  inner.x + inner.width <= outer.x + outer.width &&
  inner.y + inner.height <= outer.y + outer.height;

/**
 * Returns the topmost image or blur on which a hollow shape lies. Returns undefined for a shape on the bare screenshot,
 * and for one that frames a picture, because the shape's inside would take all presses on that picture.
 */
export const findPictureUnder = <Picture extends Rectangle>(
  shape: ShapeOverlay,
  pictures: readonly Picture[],
  frame: Size,
): Picture | undefined =>
  pictures.findLast(
    (picture) =>
      contains(picture, shape) &&
      Math.max((picture.width - shape.width) * frame.width, (picture.height - shape.height) * frame.height) >=
        FRAME_SLACK_PX,
  );
