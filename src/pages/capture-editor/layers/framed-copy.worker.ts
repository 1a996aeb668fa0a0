import type { Rectangle } from '#contracts/base/geometry';
import type { ProjectSettings } from '#contracts/project/project-settings';
import { createLastFileDecoder, type PictureFile } from '#render-model/base/picture-files';
import { drawWallpaperBackground } from '#render-model/wallpaper/wallpaper-background';
import { applyWallpaperEffects, hasActiveWallpaperEffects } from '#render-model/wallpaper/wallpaper-effects';
import { rectToPixels } from '#shared/boxes/unit-geometry.ts';
import { paintCaptureBackground } from '../drawing/background-drawing';
import { drawFramedScreenshot } from '../drawing/frame-drawing';
import type { Pixels } from '../drawing/mosaic-cells';
import { type CaptureCanvasMetrics, displayScaleOf } from '../geometry/canvas-metrics';

export interface FramedCopyRequest {
  settings: ProjectSettings;
  metrics: CaptureCanvasMetrics;
  /** Either is null when it can't be read. */
  screenshot: PictureFile | null;
  wallpaper: PictureFile | null;
}

/** A mosaic needs no more detail than the stage can show. */
const LONGEST_SCREENSHOT_SIDE_PX = 1600;

const decodeWallpaper = createLastFileDecoder();
let shrunk: { key: string; bitmap: ImageBitmap } | null = null;

async function shrinkScreenshot({ name, blob }: PictureFile, { x, y, width, height }: Rectangle): Promise<ImageBitmap> {
  const key = [name, x, y, width, height].join(' ');
  if (shrunk?.key === key) return shrunk.bitmap;
  const scale = Math.min(1, LONGEST_SCREENSHOT_SIDE_PX / Math.max(width, height));
  const bitmap = await createImageBitmap(blob, x, y, width, height, {
    resizeWidth: Math.ceil(width * scale),
    resizeHeight: Math.ceil(height * scale),
    resizeQuality: 'medium',
  });
  shrunk?.bitmap.close();
  shrunk = { key, bitmap };
  return bitmap;
}

async function render({ settings, metrics, screenshot, wallpaper: wallpaperFile }: FramedCopyRequest): Promise<Pixels> {
  const picture = screenshot && (await shrinkScreenshot(screenshot, metrics.sourceCrop).catch(() => null));
  const wallpaper = wallpaperFile && (await decodeWallpaper(wallpaperFile).catch(() => null));
  const { background } = settings;
  const { width, height } = metrics;
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!;
  if (hasActiveWallpaperEffects(background.effects)) {
    drawWallpaperBackground(context, background, metrics, wallpaper);
    applyWallpaperEffects(context, width, height, background.effects);
  } else {
    paintCaptureBackground(context, background, metrics, wallpaper);
  }
  drawFramedScreenshot(context, {
    settings,
    scale: displayScaleOf(metrics),
    imageRect: rectToPixels(metrics.imageRect, metrics),
    source: picture && { picture, crop: { x: 0, y: 0, width: picture.width, height: picture.height } },
  });
  // As a plain record: a message would copy an `ImageData`, even with its buffer transferred.
  return { width, height, data: context.getImageData(0, 0, width, height).data };
}

addEventListener('message', async ({ data }: MessageEvent<FramedCopyRequest>) => {
  const copy = await render(data).catch(() => null);
  postMessage(copy, { transfer: copy ? [copy.data.buffer] : [] });
});
