import type { Rectangle, Size } from '#contracts/base/geometry';
import type { DrawingContext } from '#render-model/base/canvas';
import { hasArea } from '#render-model/base/rounded-rectangle';
import { applyCamera, type CameraAim } from '#render-model/frame/frame-backdrop';

/** Scale below which a picture needs high-quality smoothing. Plain interpolation skips pixels and breaks up text. */
const FILTERED_BELOW_SCALE = 0.5;

/** Placement of a picture on a canvas. */
export interface PictureFit {
  /** Visible part of the picture. */
  sourceRect: Rectangle;
  /** Area on the canvas, in pixels that need not be whole. */
  place: Rectangle;
  /** Whole pixels of the canvas that the picture touches. */
  pixels: Rectangle;
  quality: ImageSmoothingQuality;
}

/** Returns the placement of the video's picture, or null if nothing of it is visible. */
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
