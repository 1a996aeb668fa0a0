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
