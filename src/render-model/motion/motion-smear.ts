import type { DrawingCanvas } from '../base/canvas';
import { clamp } from '../base/numbers';
import { createReusableSurface } from '../base/scratch-canvas';
import type { MotionBlurComponents } from './motion-blur';

/** Scale at which the blur is calculated. Half the size looks the same and takes a quarter of the time. */
const SIZE = 0.5;
/** Largest distance between copies. With a larger one, they would be visible separately. */
const LARGEST_GAP_PX = 3;
const MOST_ROUNDS = 6;
/** Exponent by which the blur fades towards its end. */
const FADE = 2;

const surfaces = [createReusableSurface(), createReusableSurface()] as const;

/**
 * Blurs a picture along its motion, at half its size. Returns null if the platform has no canvases. Each round draws
 * the result over itself at half the previous distance, so five rounds give 32 evenly spaced copies.
 */
export const smearPicture = (
  picture: DrawingCanvas | ImageBitmap,
  { panX, panY, zoomScale, screenFocalX, screenFocalY }: MotionBlurComponents,
): DrawingCanvas | null => {
  const [width, height] = [Math.ceil(picture.width * SIZE), Math.ceil(picture.height * SIZE)];
  let from = surfaces[0].take(width, height);
  let to = surfaces[1].take(width, height);
  if (!from || !to) return null;
  from.context.globalAlpha = 1;
  from.context.drawImage(picture, 0, 0, width, height);

  const reachPx = Math.hypot(panX, panY) + (Math.abs(zoomScale) * Math.hypot(picture.width, picture.height)) / 2;
  const rounds = clamp(Math.ceil(Math.log2(reachPx / LARGEST_GAP_PX)), 0, MOST_ROUNDS);
  for (let round = 1; round <= rounds; round++) {
    const share = 0.5 ** round;
    const scale = (1 - zoomScale) ** share;
    // Share of the pan in this round. Later rounds also scale this round's movement, and all shares must add up to the
    // whole pan.
    const panShare = zoomScale === 0 ? share : (1 - scale) / zoomScale;
    const x = screenFocalX * (1 - scale) + panX * panShare;
    const y = screenFocalY * (1 - scale) + panY * panShare;
    to.context.globalAlpha = 1;
    to.context.drawImage(from.canvas, 0, 0);
    to.context.globalAlpha = 1 / (1 + Math.exp(FADE * share));
    to.context.drawImage(from.canvas, x * SIZE, y * SIZE, width * scale, height * scale);
    [from, to] = [to, from];
  }
  return from.canvas;
};
