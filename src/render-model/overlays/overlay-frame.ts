/* Adapts overlays to clips of different shapes. A box is in fractions of a frame, so another frame would distort it. */
import type { Rectangle, Size } from '#contracts/base/geometry';
import type { ImageOverlay } from '#contracts/project/overlays';
import { clamp } from '../base/numbers';

/** Tolerance for equal aspect ratios. Smaller copies of a video differ slightly, since their sides are whole pixels. */
const SAME_SHAPE = 0.005;

export const isSameShape = (aspect: number, other: number): boolean => Math.abs(aspect / other - 1) < SAME_SHAPE;

/** Keeps a box's relative position inside the frame. Outside the frame, its distance stays the same. */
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

/** Converts a box to a frame of another shape. The box keeps its own shape and its height. */
export const changeFrame = <Box extends Rectangle>(box: Box, fromAspect: number, toAspect: number): Box =>
  fromAspect === toAspect
    ? box
    : resizeInPlace(box, { width: (box.width * fromAspect) / toAspect, height: box.height });

/**
 * Whether a picture is as high as its frame. It may be there to hide the screen, so it isn't made smaller for a
 * narrower frame. Pictures dragged to the frame's edge can miss it by a rounding error.
 */
export const fillsHeight = ({ height }: Size): boolean => height > 1 - SAME_SHAPE;

/** Adapts a picture to a frame of this aspect ratio. In a frame that is too narrow, the picture gets smaller. */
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
