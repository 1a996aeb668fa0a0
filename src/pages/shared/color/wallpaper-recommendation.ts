/*
 * Looks up a wallpaper size by aspect ratio, or takes the size of a custom canvas. Ratios without
 * an entry, and missing settings, get 1920 × 1080.
 */
import type { FrameSettings } from '#contracts/project/project-settings';

const SMALLEST_SIZES: Partial<Record<FrameSettings['aspectRatio'], [width: number, height: number]>> = {
  '9:16': [1080, 1920],
  '1:1': [1080, 1080],
  '16:10': [1920, 1200],
  '4:5': [1080, 1350],
};

/** Returns the recommended minimum size of a wallpaper for the shape of the canvas. */
export function getWallpaperRecommendation(video: FrameSettings | undefined): { minWidth: number; minHeight: number } {
  const [width, height] =
    video?.aspectRatio === 'custom'
      ? [video.customCanvasWidth, video.customCanvasHeight]
      : (SMALLEST_SIZES[video?.aspectRatio ?? 'fit'] ?? [1920, 1080]);
  // Rounds to whole pixels and keeps both sides at 1 or more, so callers can divide by the height.
  return { minWidth: Math.max(1, Math.round(width)), minHeight: Math.max(1, Math.round(height)) };
}
