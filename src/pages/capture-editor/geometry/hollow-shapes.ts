/** Hollow shapes, whose empty inside can be dragged like their line. */
import type { Rectangle, Size } from '#contracts/base/geometry';
import type { ShapeOverlay } from '#contracts/project/capture-manifest';
import { isLineShape } from './line-geometry';

/** Difference in size, on the screen, from which on a shape lies on a picture instead of framing it. */
const SMALLEST_DIFFERENCE_PX = 24;

export const isHollowShape = (shape: ShapeOverlay): boolean =>
  !shape.fillColor && shape.kind !== 'numbered' && !isLineShape(shape);

const contains = (outer: Rectangle, inner: Rectangle): boolean =>
  outer.x <= inner.x &&
  outer.y <= inner.y &&
  inner.x + inner.width <= outer.x + outer.width &&
  inner.y + inner.height <= outer.y + outer.height;

/**
 * Returns the topmost picture on which a hollow shape lies, or undefined if it lies on the screenshot or frames a
 * picture. The frame's inside would otherwise take all presses on the picture.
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
        SMALLEST_DIFFERENCE_PX,
  );
