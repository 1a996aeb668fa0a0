import type { CropRegion, Rectangle } from '#contracts/base/geometry';
import { type CameraProjection, projectCanvasPointThroughCamera } from '../zoom/camera-projection';

const SMALLEST_LENGTH = 0.0001;

/** Where a rectangle of the canvas shows under the zoom camera, and how much larger. */
export const projectBlurOverlayRect = ({
  x,
  y,
  width,
  height,
  camera,
}: Rectangle & { camera?: CameraProjection | null }): Rectangle & { scale: number } => {
  if (!camera || !(camera.zoom > 1.0001)) return { x, y, width, height, scale: 1 };
  const from = projectCanvasPointThroughCamera(x, y, camera);
  const to = projectCanvasPointThroughCamera(x + width, y + height, camera);
  const projected = {
    x: Math.min(from.x, to.x),
    y: Math.min(from.y, to.y),
    width: Math.abs(to.x - from.x),
    height: Math.abs(to.y - from.y),
  };
  const scale = Math.max(
    projected.width / Math.max(width, SMALLEST_LENGTH),
    projected.height / Math.max(height, SMALLEST_LENGTH),
  );
  return { ...projected, scale };
};

/** Where the video of a cropped canvas shows on the output, for the frame that an editor lays over it. */
export const projectOverlayFrameThroughCamera = ({
  camera,
  intrinsicWidth,
  intrinsicHeight,
  videoRect,
  outputScaleX,
  outputScaleY,
  outputScale,
  canvasCrop,
}: {
  /** In pixels of the whole canvas. */
  camera?: CameraProjection | null;
  /** The size of the cropped canvas. */
  intrinsicWidth: number;
  intrinsicHeight: number;
  /** In pixels of the cropped canvas. */
  videoRect: Rectangle;
  outputScaleX: number;
  outputScaleY: number;
  outputScale: number;
  canvasCrop?: CropRegion | null;
}): { left: number; top: number; width: number; height: number; scale: number } => {
  const canvasWidth = intrinsicWidth / Math.max(canvasCrop?.width ?? 1, SMALLEST_LENGTH);
  const canvasHeight = intrinsicHeight / Math.max(canvasCrop?.height ?? 1, SMALLEST_LENGTH);
  const offsetX = (canvasCrop?.x ?? 0) * canvasWidth;
  const offsetY = (canvasCrop?.y ?? 0) * canvasHeight;
  const projected = projectBlurOverlayRect({
    x: videoRect.x + offsetX,
    y: videoRect.y + offsetY,
    width: videoRect.width,
    height: videoRect.height,
    camera: camera
      ? {
          canvasWidth,
          canvasHeight,
          centerX: camera.centerX * (canvasWidth / Math.max(1, camera.canvasWidth)),
          centerY: camera.centerY * (canvasHeight / Math.max(1, camera.canvasHeight)),
          zoom: camera.zoom,
        }
      : null,
  });
  return {
    left: (projected.x - offsetX) * outputScaleX,
    top: (projected.y - offsetY) * outputScaleY,
    width: projected.width * outputScaleX,
    height: projected.height * outputScaleY,
    scale: projected.scale * outputScale,
  };
};
