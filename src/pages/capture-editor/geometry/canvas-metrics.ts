import type { Rectangle, Size } from '#contracts/base/geometry';
import type { ProjectSettings } from '#contracts/project/project-settings';
import { type CaptureFrameLayout, leavesRoomForBackground } from '#render-model/screenshot/capture-frame-layout';
import { resolveCaptureOverlayRenderScale } from '#render-model/screenshot/capture-framing';
import { rectToFractions } from '#shared/boxes/unit-geometry.ts';

const STAGE_SIDE_MARGINS_PX = 32;
const STAGE_HEIGHT_SHARE = 0.8;

/** The canvas's start, middle and end, then the screenshot's start and end. */
export type SnapLines = readonly [number, number, number, number, number];

/** Page pixels for each pixel of the canvas at export scale 1. */
export interface CanvasScale {
  scaleX: number;
  scaleY: number;
}

/** How the framed canvas is shown. Its own size is that on the screen, in whole page pixels. */
export interface CaptureCanvasMetrics extends Size, CanvasScale {
  /** The canvas at export scale 1. */
  naturalWidth: number;
  naturalHeight: number;
  /** The screenshot, in fractions of the canvas. */
  imageRect: Rectangle;
  snapLines: { x: SnapLines; y: SnapLines };
  /** The pixels of the PNG that are shown. */
  sourceCrop: Rectangle;
}

/** Shows the canvas as large as the stage allows, also beyond its natural size. */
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

/** As in a PNG: a JPG has a background in any case. */
export const showsBackground = ({ video }: ProjectSettings, { imageRect }: CaptureCanvasMetrics): boolean =>
  leavesRoomForBackground(video, { width: 1, height: 1, imageRect });

/** The rounding of the two sides makes their scales differ a little. */
export const displayScaleOf = ({ scaleX, scaleY }: CanvasScale): number => Math.min(scaleX, scaleY);

/** What a layer made now keeps, so that its lines stay as wide as they look at this size. */
export const renderScaleOf = ({ naturalWidth, naturalHeight, width, height }: CaptureCanvasMetrics): number =>
  resolveCaptureOverlayRenderScale(naturalWidth, naturalHeight, width, height);
