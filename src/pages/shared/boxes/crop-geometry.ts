/** The crops of a screenshot, a video or a canvas, in fractions of what they cut. */
import type { CropRegion, Point, Rectangle } from '#contracts/base/geometry';
import { clamp } from '#render-model/base/numbers';
import { type BoxHandle, limitHandleTravel, resizeAbout, sidesOf } from './box-resize';
import { clampUnit, mapPointBetweenRects, moveRectWithin, resizeRectByStep } from './unit-geometry';

const SMALLEST_CROP = 0.05;

export type CropHandle = BoxHandle | 'center';

/** The same travel on both axes. An axis without any goes outwards. */
function equalizeTravel(by: Point, sides: Point): Point {
  const travel = (Math.abs(by.x) + Math.abs(by.y)) / 2;
  return { x: travel * (Math.sign(by.x) || sides.x), y: travel * (Math.sign(by.y) || sides.y) };
}

/** With Alt the crop changes about its centre; with Shift a corner travels equally far on both axes. */
export function resizeCropRegion(
  crop: CropRegion,
  handle: CropHandle,
  by: Point,
  { altKey, shiftKey }: { altKey: boolean; shiftKey: boolean },
): CropRegion {
  if (handle === 'center') return { ...crop, ...moveRectWithin(crop, by) };
  const sides = sidesOf(handle);
  const isEqualized = shiftKey && !altKey && sides.x !== 0 && sides.y !== 0;
  const travel = limitHandleTravel(crop, handle, isEqualized ? equalizeTravel(by, sides) : by);
  const growth = altKey ? 2 : 1;
  const resized = resizeAbout(crop, altKey ? { x: 0, y: 0 } : sides, {
    width: crop.width + growth * sides.x * travel.x,
    height: crop.height + growth * sides.y * travel.y,
  });
  const [x, y] = [clamp(resized.x, 0, 1 - SMALLEST_CROP), clamp(resized.y, 0, 1 - SMALLEST_CROP)];
  return {
    x,
    y,
    width: clamp(resized.width, SMALLEST_CROP, 1 - x),
    height: clamp(resized.height, SMALLEST_CROP, 1 - y),
  };
}

export const nudgeCropRegion = (crop: CropRegion, step: Point, isResize: boolean): CropRegion => ({
  ...crop,
  ...(isResize ? resizeRectByStep(crop, step) : moveRectWithin(crop, step)),
});

const ROUNDING_ERROR = 1e-6;
/** Less than a pixel of most canvases. */
const SMALLEST_SHARE = 0.0005;

/** A picture on its canvas, in fractions of that. */
export interface PicturePlace {
  /** The part of the picture that its own crop leaves. */
  shown: Rectangle;
  /** What all of the picture would fill. */
  whole: Rectangle;
}

const endOf = (rect: Rectangle, axis: keyof Point): number => rect[axis] + rect[axis === 'x' ? 'width' : 'height'];

/**
 * The crop of a canvas whose picture has gone from one place to another. An edge on the picture stays on the same pixel,
 * so that nothing comes back that was cut off. One beside it leaves as large a part of the margin, and one on the
 * canvas's border all of it. Null when nothing would be left.
 */
export function moveCanvasCrop(crop: CropRegion, from: PicturePlace, to: PicturePlace): CropRegion | null {
  const moveEdge = (edge: number, axis: keyof Point): number => {
    if (edge < ROUNDING_ERROR || edge > 1 - ROUNDING_ERROR) return Math.round(edge);
    const [start, newStart] = [from.shown[axis], to.shown[axis]];
    const [end, newEnd] = [endOf(from.shown, axis), endOf(to.shown, axis)];
    if (edge < start) return (edge / start) * newStart;
    if (edge > end) return 1 - ((1 - edge) / (1 - end)) * (1 - newEnd);
    const moved = mapPointBetweenRects({ x: edge, y: edge }, from.whole, to.whole)[axis];
    return clampUnit(clamp(moved, newStart, newEnd));
  };
  const [left, top] = [moveEdge(crop.x, 'x'), moveEdge(crop.y, 'y')];
  const width = moveEdge(crop.x + crop.width, 'x') - left;
  const height = moveEdge(crop.y + crop.height, 'y') - top;
  return Math.min(width, height) < SMALLEST_SHARE ? null : { x: left, y: top, width, height };
}
