import type { Rectangle, Size } from '#contracts/base/geometry';
import type { DrawingContext } from '#render-model/base/canvas';
import { hasArea } from '#render-model/base/rounded-rectangle';
import { applyCamera, type CameraAim } from '#render-model/frame/frame-backdrop';

/** Below this size on the canvas, plain interpolation leaves out pixels of the source and its text breaks up. */
const FILTERED_BELOW_SCALE = 0.5;

/** How a canvas shows a picture. */
export interface PictureFit {
  /** The part of the picture that shows. */
  sourceRect: Rectangle;
  /** Where it lies, in pixels of the canvas that need not be whole. */
  place: Rectangle;
  /** The canvas's pixels that it touches. */
  pixels: Rectangle;
  quality: ImageSmoothingQuality;
}

/** Null when nothing of the picture shows. */
export function findPictureFit(
  context: DrawingContext,
  { canvas, camera, video }: { canvas: Size; camera: CameraAim; video: Rectangle },
  sourceRect: Rectangle,
): PictureFit | null {
  context.save();
  applyCamera(context, camera, canvas);
  const { a, d, e, f } = context.getTransform();
  context.restore();
  const place = { x: video.x * a + e, y: video.y * d + f, width: video.width * a, height: video.height * d };
  const x = Math.max(0, Math.floor(place.x));
  const y = Math.max(0, Math.floor(place.y));
  const width = Math.min(context.canvas.width, Math.ceil(place.x + place.width)) - x;
  const height = Math.min(context.canvas.height, Math.ceil(place.y + place.height)) - y;
  const pixels = { x, y, width, height };
  const quality = place.width / sourceRect.width < FILTERED_BELOW_SCALE ? 'high' : 'low';
  return hasArea(pixels) ? { sourceRect, place, pixels, quality } : null;
}
