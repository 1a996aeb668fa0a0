/*
 * Draws the pictures that are active at a time into a destination rectangle of a canvas. Each one
 * is fitted to the destination's shape, gets its animation state from its start and end, and is
 * then drawn through its crop. They are drawn in array order, so later ones cover earlier ones.
 * Pictures have to be loaded beforehand: one that is missing from the sources is left out.
 */
import type { VideoTime } from '#contracts/base/time-axes';
import type { ImageOverlay } from '#contracts/project/overlays';
import { type DrawingContext, getTransformScale } from '../base/canvas';
import { hasArea, placeInside } from '../base/rounded-rectangle';
import type { AnimationRenderState } from './entrance-animation';
import { getBidirectionalImageAnimationRenderState } from './image-animation';
import { drawCroppedImage } from './image-crop';
import { fitImageOverlay } from './overlay-frame';
import { isActiveAt, OVERLAY_FIRST_FRAME_EPSILON_SECONDS } from './overlay-time';

const LEAST_BLUR_PX = 0.01;

const getActiveImageOverlaysAtTime = (overlays: readonly ImageOverlay[], time: VideoTime): ImageOverlay[] =>
  overlays.filter((overlay) => isActiveAt(overlay, time));

/**
 * Limits both times to 0, because an overlay counts as active slightly before its start and after
 * its end.
 */
export const getImageOverlayState = (overlay: ImageOverlay, time: VideoTime): AnimationRenderState =>
  getBidirectionalImageAnimationRenderState(
    overlay,
    Math.max(0, time - overlay.startTime),
    Math.max(0, overlay.endTime - time),
    overlay.startTime <= OVERLAY_FIRST_FRAME_EPSILON_SECONDS,
  );

interface ImageOverlayDrawing {
  ctx: DrawingContext;
  overlays: readonly ImageOverlay[];
  time: VideoTime;
  destX: number;
  destY: number;
  destWidth: number;
  destHeight: number;
  /** Loaded pictures by their `src`. */
  sources: ReadonlyMap<string, CanvasImageSource>;
}

export const applyImageOverlaysToCanvasWithSources = (drawing: ImageOverlayDrawing): void => {
  const { ctx: context, overlays, time, destX, destY, destWidth, destHeight, sources } = drawing;
  const destination = { x: destX, y: destY, width: destWidth, height: destHeight };
  // Returns before the sides are divided by each other below.
  if (!hasArea(destination)) return;
  for (const overlay of getActiveImageOverlaysAtTime(overlays, time)) {
    const picture = sources.get(overlay.src);
    const box = placeInside(destination, fitImageOverlay(overlay, destWidth / destHeight));
    if (!picture || !hasArea(box)) continue;
    const { opacity, translateX, translateY, scale, blur } = getImageOverlayState(overlay, time);
    // Written as a negation so that NaN is skipped too.
    if (!(opacity > 0 && scale > 0)) continue;
    context.save();
    // Multiplies, so that an opacity set by the caller still applies.
    context.globalAlpha *= opacity;
    // Scales the blur with the transform, because canvases measure filters in their own pixels.
    if (blur > LEAST_BLUR_PX) context.filter = `blur(${blur * getTransformScale(context)}px)`;
    // Moves the origin to the middle of the box, so that the picture scales around it. A box of
    // 200 × 100 is then drawn from (-100, -50).
    context.translate(box.x + box.width / 2 + translateX, box.y + box.height / 2 + translateY);
    context.scale(scale, scale);
    drawCroppedImage(context, picture, overlay.crop, { ...box, x: -box.width / 2, y: -box.height / 2 });
    context.restore();
  }
};
