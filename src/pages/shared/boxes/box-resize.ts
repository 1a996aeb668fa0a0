/** Resizing of boxes by eight handles. All coordinates are fractions of the canvas. */
import type { CropRegion, Point, Rectangle, Size } from '#contracts/base/geometry';
import { clamp } from '#render-model/base/numbers';
import { clampRect, roomAround } from './unit-geometry';

const SMALLEST_PICTURE_CROP = 0.03;

export type BoxHandle = 'nw' | 'ne' | 'sw' | 'se' | 'n' | 's' | 'e' | 'w';

/** Returns the side that a handle moves on each axis: -1 for left or top, 1 for right or bottom, 0 for none. */
export const sidesOf = (handle: BoxHandle): Point => ({
  x: Number(handle.includes('e')) - Number(handle.includes('w')),
  y: Number(handle.includes('s')) - Number(handle.includes('n')),
});

/** Returns the position of a handle: a corner of the box, or the middle of a side. */
export function handlePointOf(handle: BoxHandle, box: Rectangle): Point {
  const sides = sidesOf(handle);
  return { x: box.x + ((1 + sides.x) / 2) * box.width, y: box.y + ((1 + sides.y) / 2) * box.height };
}

/** Resizes a box. The sides opposite the moving ones stay in place, or the centre on an axis without a moving side. */
export const resizeAbout = (box: Rectangle, sides: Point, { width, height }: Size): Rectangle => ({
  x: box.x + ((1 - sides.x) / 2) * (box.width - width),
  y: box.y + ((1 - sides.y) / 2) * (box.height - height),
  width,
  height,
});

/** Limits the movement of a handle to the canvas. Otherwise the opposite side would be pushed away. */
export function limitHandleTravel(box: Rectangle, handle: BoxHandle, by: Point): Point {
  const { x, y } = handlePointOf(handle, box);
  return { x: clamp(by.x, Math.min(0, -x), Math.max(0, 1 - x)), y: clamp(by.y, Math.min(0, -y), Math.max(0, 1 - y)) };
}

interface ProportionLimits {
  /** Width divided by height. */
  ratio: number;
  smallest: Size;
  largest: Size;
}

/** Returns a size with the given ratio. The side that has changed more determines the other one. */
function keepProportion(box: Size, size: Size, sides: Point, { ratio, smallest, largest }: ProportionLimits): Size {
  const changedWidthMore = Math.abs(size.width - box.width) >= Math.abs(size.height - box.height);
  const followsWidth = sides.y === 0 || (sides.x !== 0 && changedWidthMore);
  const wanted = followsWidth ? size.width : size.height * ratio;
  const width = Math.min(
    largest.width,
    largest.height * ratio,
    Math.max(wanted, smallest.width, smallest.height * ratio),
  );
  return { width, height: width / ratio };
}

/** Returns the smallest size for resizing a box. A box below the limit keeps its size, instead of jumping to the limit. */
export const smallestSizeOf = (box: Size, limit: Size): Size => ({
  width: Math.min(limit.width, box.width),
  height: Math.min(limit.height, box.height),
});

interface BoxResizeOptions {
  smallest: Size;
  fromCenter: boolean;
  /** Whether dragging a corner keeps the box's present proportions. */
  keepRatio: boolean;
  /** Width divided by height, which every handle keeps. */
  lockedRatio?: number | undefined;
}

export function resizeBox(box: Rectangle, handle: BoxHandle, by: Point, options: BoxResizeOptions): Rectangle {
  const { fromCenter, keepRatio, lockedRatio } = options;
  const smallest = smallestSizeOf(box, options.smallest);
  const sides = sidesOf(handle);
  const travel = limitHandleTravel(box, handle, by);
  const growth = fromCenter ? 2 : 1;
  const free = {
    width: Math.max(smallest.width, box.width + growth * sides.x * travel.x),
    height: Math.max(smallest.height, box.height + growth * sides.y * travel.y),
  };
  const isCorner = sides.x !== 0 && sides.y !== 0;
  const ratio = lockedRatio ?? (keepRatio && isCorner ? box.width / Math.max(box.height, 0.0001) : null);
  const room = roomAround(box);
  const size = ratio ? keepProportion(box, free, sides, { ratio, smallest, largest: room }) : free;
  return clampRect(resizeAbout(box, fromCenter ? { x: 0, y: 0 } : sides, size), smallest, room);
}

/** Crops the picture of an image layer. The picture keeps its scale and its position on the canvas. */
export function cropPicture(box: Rectangle, crop: CropRegion, handle: BoxHandle, by: Point) {
  const picture = { width: box.width / crop.width, height: box.height / crop.height };
  const sides = sidesOf(handle);
  const travel = limitHandleTravel(crop, handle, { x: by.x / picture.width, y: by.y / picture.height });
  const size = {
    width: Math.max(Math.min(SMALLEST_PICTURE_CROP, crop.width), crop.width + sides.x * travel.x),
    height: Math.max(Math.min(SMALLEST_PICTURE_CROP, crop.height), crop.height + sides.y * travel.y),
  };
  return {
    crop: resizeAbout(crop, sides, size),
    rect: resizeAbout(box, sides, { width: size.width * picture.width, height: size.height * picture.height }),
  };
}
