/*
 * Paints the camera's picture, cropped around its middle and clipped to rounded corners, once for
 * each ghost and then for the bubble itself, which ends up on top.
 */
import type { Size } from '#contracts/base/geometry';
import type { DrawingContext } from '../base/canvas';
import { clamp } from '../base/numbers';
import { drawInRoundedRectangle } from '../base/smooth-clip';
import { getPictureSize } from '../overlays/image-crop';
import type { CameraOverlayPlacement, CameraOverlayRect } from './camera-bubble-layout';

const INVISIBLE = 0.001;

const drawRect = (
  context: DrawingContext,
  picture: CanvasImageSource,
  size: Size,
  { x, y, w, h, radius, aspect }: CameraOverlayRect,
  mirrored: boolean,
): void => {
  // The lower limit keeps the division below finite when the aspect is 0.
  const ratio = Math.max(0.0001, aspect);
  // Largest part with this ratio: a 640 × 480 picture with ratio 1 gives 480 × 480, cut from x =
  // 80.
  const width = Math.min(size.width, size.height * ratio);
  const height = Math.min(size.height, size.width / ratio);
  drawInRoundedRectangle(context, { x, y, width: w, height: h }, radius, () => {
    context.save();
    // Mirroring flips the x axis, so the origin moves to the right edge to keep the picture within
    // the bubble.
    context.translate(mirrored ? x + w : x, y);
    if (mirrored) context.scale(-1, 1);
    context.drawImage(picture, (size.width - width) / 2, (size.height - height) / 2, width, height, 0, 0, w, h);
    context.restore();
  });
};

/** Draws the middle of the camera's picture into the camera bubble. Returns false if nothing was drawn. */
export const drawCameraBubble = (
  context: DrawingContext,
  picture: CanvasImageSource,
  { rect, opacity, ghostRects }: CameraOverlayPlacement,
  mirrored = false,
): boolean => {
  const size = getPictureSize(picture);
  // Written as a negation so that NaN also counts as invisible.
  if (!size || !(opacity > INVISIBLE)) return false;
  const baseAlpha = context.globalAlpha * clamp(opacity, 0, 1);
  context.save();
  context.imageSmoothingEnabled = true;
  context.imageSmoothingQuality = 'high';
  for (const copy of [...ghostRects, { rect, alpha: 1 }]) {
    context.globalAlpha = baseAlpha * copy.alpha;
    drawRect(context, picture, size, copy.rect, mirrored);
  }
  context.restore();
  return true;
};
