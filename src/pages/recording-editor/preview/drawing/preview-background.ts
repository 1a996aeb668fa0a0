import type { Size } from '#contracts/base/geometry';
import type { ProjectSettings } from '#contracts/project/project-settings';
import { recordEditorPerformanceSample } from '#page-services/diagnostics/editor-performance';
import { rememberFor } from '#render-model/base/remember';
import { hasActiveWallpaperEffects } from '#render-model/wallpaper/wallpaper-effects';
import { getWallpaperImage } from '#render-model/wallpaper/wallpaper-images';
import {
  requestWallpaperBackgroundRaster,
  wallpaperBackgroundRasterKey,
} from '#render-model/wallpaper/wallpaper-rasters';
import { getBackgroundPictureUrl } from '#render-model/wallpaper/wallpapers';
import { merge } from '../../document/pieces';

export interface PreviewBackground {
  settings: ProjectSettings;
  wallpaper: CanvasImageSource | null;
}

interface FoundBackground extends PreviewBackground {
  /** Whether the wallpaper or its effects are still loading. */
  isPending: boolean;
}

/** Removes the wallpaper's transform, because the rendered background is already cropped. */
const withoutTransform = rememberFor((settings: ProjectSettings) =>
  merge(settings, { background: merge(settings.background, { wallpaperTransform: undefined }) }),
);

/**
 * Returns a function that finds the background with its effects. The previous one stays until the worker has rendered
 * the next, or the plain picture would flash at every step of a slider.
 */
export function createBackgroundSource(
  onReady: () => void,
): (settings: ProjectSettings, size: Size) => FoundBackground {
  /** The last request for a background that failed. Repeating it would fail again at every frame. */
  let failed: { key: string; wallpaper: HTMLImageElement | null } | null = null;
  let lastRaster: ImageBitmap | null = null;
  let applied: CanvasImageSource | null = null;

  function find(settings: ProjectSettings, { width, height }: Size): FoundBackground {
    const { background } = settings;
    const url = getBackgroundPictureUrl(background);
    const key = wallpaperBackgroundRasterKey(background, width, height, url);
    if (failed?.key === key || (!url && !background.effects)) {
      lastRaster = null;
      return { settings, wallpaper: failed?.key === key ? failed.wallpaper : null, isPending: false };
    }
    const fail = (wallpaper: HTMLImageElement | null) => () => {
      failed = { key, wallpaper };
      onReady();
    };
    const wallpaper = url ? getWallpaperImage(url, onReady, fail(null)) : null;
    let raster: ImageBitmap | null = null;
    if (wallpaper || !url) {
      const request = { slot: 'recording-preview', key, background, width, height, wallpaper, onReady };
      raster = requestWallpaperBackgroundRaster({ ...request, allowStaleFallback: false, onError: fail(wallpaper) });
      lastRaster = raster ?? lastRaster;
    }
    const isPending = !raster && (Boolean(url && !wallpaper) || hasActiveWallpaperEffects(background.effects));
    // Uses the last picture unless the cache has removed it. The cache closes removed bitmaps, which then have no
    // width.
    return lastRaster?.width
      ? { settings: withoutTransform(settings), wallpaper: lastRaster, isPending }
      : { settings, wallpaper, isPending };
  }

  return (settings, size) => {
    const found = find(settings, size);
    if (found.wallpaper !== applied) {
      applied = found.wallpaper;
      const details = { outcome: applied instanceof ImageBitmap ? 'raster-applied' : 'base-applied', ...size };
      recordEditorPerformanceSample({ metric: 'preview-background-compositor', details });
    }
    return found;
  };
}
