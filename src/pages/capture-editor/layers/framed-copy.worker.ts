import type { Rectangle, Size } from '#contracts/base/geometry';
import type { ProjectSettings } from '#contracts/project/project-settings';
import { createLastFileDecoder, type PictureFile } from '#render-model/base/picture-files';
import { drawWallpaperBackground } from '#render-model/wallpaper/wallpaper-background';
import { applyWallpaperEffects, hasActiveWallpaperEffects } from '#render-model/wallpaper/wallpaper-effects';
import { rectToPixels } from '#shared/boxes/unit-geometry.ts';
import type { PictureLevel } from '../document/picture-levels';
import { paintCaptureBackground } from '../drawing/background-drawing';
import { drawFramedScreenshot } from '../drawing/frame-drawing';
import type { Pixels } from '../drawing/mosaic-cells';
import { drawBlurLayers, drawImageLayers } from '../drawing/picture-level-drawing';
import { type CaptureCanvasMetrics, displayScaleOf, naturalSizeOf, showsBackground } from '../geometry/canvas-metrics';

export interface FramedCopyRequest {
  settings: ProjectSettings;
  metrics: CaptureCanvasMetrics;
  /** Image layers with the blurs above them. The `src` of each image is the name of a picture file here, not a URL. */
  levels: readonly PictureLevel[];
  pictures: readonly PictureFile[];
  /** Null if the file can't be read. */
  screenshot: PictureFile | null;
  wallpaper: PictureFile | null;
}

/** Longest side of a decoded picture. A mosaic needs no more detail than the screen can show. */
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

let layerPictures = new Map<string, ImageBitmap>();

/** Decodes images, reduced to the detail that a mosaic needs. Bitmaps of the last call are reused. */
async function decodePictures(files: readonly PictureFile[]): Promise<void> {
  const decode = async ({ name, blob }: PictureFile) => {
    const known = layerPictures.get(name);
    if (known) return [name, known] as const;
    const whole = await createImageBitmap(blob);
    const scale = LONGEST_SCREENSHOT_SIDE_PX / Math.max(whole.width, whole.height);
    if (scale >= 1) return [name, whole] as const;
    const resizeWidth = Math.ceil(whole.width * scale);
    const small = await createImageBitmap(whole, { resizeWidth, resizeQuality: 'medium' });
    whole.close();
    return [name, small] as const;
  };
  const results = await Promise.allSettled(files.map(decode));
  const needed = new Map(results.flatMap((result) => (result.status === 'fulfilled' ? [result.value] : [])));
  for (const [name, bitmap] of layerPictures) if (!needed.has(name)) bitmap.close();
  layerPictures = needed;
}

const createContext = ({ width, height }: Size) =>
  new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!;

/** Returns one picture for each level (images with the blurs above them), with the pixels that its blurs hide. */
async function render(request: FramedCopyRequest): Promise<Pixels[]> {
  const { settings, metrics, levels, screenshot, wallpaper: wallpaperFile } = request;
  await decodePictures(request.pictures);
  const picture = screenshot && (await shrinkScreenshot(screenshot, metrics.sourceCrop).catch(() => null));
  const wallpaper = wallpaperFile && (await decodeWallpaper(wallpaperFile).catch(() => null));
  const { background } = settings;
  const { width, height } = metrics;
  const context = createContext(metrics);
  const hasBackground = showsBackground(settings, metrics);
  if (hasBackground && hasActiveWallpaperEffects(background.effects)) {
    drawWallpaperBackground(context, background, metrics, wallpaper);
    applyWallpaperEffects(context, width, height, background.effects);
  } else if (hasBackground) {
    paintCaptureBackground(context, background, metrics, wallpaper);
  }
  drawFramedScreenshot(context, {
    settings,
    scale: displayScaleOf(metrics),
    imageRect: rectToPixels(metrics.imageRect, metrics),
    source: picture && { picture, crop: { x: 0, y: 0, width: picture.width, height: picture.height } },
  });
  const natural = naturalSizeOf(metrics);
  context.scale(metrics.scaleX, metrics.scaleY);
  return levels.map(({ images, blurs }, level) => {
    drawImageLayers(context, images, layerPictures, natural);
    // Uses a plain object. A message would copy an `ImageData`, even if its buffer is transferred.
    const copy = { width, height, data: context.getImageData(0, 0, width, height).data };
    if (level < levels.length - 1) drawBlurLayers(context, blurs, natural, createContext);
    return copy;
  });
}

addEventListener('message', async ({ data }: MessageEvent<FramedCopyRequest>) => {
  const copies = await render(data).catch(() => null);
  postMessage(copies, { transfer: copies?.map((copy) => copy.data.buffer) ?? [] });
});
