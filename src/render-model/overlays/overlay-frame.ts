/* Overlays over clips of different shapes. A box is in fractions of a frame, and would be squeezed by another one. */
import type { Rectangle, Size } from '#contracts/base/geometry';
import type { ImageOverlay } from '#contracts/project/overlays';
import { clamp } from '../base/numbers';

/** The sides of a video are whole pixels, so copies of it in other sizes differ this much in shape. */
const SAME_SHAPE = 0.005;

export const isSameShape = (aspect: number, other: number): boolean => Math.abs(aspect / other - 1) < SAME_SHAPE;

/** Inside the frame at the same share of its room, outside it as far out as before. */
const keepPlace = (start: number, length: number, newLength: number): number => {
  const [room, newRoom] = [1 - length, 1 - newLength];
  const inside = clamp(start, Math.min(0, room), Math.max(0, room));
  return start - inside + (room === 0 ? newRoom / 2 : (inside / room) * newRoom);
};

export const resizeInPlace = <Box extends Rectangle>(box: Box, { width, height }: Size): Box => ({
  ...box,
  x: keepPlace(box.x, box.width, width),
  y: keepPlace(box.y, box.height, height),
  width,
  height,
});

/** A box for a frame of another shape, with its own shape and as high as before. */
export const changeFrame = <Box extends Rectangle>(box: Box, fromAspect: number, toAspect: number): Box =>
  fromAspect === toAspect
    ? box
    : resizeInPlace(box, { width: (box.width * fromAspect) / toAspect, height: box.height });

/**
 * A picture as high as its frame may hide the screen. Made smaller for a narrower frame, it would leave strips of the
 * screen bare. What is dragged to a frame's edge misses it by a rounding error.
 */
export const fillsHeight = ({ height }: Size): boolean => height > 1 - SAME_SHAPE;

/** A picture as a frame of this shape shows it. Where that is too narrow, it is smaller. */
export const fitImageOverlay = (
  overlay: ImageOverlay,
  aspect: number,
  ownAspect = overlay.frameAspect ?? aspect,
): ImageOverlay => {
  if (isSameShape(ownAspect, aspect)) return overlay;
  const width = (overlay.width * ownAspect) / aspect;
  const scale = fillsHeight(overlay) ? 1 : Math.min(1, Math.max(1, overlay.width) / width);
  return resizeInPlace(overlay, { width: scale * width, height: scale * overlay.height });
};
