/** The crops of a screenshot, a video or a canvas, in fractions of what they cut. */
import type { CropRegion, Point } from '#contracts/base/geometry';
import { clamp } from '#render-model/base/numbers';
import { type BoxHandle, limitHandleTravel, resizeAbout, sidesOf } from './box-resize';
import { moveRectWithin, resizeRectByStep } from './unit-geometry';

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
