import type { DrawingCanvas } from '../base/canvas';
import { clamp } from '../base/numbers';
import { createReusableSurface } from '../base/scratch-canvas';
import type { MotionBlurComponents } from './motion-blur';

/** A smear looks the same at half the size and takes a quarter of the time. */
const SIZE = 0.5;
/** Copies further apart than this are seen one by one. */
const LARGEST_GAP_PX = 3;
const MOST_ROUNDS = 6;
/** How much fainter the smear is where it ends, as a power of e. */
const FADE = 2;

const surfaces = [createReusableSurface(), createReusableSurface()] as const;

/**
 * A picture drawn out along its motion, at half its size; null where there are no canvases. Each round lays the last
 * one's result over itself, half as far along the way: five rounds leave an even row of 32 copies.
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
    // Later rounds scale what this one has moved: the moves of all must add up to the whole pan.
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
