import type { Rectangle, Size } from '#contracts/base/geometry';
import type { ProjectSettings } from '#contracts/project/project-settings';
import { type CaptureFrameLayout, leavesRoomForBackground } from '#render-model/screenshot/capture-frame-layout';
import { resolveCaptureOverlayRenderScale } from '#render-model/screenshot/capture-framing';
import { rectToFractions } from '#shared/boxes/unit-geometry.ts';

const STAGE_SIDE_MARGINS_PX = 32;
const STAGE_HEIGHT_SHARE = 0.8;

/** Snap positions on one axis: the canvas's start, middle and end, then the screenshot's start and end. */
export type SnapLines = readonly [number, number, number, number, number];

/** Page pixels for each pixel of the canvas at export scale 1. */
export interface CanvasScale {
  scaleX: number;
  scaleY: number;
}

/** Layout of the framed canvas on the screen. `width` and `height` are its size in whole page pixels. */
export interface CaptureCanvasMetrics extends Size, CanvasScale {
  /** Width of the canvas at export scale 1. */
  naturalWidth: number;
  naturalHeight: number;
  /** Area of the screenshot, in fractions of the canvas. */
  imageRect: Rectangle;
  snapLines: { x: SnapLines; y: SnapLines };
  /** Visible part of the PNG, in pixels. */
  sourceCrop: Rectangle;
}

/** Scales the canvas to the largest size that fits the available area, even beyond its natural size. */
export function fitCanvasToStage(layout: CaptureFrameLayout, sourceCrop: Rectangle, stage: Size): CaptureCanvasMetrics {
  const scale = Math.min(
    Math.max(1, stage.width - STAGE_SIDE_MARGINS_PX) / layout.width,
    Math.max(1, stage.height * STAGE_HEIGHT_SHARE) / layout.height,
  );
  const width = Math.max(1, Math.round(layout.width * scale));
  const height = Math.max(1, Math.round(layout.height * scale));
  const imageRect = rectToFractions(layout.imageRect, layout);
  return {
    width,
    height,
    naturalWidth: layout.width,
    naturalHeight: layout.height,
    scaleX: width / layout.width,
    scaleY: height / layout.height,
    imageRect,
    snapLines: {
      x: [0, 0.5, 1, imageRect.x, imageRect.x + imageRect.width],
      y: [0, 0.5, 1, imageRect.y, imageRect.y + imageRect.height],
    },
    sourceCrop,
  };
}

export const naturalSizeOf = ({ naturalWidth, naturalHeight }: CaptureCanvasMetrics): Size => ({
  width: naturalWidth,
  height: naturalHeight,
});

/** Whether the background is visible in a PNG. A JPG always has a background. */
export const showsBackground = ({ video }: ProjectSettings, { imageRect }: CaptureCanvasMetrics): boolean =>
  leavesRoomForBackground(video, { width: 1, height: 1, imageRect });

/** Returns a single display scale. The scales of the two axes differ slightly by rounding. */
export const displayScaleOf = ({ scaleX, scaleY }: CanvasScale): number => Math.min(scaleX, scaleY);

/** Returns the scale that a new layer stores, so that its lines are exported as wide as they look on the screen now. */
export const renderScaleOf = ({ naturalWidth, naturalHeight, width, height }: CaptureCanvasMetrics): number =>
  resolveCaptureOverlayRenderScale(naturalWidth, naturalHeight, width, height);
