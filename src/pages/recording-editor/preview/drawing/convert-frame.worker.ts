/*
 * Turns each transferred video frame into a full-size bitmap and, if a fit is given, a second one
 * scaled for the canvas. The handler runs without awaiting, so replies leave in the order of the
 * requests, on which the page's queue of callbacks relies.
 */
import type { FrameToConvert } from './convert-frame';
import type { PictureFit } from './picture-fit';

const canvas = new OffscreenCanvas(1, 1);
const context = canvas.getContext('2d', { alpha: false })!;
/** Has an alpha channel, because the edges of a scaled picture can cover pixels partly. */
const scaledCanvas = new OffscreenCanvas(1, 1);
const scaledContext = scaledCanvas.getContext('2d')!;

function scale(picture: ImageBitmap, { sourceRect, place, pixels, quality }: PictureFit): ImageBitmap {
  scaledCanvas.width = pixels.width;
  scaledCanvas.height = pixels.height;
  // Must follow the resizing, which resets the state of the context.
  scaledContext.imageSmoothingQuality = quality;
  const { x, y, width, height } = sourceRect;
  // Keeps the fraction of a pixel: a place at 10.4 with pixels from 10 is drawn at 0.4.
  const [left, top] = [place.x - pixels.x, place.y - pixels.y];
  scaledContext.drawImage(picture, x, y, width, height, left, top, place.width, place.height);
  return scaledCanvas.transferToImageBitmap();
}

/** Replies to each frame with its bitmaps. */
addEventListener('message', ({ data: { frame, fit } }: MessageEvent<FrameToConvert>) => {
  canvas.width = frame.displayWidth;
  canvas.height = frame.displayHeight;
  context.drawImage(frame, 0, 0);
  frame.close();
  const full = canvas.transferToImageBitmap();
  const scaled = fit && scale(full, fit);
  postMessage({ full, scaled }, { transfer: scaled ? [full, scaled] : [full] });
});
