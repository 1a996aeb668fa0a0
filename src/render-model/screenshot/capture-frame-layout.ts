import type { Rectangle, Size } from '#contracts/base/geometry';
import { getOwn } from '#contracts/base/get-own';
import type { CaptureManifest } from '#contracts/project/capture-manifest';
import type { FrameAspectRatio, FrameSettings, ProjectSettings } from '#contracts/project/project-settings';
import { resolvePixelCropRect } from '../frame/canvas-crop';
import { computeContainFitLayout } from '../frame/contain-fit-layout';
import { resolveCaptureFrameMetrics } from './capture-framing';

const UNKNOWN_PNG_SIZE: Size = { width: 1280, height: 720 };

const fixedRatios: Partial<Record<FrameAspectRatio, number>> = {
  '9:16': 9 / 16,
  '1:1': 1,
  '16:9': 16 / 9,
  '16:10': 1.6,
  '4:5': 0.8,
};

/** Size of the framed canvas in whole pixels, and the screenshot's position on it. */
export interface CaptureFrameLayout extends Size {
  imageRect: Rectangle;
}

export function resolvePngSize(pngDimensions: Size | null): Size {
  const { width, height } = pngDimensions ?? UNKNOWN_PNG_SIZE;
  return { width: Math.max(1, width), height: Math.max(1, height) };
}

/** Returns the part of the PNG that is visible in the frame, in pixels. */
export function resolveVisibleSource({
  pngDimensions,
  cropRegion,
}: Pick<CaptureManifest, 'pngDimensions' | 'cropRegion'>): Rectangle {
  const size = resolvePngSize(pngDimensions);
  return resolvePixelCropRect(cropRegion, size.width, size.height) ?? { x: 0, y: 0, ...size };
}

function growToAspectRatio({ width, height }: Size, video: FrameSettings, source: Size): Size {
  if (video.aspectRatio === 'fit') return { width, height };
  const ratio =
    video.aspectRatio === 'custom'
      ? Math.max(1, video.customCanvasWidth) / Math.max(1, video.customCanvasHeight)
      : (getOwn(fixedRatios, video.aspectRatio) ?? source.width / source.height);
  return width / ratio < height ? { width: height * ratio, height } : { width, height: width / ratio };
}

/** Calculates the frame around the visible part of a screenshot, for the editor at scale 1 and for every export. */
export function layoutCaptureFrame(
  settings: Pick<ProjectSettings, 'video'>,
  source: Size,
  scale = 1,
): CaptureFrameLayout {
  const margin = Math.max(0, settings.video.padding * scale) + resolveCaptureFrameMetrics(settings, scale).inset;
  const image = { width: Math.max(1, source.width * scale), height: Math.max(1, source.height * scale) };
  const framed = { width: image.width + 2 * margin, height: image.height + 2 * margin };
  const grown = growToAspectRatio(framed, settings.video, image);
  const [width, height] = [Math.max(1, Math.round(grown.width)), Math.max(1, Math.round(grown.height))];
  const { videoX, videoY, drawWidth, drawHeight } = computeContainFitLayout({
    sourceWidth: image.width,
    sourceHeight: image.height,
    canvasWidth: Math.max(1, width - 2 * margin),
    canvasHeight: Math.max(1, height - 2 * margin),
    padding: 0,
    aspectRatioMode: 'fit',
  });
  return { width, height, imageRect: { x: margin + videoX, y: margin + videoY, width: drawWidth, height: drawHeight } };
}

/**
 * Whether the background is visible around the screenshot. Otherwise, it would only fill the screenshot's own
 * transparent parts, such as a window's corners.
 */
export const leavesRoomForBackground = (
  { borderRadius }: FrameSettings,
  { width, height, imageRect }: CaptureFrameLayout,
): boolean => borderRadius > 0 || imageRect.width < width || imageRect.height < height;
