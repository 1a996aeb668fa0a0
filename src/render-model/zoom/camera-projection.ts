import type { Point } from '#contracts/base/geometry';

/** How the zoom camera shows the canvas. */
export interface CameraProjection {
  canvasWidth: number;
  canvasHeight: number;
  /** The canvas point that shows at the canvas's centre. */
  centerX: number;
  centerY: number;
  zoom: number;
}

export const projectCanvasPointThroughCamera = (x: number, y: number, camera: CameraProjection): Point => ({
  x: camera.canvasWidth / 2 + (x - camera.centerX) * camera.zoom,
  y: camera.canvasHeight / 2 + (y - camera.centerY) * camera.zoom,
});
