/** Crops of a screenshot, a video or a canvas, as fractions of the cropped picture. */
import type { CropRegion, Point, Rectangle } from '#contracts/base/geometry';
import type { CanvasCrop, PicturePlace } from '#contracts/project/canvas-crop';
import { clamp } from '#render-model/base/numbers';
import { FULL_CROP_REGION } from '#render-model/frame/canvas-crop';
import { type BoxHandle, limitHandleTravel, resizeAbout, sidesOf } from './box-resize';
import { boxOf, clampUnit, mapPointBetweenRects, moveRectWithin, resizeRectByStep, sameRect } from './unit-geometry';

const SMALLEST_CROP = 0.05;

export type CropHandle = BoxHandle | 'center';

/** Returns a movement of equal length on both axes. An axis without movement goes outwards. */
function equalizeTravel(by: Point, sides: Point): Point {
  const travel = (Math.abs(by.x) + Math.abs(by.y)) / 2;
  return { x: travel * (Math.sign(by.x) || sides.x), y: travel * (Math.sign(by.y) || sides.y) };
}

/** Resizes or moves a crop. Alt resizes from the centre, and Shift moves a corner equally far on both axes. */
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
/** Minimum width and height of a canvas crop, less than a pixel of most canvases. */
const SMALLEST_SHARE = 0.0005;
/** Tolerance for a crop that the user has drawn along the picture's edge, about four pixels. */
const HAND_SLACK = 0.002;

const endOf = (rect: Rectangle, axis: keyof Point): number => rect[axis] + rect[axis === 'x' ? 'width' : 'height'];

const isSamePlace = (a: PicturePlace, b: PicturePlace): boolean =>
  sameRect(a.shown, b.shown) && sameRect(a.whole, b.whole);

/**
 * Places an earlier crop on the current canvas. An edge within the picture stays on its pixel, and an edge in the
 * margin keeps its share of the margin. Returns the full canvas if nothing would be left.
 */
function placeCanvasCrop({ crop, picture: from }: NonNullable<CanvasCrop['drawn']>, to: PicturePlace): CropRegion {
  const moveEdge = (edge: number, axis: keyof Point): number => {
    if (edge < ROUNDING_ERROR || edge > 1 - ROUNDING_ERROR) return Math.round(edge);
    const [start, newStart] = [from.shown[axis], to.shown[axis]];
    const [end, newEnd] = [endOf(from.shown, axis), endOf(to.shown, axis)];
    const growth = (endOf(to.whole, axis) - to.whole[axis]) / (endOf(from.whole, axis) - from.whole[axis]);
    const moveCut = (cut: number, margin: number, newMargin: number) =>
      Math.min(1, cut / margin) * newMargin + Math.max(0, cut - margin) * growth;
    if (edge < start + HAND_SLACK) return moveCut(edge, start, newStart);
    if (edge > end - HAND_SLACK) return 1 - moveCut(1 - edge, 1 - end, 1 - newEnd);
    const moved = mapPointBetweenRects({ x: edge, y: edge }, from.whole, to.whole)[axis];
    return clampUnit(clamp(moved, newStart, newEnd));
  };
  const [left, top] = [moveEdge(crop.x, 'x'), moveEdge(crop.y, 'y')];
  const width = moveEdge(crop.x + crop.width, 'x') - left;
  const height = moveEdge(crop.y + crop.height, 'y') - top;
  return Math.min(width, height) < SMALLEST_SHARE ? FULL_CROP_REGION : { x: left, y: top, width, height };
}

/**
 * Returns the crop of a canvas after its picture has moved. A place is null while the padding leaves no room for the
 * picture.
 */
export function moveCanvasCrop(crop: CanvasCrop, from: PicturePlace | null, to: PicturePlace | null): CanvasCrop {
  if (from === to || (from && to && isSamePlace(from, to))) return crop;
  // Whether `drawn`, the crop as the user has drawn it, still applies. Another clip may have changed the canvas, or an
  // earlier version, which ignores `drawn`, may have changed the crop.
  const isCurrent = crop.drawn && (!from || sameRect(placeCanvasCrop(crop.drawn, from), crop));
  const drawn = isCurrent ? crop.drawn : from && { crop: boxOf(crop), picture: from };
  if (!drawn) return crop;
  if (!to) return { ...crop, drawn };
  return isSamePlace(drawn.picture, to) ? drawn.crop : { ...placeCanvasCrop(drawn, to), drawn };
}
