/** Points and rectangles as fractions of a canvas, a screenshot or a picture. */
import type { Point, Rectangle, Size } from '#contracts/base/geometry';
import { clamp } from '#render-model/base/numbers';
import { isValidCrop } from '#render-model/frame/canvas-crop';

export const clampUnit = (value: number): number => clamp(value, 0, 1);

export const clampPoint = ({ x, y }: Point): Point => ({ x: clampUnit(x), y: clampUnit(y) });

export const isUnitPoint = ({ x, y }: Point): boolean => x >= 0 && x <= 1 && y >= 0 && y <= 1;

export const addPoints = (a: Point, b: Point): Point => ({ x: a.x + b.x, y: a.y + b.y });

export const toPixels = ({ x, y }: Point, { width, height }: Size): Point => ({ x: x * width, y: y * height });

export const toFractions = ({ x, y }: Point, { width, height }: Size): Point => ({ x: x / width, y: y / height });

export const rectToPixels = (rect: Rectangle, size: Size): Rectangle => ({
  ...toPixels(rect, size),
  width: rect.width * size.width,
  height: rect.height * size.height,
});

export const rectToFractions = (rect: Rectangle, size: Size): Rectangle => ({
  ...toFractions(rect, size),
  width: rect.width / size.width,
  height: rect.height / size.height,
});

/** Returns only the position and size of a layer. */
export const boxOf = ({ x, y, width, height }: Rectangle): Rectangle => ({ x, y, width, height });

export const centerOf = ({ x, y, width, height }: Rectangle): Point => ({ x: x + width / 2, y: y + height / 2 });

export const sameRect = (a: Rectangle, b: Rectangle): boolean =>
  a.x === b.x && a.y === b.y && a.width === b.width && a.height === b.height;

export const isUsableRect = (rect: Rectangle): boolean => isValidCrop(rect);

/** Whether two rectangles touch, including shared edges. A point counts as a rectangle without size. */
export const rectsTouch = (a: Rectangle, b: Rectangle): boolean =>
  a.x <= b.x + b.width && b.x <= a.x + a.width && a.y <= b.y + b.height && b.y <= a.y + a.height;

export const rectBetween = (a: Point, b: Point): Rectangle => ({
  x: Math.min(a.x, b.x),
  y: Math.min(a.y, b.y),
  width: Math.abs(a.x - b.x),
  height: Math.abs(a.y - b.y),
});

/** Returns the bounding box of some points. Called often during a drag, so it allocates nothing per point. */
export function boundsOfPoints(points: readonly Point[]): Rectangle | null {
  if (points.length === 0) return null;
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const { x, y } of points) {
    left = Math.min(left, x);
    top = Math.min(top, y);
    right = Math.max(right, x);
    bottom = Math.max(bottom, y);
  }
  return { x: left, y: top, width: right - left, height: bottom - top };
}

export const boundsOfRects = (rects: readonly Rectangle[]): Rectangle | null =>
  boundsOfPoints(
    rects.flatMap(({ x, y, width, height }) => [
      { x, y },
      { x: x + width, y: y + height },
    ]),
  );

const UNIT: Rectangle = { x: 0, y: 0, width: 1, height: 1 };

/** Returns the area in which a layer may move: the canvas, and parts of the layer that already extend beyond it. */
export const roomAround = (rect: Rectangle): Rectangle => boundsOfRects([UNIT, rect])!;

/** Limits the size of a rectangle, then moves it into the available room. */
export function clampRect(rect: Rectangle, smallest: Size, room = UNIT): Rectangle {
  const width = clamp(rect.width, smallest.width, room.width);
  const height = clamp(rect.height, smallest.height, room.height);
  return {
    x: clamp(rect.x, room.x, room.x + room.width - width),
    y: clamp(rect.y, room.y, room.y + room.height - height),
    width,
    height,
  };
}

export const mapPointBetweenRects = (point: Point, from: Rectangle, to: Rectangle): Point => ({
  x: to.x + ((point.x - from.x) / from.width) * to.width,
  y: to.y + ((point.y - from.y) / from.height) * to.height,
});

export const mapRectBetweenRects = <Box extends Rectangle>(box: Box, from: Rectangle, to: Rectangle): Box => ({
  ...box,
  ...mapPointBetweenRects(box, from, to),
  width: (box.width / from.width) * to.width,
  height: (box.height / from.height) * to.height,
});

/** Moves a rectangle within the canvas. A side that is already outside can't move further out. */
export const moveRectWithin = ({ x, y, width, height }: Rectangle, by: Point): Point => ({
  x: clamp(x + by.x, Math.min(0, x, 1 - width), Math.max(0, x, 1 - width)),
  y: clamp(y + by.y, Math.min(0, y, 1 - height), Math.max(0, y, 1 - height)),
});

/** Moves a rectangle into the canvas by the shortest way. A larger rectangle will cover the canvas. */
export const moveInside = ({ x, y, width, height }: Rectangle): Rectangle => ({
  x: clamp(x, Math.min(0, 1 - width), Math.max(0, 1 - width)),
  y: clamp(y, Math.min(0, 1 - height), Math.max(0, 1 - height)),
  width,
  height,
});

/**
 * Returns the size of a rectangle after an arrow key was pressed: at least one step, and no further beyond the right or
 * bottom edge.
 */
export const resizeRectByStep = ({ x, y, width, height }: Rectangle, step: Point): Size => ({
  width: step.x === 0 ? width : clamp(width + step.x, Math.abs(step.x), Math.max(width, 1 - x)),
  height: step.y === 0 ? height : clamp(height + step.y, Math.abs(step.y), Math.max(height, 1 - y)),
});

/** Limits a movement so that all points stay on the canvas, or those outside don't move further out. */
export function clampMoveOfPoints(points: readonly Point[], by: Point): Point {
  const bounds = boundsOfPoints(points);
  if (!bounds) return { x: 0, y: 0 };
  const [left, top] = [-bounds.x, -bounds.y];
  const [right, bottom] = [1 - (bounds.x + bounds.width), 1 - (bounds.y + bounds.height)];
  return {
    x: clamp(by.x, Math.min(0, left, right), Math.max(0, left, right)),
    y: clamp(by.y, Math.min(0, top, bottom), Math.max(0, top, bottom)),
  };
}
