import type { CropRegion, Rectangle, Size } from '#contracts/base/geometry';
import type { FrameSettings } from '#contracts/project/project-settings';
import { clamp } from '../base/numbers';
import { hasArea, placeInside } from '../base/rounded-rectangle';
import { computeContainFitLayout } from '../frame/contain-fit-layout';
import { clampZoomCenterToVideoFrame, resolveAutoZoomEdgePaddingPx } from '../zoom/zoom-settings';
import type { ZoomStatePayload } from '../zoom/zoom-state';

/** Minimum size of the video in percent. */
const SMALLEST_VIDEO_SCALE = 10;

/** Returns the cropped part of a picture in its pixels, without rounding. */
export const getSourceRect = ({ width, height }: Size, crop: CropRegion | null | undefined): Rectangle => {
  const whole = { x: 0, y: 0, width, height };
  return crop ? placeInside(whole, crop) : whole;
};

/**
 * Returns the largest padding that a canvas can have. A canvas with the video's own shape can be so low or narrow that a
 * usual padding would leave no room for the video.
 */
export const getLargestPadding = (
  { width, height }: Size,
  { aspectRatio }: Pick<FrameSettings, 'aspectRatio'>,
): number => (aspectRatio === 'fit' ? Math.min(width, height) / 3 : Number.POSITIVE_INFINITY);

/**
 * Returns the video's rectangle on its canvas, or null if the padding leaves no room. `pixel` is the size of a canvas
 * pixel.
 */
export const computeExportVideoLayout = (
  source: Size,
  canvas: Size,
  settings: FrameSettings,
  padding: number,
  pixel = 1,
): Rectangle | null => {
  const margin = clamp(padding, 0, getLargestPadding(canvas, settings));
  if (!hasArea(source) || !hasArea({ width: canvas.width - 2 * margin, height: canvas.height - 2 * margin }))
    return null;
  const { videoScale, horizontalAlignment, verticalAlignment } = settings;
  const { videoX, videoY, drawWidth, drawHeight } = computeContainFitLayout({
    sourceWidth: source.width,
    sourceHeight: source.height,
    canvasWidth: canvas.width,
    canvasHeight: canvas.height,
    padding: margin,
    aspectRatioMode: settings.aspectRatio,
    videoScale: Math.max(SMALLEST_VIDEO_SCALE, videoScale),
    horizontalAlignment,
    verticalAlignment,
    pixel,
  });
  return { x: videoX, y: videoY, width: Math.max(1, drawWidth), height: Math.max(1, drawHeight) };
};

/**
 * Returns the target of a zoom in canvas pixels. `layoutScale` converts the corner radius and the zoom's edge padding,
 * which are set for a canvas that fits into 1920 × 1080.
 */
export const aimZoomCamera = (
  zoomState: ZoomStatePayload,
  canvas: Size,
  video: Rectangle,
  { borderRadius, layoutScale = 1 }: { borderRadius: number; layoutScale?: number },
): { centerX: number; centerY: number; zoom: number } => {
  const zoom = Math.max(1, zoomState.zoomLevel);
  const { snapToVideoEdge } = zoomState;
  const center = clampZoomCenterToVideoFrame({
    canvasWidth: canvas.width,
    canvasHeight: canvas.height,
    videoX: video.x,
    videoY: video.y,
    drawWidth: video.width,
    drawHeight: video.height,
    zoom,
    centerX: clamp(zoomState.centerX, 0, 1),
    centerY: clamp(zoomState.centerY, 0, 1),
    snapToVideoEdge,
    edgePaddingPx: snapToVideoEdge ? resolveAutoZoomEdgePaddingPx(zoomState, borderRadius) * layoutScale : 0,
    blend: zoomState.cameraOverlayBlend,
  });
  return { ...center, zoom };
};
