import type { VideoTime } from '#contracts/base/time-axes';
import type { BlurOverlay, ImageOverlay, Overlay, TextOverlay } from '#contracts/project/overlays';
import { clamp } from '../base/numbers';
import { isActiveAt } from '../overlays/overlay-time';
import { projectCanvasPointThroughCamera } from '../zoom/camera-projection';
import type { MotionBlurRect, MotionBlurSnapshot } from './motion-blur';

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
  const { zoomCenterX: centerX, zoomCenterY: centerY, zoomLevel: zoom } = camera;
  const toScreen = (x: number, y: number) => {
    const [canvasX, canvasY] = [videoRect.x + x * videoRect.w, videoRect.y + y * videoRect.h];
    const point = projectCanvasPointThroughCamera(canvasX, canvasY, {
      canvasWidth,
      canvasHeight,
      centerX,
      centerY,
      zoom,
    });
    return { x: clamp(point.x, 0, canvasWidth), y: clamp(point.y, 0, canvasHeight) };
  };
  const overlays: Overlay[] = [...blurOverlays, ...imageOverlays, ...textOverlays];
  return overlays
    .filter((overlay) => isActiveAt(overlay, time))
    .map(({ x, y, width, height }) => {
      const [from, to] = [toScreen(x, y), toScreen(x + width, y + height)];
      return {
        x: Math.min(from.x, to.x),
        y: Math.min(from.y, to.y),
        w: Math.abs(to.x - from.x),
        h: Math.abs(to.y - from.y),
      };
    })
    .filter(({ w, h }) => w > 0 && h > 0);
};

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
    if (!(rect.w > 0 && rect.h > 0)) continue;
    let joined = { ...rect };
    for (;;) {
      const index = merged.findIndex((other) => touches(joined, other));
      if (index < 0) break;
      joined = unite(joined, merged.splice(index, 1)[0]!);
    }
    merged.push(joined);
  }
  return merged;
};
