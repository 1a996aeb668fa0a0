import type { Size } from '#contracts/base/geometry';
import type { ProjectSettings } from '#contracts/project/project-settings';
import { recordEditorPerformanceSample } from '#page-services/diagnostics/editor-performance';
import { rememberFor } from '#render-model/base/remember';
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

/** A raster is cropped already. */
const withoutTransform = rememberFor((settings: ProjectSettings) =>
  merge(settings, { background: merge(settings.background, { wallpaperTransform: undefined }) }),
);

/** Gives the background with its effects, and the plain one until the worker has rendered that. */
export function createBackgroundSource(
  onReady: () => void,
): (settings: ProjectSettings, size: Size) => PreviewBackground {
  /** Asking again on every frame would fail again on every frame. */
  let failedKey: string | null = null;
  let applied: unknown;

  return (settings, { width, height }) => {
    const { background } = settings;
    const url = getBackgroundPictureUrl(background);
    const key = wallpaperBackgroundRasterKey(background, width, height, url);
    const onError = () => {
      failedKey = key;
    };
    const canAsk = key !== failedKey;
    const wallpaper = url && (canAsk || applied instanceof Image) ? getWallpaperImage(url, onReady, onError) : null;
    const request = { slot: 'recording-preview', key, background, width, height, wallpaper, onReady, onError };
    const raster =
      canAsk && (wallpaper || !url)
        ? requestWallpaperBackgroundRaster({ ...request, allowStaleFallback: false })
        : null;
    if (applied !== (raster ?? wallpaper)) {
      applied = raster ?? wallpaper;
      const details = { outcome: raster ? 'raster-applied' : 'base-applied', width, height };
      recordEditorPerformanceSample({ metric: 'preview-background-compositor', details });
    }
    return raster ? { settings: withoutTransform(settings), wallpaper: raster } : { settings, wallpaper };
  };
}
