/*
 * Finds where a canvas rectangle lies in the camera's view by projecting two opposite corners.
 */
import type { Rectangle } from '#contracts/base/geometry';
import { type CameraProjection, projectCanvasPointThroughCamera } from '../zoom/camera-projection';

const SMALLEST_LENGTH = 0.0001;

/** Returns the position and scale of a canvas rectangle in the zoomed view. */
export const projectBlurOverlayRect = ({
  x,
  y,
  width,
  height,
  camera,
}: Rectangle & { camera?: CameraProjection | null }): Rectangle & { scale: number } => {
  // The negated comparison also returns the rectangle unchanged for a zoom of NaN.
  if (!camera || !(camera.zoom > 1.0001)) return { x, y, width, height, scale: 1 };
  const from = projectCanvasPointThroughCamera(x, y, camera);
  const to = projectCanvasPointThroughCamera(x + width, y + height, camera);
  const projected = {
    x: Math.min(from.x, to.x),
    y: Math.min(from.y, to.y),
    width: Math.abs(to.x - from.x),
    height: Math.abs(to.y - from.y),
  };
  // Takes the larger of both ratios. The lower limit on the divisors prevents a division by zero
  // for empty rectangles.
  const scale = Math.max(
    projected.width / Math.max(width, SMALLEST_LENGTH),
    projected.height / Math.max(height, SMALLEST_LENGTH),
  );
  return { ...projected, scale };
};
