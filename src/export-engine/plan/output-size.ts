import type { RecordingResolution } from '#contracts/application/preferences';
import type { Size } from '#contracts/base/geometry';
import { getOwn } from '#contracts/base/get-own';
import type { FrameAspectRatio, FrameSettings } from '#contracts/project/project-settings';
import { clamp, isFiniteNumber } from '#render-model/base/numbers';
import { hasArea } from '#render-model/base/rounded-rectangle';
import { ASPECT_RATIO_VALUES } from '#render-model/frame/canvas-crop';
import { EXPORT_RESOLUTION_WIDTHS } from '#render-model/frame/export-resolutions';

const REFERENCE = { width: 1920, height: 1080 };
const DEFAULT_FRAME_RATE = 30;

export const resolveExportFrameRate = (frameRate: unknown): number =>
  isFiniteNumber(frameRate) ? clamp(Math.round(frameRate), 1, 240) : DEFAULT_FRAME_RATE;

const getRatio = (aspectRatio: FrameAspectRatio, source: Size | null): number => {
  if (aspectRatio === 'fit' && source && hasArea(source)) return source.width / source.height;
  return getOwn(ASPECT_RATIO_VALUES, aspectRatio) ?? 16 / 9;
};

/**
 * Returns the size of the reference canvas, in whose pixels paddings and corner radii are set. `source` is the size of
 * the cropped recording.
 */
export const resolveExportLayoutSize = (settings: FrameSettings, source: Size | null): Size => {
  if (settings.aspectRatio === 'custom') {
    return { width: Math.max(1, settings.customCanvasWidth), height: Math.max(1, settings.customCanvasHeight) };
  }
  const ratio = getRatio(settings.aspectRatio, source);
  return {
    width: clamp(REFERENCE.height * ratio, 1, REFERENCE.width),
    height: clamp(REFERENCE.width / ratio, 1, REFERENCE.height),
  };
};

/** Rounds to an even number, as video encoders need it. */
const toEven = (length: number): number => {
  const whole = Math.max(2, Math.round(length));
  return whole + (whole % 2);
};

/** Returns the size of the canvas for composing frames. A resolution sets its longer side. */
export const resolveExportOutputSize = (
  settings: FrameSettings,
  resolution: RecordingResolution,
  source: Size | null,
): Size => {
  const { width, height } = resolveExportLayoutSize(settings, source);
  const scale = (EXPORT_RESOLUTION_WIDTHS[resolution] ?? EXPORT_RESOLUTION_WIDTHS['720p']) / Math.max(width, height);
  return { width: toEven(width * scale), height: toEven(height * scale) };
};

/** Returns the number of output pixels in one pixel of the reference canvas. */
export const computeLayoutScaleFactor = (output: Size, settings: FrameSettings, source: Size | null): number => {
  const layout = resolveExportLayoutSize(settings, source);
  return Math.max(0.0001, Math.min(output.width / layout.width, output.height / layout.height));
};
