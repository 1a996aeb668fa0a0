import type { CropRegion, Rectangle, Size } from '#contracts/base/geometry';
import type { FrameSettings } from '#contracts/project/project-settings';
import { clamp, isFiniteNumber } from '../base/numbers';
import { hasArea, placeInside } from '../base/rounded-rectangle';
import { placeInPadding } from '../frame/contain-fit-layout';
import { clampZoomCenterToVideoFrame, resolveAutoZoomEdgePaddingPx } from '../zoom/zoom-settings';
import type { ZoomStatePayload } from '../zoom/zoom-state';

const SMALLEST_VIDEO_SCALE = 0.1;

/** The part of a picture that a crop leaves, in its pixels and not rounded. */
export const getSourceRect = ({ width, height }: Size, crop: CropRegion | null | undefined): Rectangle => {
  const whole = { x: 0, y: 0, width, height };
  return crop ? placeInside(whole, crop) : whole;
};

/** Where an export puts the video on its canvas; null when the padding leaves no room. */
export const computeExportVideoLayout = (
  source: Size,
  canvas: Size,
  settings: FrameSettings,
  padding: number,
): Rectangle | null => {
  const margin = Math.max(0, padding);
  const space = { width: canvas.width - 2 * margin, height: canvas.height - 2 * margin };
  if (!hasArea(source) || !hasArea(space)) return null;
  const isCustom = settings.aspectRatio === 'custom';
  const aspect = source.width / source.height;
  const scale =
    isCustom && isFiniteNumber(settings.videoScale) ? Math.max(SMALLEST_VIDEO_SCALE, settings.videoScale / 100) : 1;
  const width = Math.min(space.width, space.height * aspect) * scale;
  const height = Math.min(space.height, space.width / aspect) * scale;
  return {
    x: placeInPadding(space.width, margin, width, isCustom ? settings.horizontalAlignment : undefined),
    y: placeInPadding(space.height, margin, height, isCustom ? settings.verticalAlignment : undefined),
    width: Math.max(1, width),
    height: Math.max(1, height),
  };
};

/**
 * Where a zoom wants the camera, in pixels of the canvas. The corner radius is in pixels of the reference canvas, like
 * the zoom's edge padding, and `layoutScale` is their size on this canvas.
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
