import type { Size } from '#contracts/base/geometry';
import type { ProjectSettings } from '#contracts/project/project-settings';
import { clamp, isFiniteNumber } from '../base/numbers';
import { DEFAULT_SHADOW_SIZE, type ShadowLayer, shadowLayersForSize } from '../frame/shadow-geometry';

export const DEFAULT_CAPTURE_FRAME_PADDING_PX = 64;
export const MAX_CAPTURE_FRAME_PADDING_PX = 320;

const MOST_AUTOMATIC_PADDING_PX = 200;
const DEFAULT_INSET_PX = 12;

/**
 * Returns the automatic padding around a screenshot: a tenth of its shorter side, rounded to a multiple of four pixels.
 */
export const resolveAutoCaptureFramePadding = (dimensions: Size | null | undefined): number => {
  const shortSide = Math.min(dimensions?.width ?? 0, dimensions?.height ?? 0);
  if (!(shortSide > 0 && isFiniteNumber(shortSide))) return DEFAULT_CAPTURE_FRAME_PADDING_PX;
  return clamp(4 * Math.round((0.1 * shortSide) / 4), DEFAULT_CAPTURE_FRAME_PADDING_PX, MOST_AUTOMATIC_PADDING_PX);
};

interface CaptureFrameMetrics {
  inset: number;
  borderRadius: number;
  strokeWidth: number;
  shadowLayers: ShadowLayer[];
}

/** Returns the lengths of a screenshot's frame in pixels of the rendered picture. */
export const resolveCaptureFrameMetrics = (
  { video }: Pick<ProjectSettings, 'video'>,
  renderScale: number,
): CaptureFrameMetrics => {
  const scale = isFiniteNumber(renderScale) ? Math.max(0, renderScale) : 1;
  const { inset, borderRadius, stroke, shadow } = video;
  return {
    inset: inset?.enabled ? Math.max(1, inset.width ?? DEFAULT_INSET_PX) * scale : 0,
    borderRadius: Math.max(0, borderRadius) * scale,
    strokeWidth: Math.max(0, stroke.width) * scale,
    shadowLayers: shadowLayersForSize(shadow.size ?? DEFAULT_SHADOW_SIZE).map((layer) => ({
      ...layer,
      blur: layer.blur * scale,
      offsetY: layer.offsetY * scale,
      spread: layer.spread * scale,
    })),
  };
};

/** Returns the scale of a rendered picture relative to its displayed size. */
export const resolveCaptureOverlayRenderScale = (
  renderedWidth: number,
  renderedHeight: number,
  shownWidth: number,
  shownHeight: number,
): number => {
  const sides = [renderedWidth, renderedHeight, shownWidth, shownHeight];
  if (!sides.every((side) => side > 0 && isFiniteNumber(side))) return 1;
  return Math.max(0.01, Math.min(renderedWidth / shownWidth, renderedHeight / shownHeight));
};
