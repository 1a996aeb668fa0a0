/*
 * Gathers what a worker needs to draw an export: plain scene data, values from the plan, tuning
 * from the performance policy, and new bitmaps made from the page's images.
 */
import type { ExportContext } from '../run/export-context';
import { toWorkerPerformanceTuning } from '../runtime/performance-policy';
import type { WorkerImageOverlayBitmapPayload, WorkerSetup } from '../worker/worker-protocol';

/**
 * Converts the images one after another, in the order of the map. An image that fails is logged
 * and left out, so the result can be shorter than the map.
 */
async function createOverlayBitmaps(images: ReadonlyMap<string, HTMLImageElement>) {
  const bitmaps: WorkerImageOverlayBitmapPayload[] = [];
  for (const [src, image] of images) {
    try {
      bitmaps.push({ src, bitmap: await createImageBitmap(image) });
    } catch (error) {
      console.warn('[video-encoder] Failed to create image overlay bitmap.', src, error);
    }
  }
  return bitmaps;
}

/** Copies an export's scene for a worker, with its own bitmaps. */
export async function createWorkerSetup(
  { scene, plan, media, policy }: ExportContext,
  images: ReadonlyMap<string, HTMLImageElement> = media.overlayImages,
): Promise<WorkerSetup> {
  const { settings, cropRegion, cursorData, cursorSettings, annotationData } = scene;
  const { blurOverlays, imageOverlays, textOverlays, subtitleCaptions, subtitlePreset } = scene;
  // A wallpaper that can't be converted rejects the whole setup, unlike an overlay image. Without
  // a wallpaper, the empty value is passed on.
  return {
    ...{ settings, cropRegion, cursorData, cursorSettings, annotationData },
    ...{ blurOverlays, imageOverlays, textOverlays, subtitleCaptions, subtitlePreset },
    fps: plan.fps,
    layoutScale: plan.layoutScale,
    compression: scene.exportSettings.compression,
    performanceTuning: toWorkerPerformanceTuning(policy),
    wallpaperBitmap: media.wallpaper && (await createImageBitmap(media.wallpaper)),
    imageOverlayBitmaps: await createOverlayBitmaps(images),
  };
}
