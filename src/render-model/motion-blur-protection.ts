/*
 * Turns overlays, whose positions are fractions of the video, into screen rectangles as seen
 * through the zoomed camera, and joins rectangles that touch. The two exported functions are
 * independent: the rectangles from the first may overlap until they are passed to the second.
 * Neither changes its input.
 */
import type { BlurOverlay, ImageOverlay, Overlay, TextOverlay } from '#contracts/overlays';
import type { VideoTime } from '#contracts/time-axes';
import type { MotionBlurRect, MotionBlurSnapshot } from './motion-blur';
import { clamp } from './numbers';

/**
 * Keeps an overlay active when rounding puts the frame time just outside its range: one that ends
 * at 2 still counts at 2.00005.
 */
const ACTIVE_TOLERANCE_SECONDS = 0.0001;

/** Where the overlays of a frame lie on screen: they stay crisp while the video under them is smeared. */
export const buildMotionBlurProtectionRects = ({
  blurOverlays = [],
  imageOverlays = [],
  textOverlays = [],
  time,
  videoRect,
  camera,
  canvasWidth,
  canvasHeight,
}: {
  blurOverlays?: readonly BlurOverlay[];
  imageOverlays?: readonly ImageOverlay[];
  textOverlays?: readonly TextOverlay[];
  time: VideoTime;
  videoRect: MotionBlurRect;
  camera: Pick<MotionBlurSnapshot, 'zoomCenterX' | 'zoomCenterY' | 'zoomLevel'>;
  canvasWidth: number;
  canvasHeight: number;
}): MotionBlurRect[] => {
  // Goes from a fraction of the video to canvas pixels, then scales the distance from the camera
  // centre. The clamp cuts off what lies outside the canvas, so an overlay wholly beyond one edge
  // shrinks to zero width and is filtered out below.
  const toScreenX = (fraction: number) =>
    clamp(
      canvasWidth / 2 + (videoRect.x + fraction * videoRect.w - camera.zoomCenterX) * camera.zoomLevel,
      0,
      canvasWidth,
    );
  const toScreenY = (fraction: number) =>
    clamp(
      canvasHeight / 2 + (videoRect.y + fraction * videoRect.h - camera.zoomCenterY) * camera.zoomLevel,
      0,
      canvasHeight,
    );
  const overlays: Overlay[] = [...blurOverlays, ...imageOverlays, ...textOverlays];
  return overlays
    .filter(
      ({ startTime, endTime }) =>
        time >= startTime - ACTIVE_TOLERANCE_SECONDS && time <= endTime + ACTIVE_TOLERANCE_SECONDS,
    )
    .map(({ x, y, width, height }) => {
      const [left, right] = [toScreenX(x), toScreenX(x + width)];
      const [top, bottom] = [toScreenY(y), toScreenY(y + height)];
      return {
        x: Math.min(left, right),
        y: Math.min(top, bottom),
        w: Math.abs(right - left),
        h: Math.abs(bottom - top),
      };
    })
    .filter(({ w, h }) => w > 0 && h > 0);
};

/**
 * Rectangles that merely share an edge count as touching.
 */
const touches = (a: MotionBlurRect, b: MotionBlurRect): boolean =>
  a.x <= b.x + b.w && b.x <= a.x + a.w && a.y <= b.y + b.h && b.y <= a.y + a.h;

const unite = (a: MotionBlurRect, b: MotionBlurRect): MotionBlurRect => {
  const x = Math.min(a.x, b.x);
  const y = Math.min(a.y, b.y);
  return { x, y, w: Math.max(a.x + a.w, b.x + b.w) - x, h: Math.max(a.y + a.h, b.y + b.h) - y };
};

/** Joins rectangles until none touch: where two holes of a clip overlap, drawing would come through again. */
export const mergeMotionBlurProtectionRects = (rects: readonly MotionBlurRect[]): MotionBlurRect[] => {
  const merged: MotionBlurRect[] = [];
  for (const rect of rects) {
    // Written as a negation so that NaN sizes are skipped as well.
    if (!(rect.w > 0 && rect.h > 0)) continue;
    let joined = { ...rect };
    // Searches again after each join, since the larger rectangle may reach others. With 0–10 and
    // 20–30 in the list, a rectangle at 8–22 first joins one and then the other, giving 0–30.
    for (let index = merged.findIndex((other) => touches(joined, other)); index >= 0; ) {
      joined = unite(joined, merged.splice(index, 1)[0]!);
      index = merged.findIndex((other) => touches(joined, other));
    }
    merged.push(joined);
  }
  return merged;
};
