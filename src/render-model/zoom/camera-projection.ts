import type { Point } from '#contracts/base/geometry';

/** The zoomed view: the part of the canvas that is visible. */
export interface CameraProjection {
  canvasWidth: number;
  canvasHeight: number;
  /** Horizontal centre of the view on the canvas. */
  centerX: number;
  centerY: number;
  zoom: number;
}

export const projectCanvasPointThroughCamera = (x: number, y: number, camera: CameraProjection): Point => ({
  x: camera.canvasWidth / 2 + (x - camera.centerX) * camera.zoom,
  y: camera.canvasHeight / 2 + (y - camera.centerY) * camera.zoom,
});
