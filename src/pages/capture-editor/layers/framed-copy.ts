import type { ProjectSettings } from '#contracts/project/project-settings';
import { createLastFileReader } from '#render-model/base/picture-files';
import { withoutEmbeddedPicture } from '#render-model/wallpaper/wallpaper-rasters';
import { getBackgroundPictureUrl } from '#render-model/wallpaper/wallpapers';
import type { Pixels } from '../drawing/mosaic-cells';
import type { CaptureCanvasMetrics } from '../geometry/canvas-metrics';
import type { FramedCopyRequest } from './framed-copy.worker';

export interface FramedCopyInputs {
  url: string;
  settings: ProjectSettings;
  metrics: CaptureCanvasMetrics;
}

/**
 * The stage shows the frame as separate elements, so the mosaics are made from a picture of it at its size on the
 * screen. A worker draws it, since that takes longer than a step of a slider may. Ask for one copy at a time.
 */
export function createFramedCopyRenderer() {
  const readScreenshot = createLastFileReader();
  const readWallpaper = createLastFileReader();
  let worker: Worker | null = null;

  function stop(): void {
    worker?.terminate();
    worker = null;
  }

  async function render({ url, settings, metrics }: FramedCopyInputs): Promise<Pixels> {
    const wallpaperUrl = getBackgroundPictureUrl(settings.background);
    const [screenshot, wallpaper] = await Promise.all([
      readScreenshot(url).catch(() => null),
      wallpaperUrl ? readWallpaper(wallpaperUrl).catch(() => null) : null,
    ]);
    worker ??= new Worker(new URL('./framed-copy.worker.ts', import.meta.url), { type: 'module' });
    const asked = worker;
    return new Promise((resolve, reject) => {
      const fail = () => reject(new Error("The blur preview couldn't be drawn."));
      asked.onmessage = ({ data }: MessageEvent<Pixels | null>) => (data ? resolve(data) : fail());
      asked.onerror = () => {
        stop();
        fail();
      };
      const framing = { ...settings, background: withoutEmbeddedPicture(settings.background) };
      asked.postMessage({ settings: framing, metrics, screenshot, wallpaper } satisfies FramedCopyRequest);
    });
  }

  return { render, stop };
}
