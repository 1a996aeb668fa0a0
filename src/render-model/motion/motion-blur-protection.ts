/*
 * Finds the screen rectangles of the overlays that are active at one time. Overlays are filtered
 * by time, image and text overlays are fitted to the video's aspect ratio, and the corners then
 * pass through the camera projection and are cut to the canvas. The results may overlap, as they
 * aren't joined here.
 */
import type { VideoTime } from '#contracts/base/time-axes';
import type { BlurOverlay, ImageOverlay, Overlay, TextOverlay } from '#contracts/project/overlays';
import { clamp } from '../base/numbers';
import { fitImageOverlay } from '../overlays/overlay-frame';
import { isActiveAt } from '../overlays/overlay-time';
import { fitTextOverlay } from '../text/text-overlay-geometry';
import { projectCanvasPointThroughCamera } from '../zoom/camera-projection';
import type { MotionBlurRect, MotionBlurSnapshot } from './motion-blur';

/** Returns the screen areas of a frame's overlays, which stay sharp while the video has motion blur. */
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
  // Takes fractions of the video, turns them into canvas pixels and projects those. The clamp
  // comes last, because a point outside the canvas before zooming may be inside it afterwards, and
  // the reverse.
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
  const isActive = (overlay: Overlay) => isActiveAt(overlay, time);
  const aspect = videoRect.w / videoRect.h;
  // Blur overlays keep their stored rectangle, while the others are protected at their fitted
  // size. Filtering first avoids fitting overlays that aren't shown.
  const overlays: Overlay[] = [
    ...blurOverlays.filter(isActive),
    ...imageOverlays.filter(isActive).map((overlay) => fitImageOverlay(overlay, aspect)),
    ...textOverlays.filter(isActive).map((overlay) => fitTextOverlay(overlay, aspect)),
  ];
  return overlays
    .map(({ x, y, width, height }) => {
      // Two opposite corners are enough, since the result is an upright rectangle. The minimum and
      // absolute values below keep it valid if they arrive in reverse order.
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
