import type { Point } from '#contracts/base/geometry';
import { clamp, isFiniteNumber, lerp } from '../base/numbers';

export const MAX_ZOOM_LEVEL = 2.5;
export const DEFAULT_ZOOM_TRANSITION_SECONDS = 1;
export const DEFAULT_AUTO_ZOOM_SNAP_TO_VIDEO_EDGE = false;
export const MAX_AUTO_ZOOM_EDGE_PADDING_PX = 80;

/** The distance between the zoomed view and the video's edge is rounded to a multiple of this. */
const INSET_STEP_PX = 4;

export const clampZoomLevel = (level: number): number => (isFiniteNumber(level) ? clamp(level, 1, MAX_ZOOM_LEVEL) : 1);

/** Limits a zoom's centre, in fractions of the video, so that the view stays inside the video. */
export const boundCenterForLevel = ({ x, y }: Point, level: number): Point => {
  const margin = level > 1 ? Math.min(0.5, 1 / (2 * level)) : 0;
  const bound = (value: number) => (isFiniteNumber(value) ? clamp(value, margin, 1 - margin) : 0.5);
  return { x: bound(x), y: bound(y) };
};

/** Returns the minimum distance between the view and the video's edge that hides the rounded corners. */
export const getRoundedCornerSafeInset = (cornerRadiusPx: number): number =>
  cornerRadiusPx > 0 && isFiniteNumber(cornerRadiusPx)
    ? INSET_STEP_PX * Math.floor((cornerRadiusPx * (1 - Math.SQRT1_2)) / INSET_STEP_PX)
    : 0;

/** Fields that zoom points, presets and zoom states share. */
interface EdgeSettings {
  snapToVideoEdge?: boolean;
  snapToVideoEdgePadding?: number | null;
}

export const resolveAutoZoomSnapToVideoEdge = (settings?: EdgeSettings | null): boolean =>
  settings?.snapToVideoEdge ?? DEFAULT_AUTO_ZOOM_SNAP_TO_VIDEO_EDGE;

/**
 * Returns the distance between the view and the video's edge. A positive padding moves the view into the video, a
 * negative one shows the surroundings.
 */
export const resolveAutoZoomEdgePaddingPx = (
  settings: EdgeSettings | null | undefined,
  cornerRadiusPx: number,
): number => {
  const inset = getRoundedCornerSafeInset(cornerRadiusPx);
  const padding = settings?.snapToVideoEdgePadding;
  return isFiniteNumber(padding) ? clamp(padding, -MAX_AUTO_ZOOM_EDGE_PADDING_PX, inset) : inset;
};

interface AxisFrame {
  canvasSize: number;
  videoStart: number;
  drawSize: number;
  /** Centre in fractions of the drawn video. */
  center: number;
}

const clampToVideo = ({ videoStart, drawSize, center }: AxisFrame, zoom: number): number => {
  const half = drawSize / Math.max(2 * zoom, 1);
  const [lowest, highest] = [videoStart + half, videoStart + drawSize - half];
  return lowest <= highest ? clamp(videoStart + center * drawSize, lowest, highest) : videoStart + drawSize / 2;
};

const snapToEdge = (
  { canvasSize, videoStart, drawSize, center }: AxisFrame,
  zoom: number,
  edgePaddingPx: number,
): number => {
  const middle = videoStart + drawSize / 2;
  const room = drawSize / 2 - canvasSize / Math.max(2 * zoom, 1);
  const padding = edgePaddingPx > 0 ? clamp(edgePaddingPx, 0, Math.max(0, room)) : edgePaddingPx;
  const reach = Math.max(0, room - padding);
  return clamp(videoStart + center * drawSize, middle - reach, middle + reach);
};

/**
 * Returns the centre of the zoomed view in canvas pixels. `blend` applies the alignment with the video's edge gradually
 * while the zoom settles.
 */
export const clampZoomCenterToVideoFrame = (view: {
  canvasWidth: number;
  canvasHeight: number;
  videoX: number;
  videoY: number;
  drawWidth: number;
  drawHeight: number;
  zoom: number;
  centerX: number;
  centerY: number;
  snapToVideoEdge: boolean;
  edgePaddingPx: number;
  blend: number;
}): { centerX: number; centerY: number } => {
  const clampAxis = (axis: AxisFrame): number => {
    // Distance between the centres of video and canvas. A video that is aligned to one side of its canvas stays there,
    // and the view stays on the canvas.
    const offCenter = axis.videoStart + axis.drawSize / 2 - axis.canvasSize / 2;
    const plain = clampToVideo(axis, view.zoom) - offCenter / Math.max(view.zoom, 1);
    if (!view.snapToVideoEdge) return plain;
    return lerp(plain, snapToEdge(axis, view.zoom, view.edgePaddingPx), clamp(view.blend, 0, 1));
  };
  return {
    centerX: clampAxis({
      canvasSize: view.canvasWidth,
      videoStart: view.videoX,
      drawSize: view.drawWidth,
      center: view.centerX,
    }),
    centerY: clampAxis({
      canvasSize: view.canvasHeight,
      videoStart: view.videoY,
      drawSize: view.drawHeight,
      center: view.centerY,
    }),
  };
};

/** Returns the centre at which the view's edge lies `backgroundPx` inside the video's edge. */
export const getVideoEdgeAlignedRelativeCenter = ({
  viewportSize,
  drawSize,
  zoom,
  backgroundPx,
}: {
  viewportSize: number;
  drawSize: number;
  zoom: number;
  backgroundPx: number;
}): number => {
  const size = Math.max(drawSize, 1);
  return viewportSize / Math.max(2 * zoom * size, 1) + backgroundPx / size;
};
