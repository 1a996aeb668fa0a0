import type { ProjectSettings } from '#contracts/project/project-settings';
import { createLastFileReader, nameOfPicture, type PictureFile } from '#render-model/base/picture-files';
import { withoutEmbeddedPicture } from '#render-model/wallpaper/wallpaper-rasters';
import { getBackgroundPictureUrl } from '#render-model/wallpaper/wallpapers';
import type { PictureLevel } from '../document/picture-levels';
import type { Pixels } from '../drawing/mosaic-cells';
import type { CaptureCanvasMetrics } from '../geometry/canvas-metrics';
import type { FramedCopyRequest } from './framed-copy.worker';

export interface FramedCopyInputs {
  url: string;
  settings: ProjectSettings;
  metrics: CaptureCanvasMetrics;
  levels: readonly PictureLevel[];
}

/** Creates a function that reads the pictures of image layers. It caches the last ones and skips unreadable ones. */
function createPicturesReader() {
  let known = new Map<string, Promise<PictureFile | null>>();
  return async (urls: readonly string[]): Promise<PictureFile[]> => {
    const read = (url: string) => known.get(url) ?? createLastFileReader()(url).catch(() => null);
    known = new Map(urls.map((url) => [url, read(url)]));
    return (await Promise.all(known.values())).filter((file) => file !== null);
  };
}

/**
 * Creates a renderer for the pictures that blur layers pixelate. The editor shows the frame as HTML elements, so a
 * worker draws the frame again at its size on the screen. Wait for a result before the next call.
 */
export function createFramedCopyRenderer() {
  const readScreenshot = createLastFileReader();
  const readWallpaper = createLastFileReader();
  const readPictures = createPicturesReader();
  let worker: Worker | null = null;

  function stop(): void {
    worker?.terminate();
    worker = null;
  }

  async function render({ url, settings, metrics, levels }: FramedCopyInputs): Promise<Pixels[]> {
    const wallpaperUrl = getBackgroundPictureUrl(settings.background);
    const [screenshot, wallpaper, pictures] = await Promise.all([
      readScreenshot(url).catch(() => null),
      wallpaperUrl ? readWallpaper(wallpaperUrl).catch(() => null) : null,
      readPictures(levels.flatMap(({ images }) => images.map(({ src }) => src))),
    ]);
    const namedLevels = levels.map(({ images, blurs }) => ({
      images: images.map((image) => ({ ...image, src: nameOfPicture(image.src) })),
      blurs,
    }));
    worker ??= new Worker(new URL('./framed-copy.worker.ts', import.meta.url), { type: 'module' });
    const usedWorker = worker;
    return new Promise((resolve, reject) => {
      const fail = () => reject(new Error("The blur preview couldn't be drawn."));
      usedWorker.onmessage = ({ data }: MessageEvent<Pixels[] | null>) => (data ? resolve(data) : fail());
      usedWorker.onerror = () => {
        stop();
        fail();
      };
      const framing = { ...settings, background: withoutEmbeddedPicture(settings.background) };
      const request = { settings: framing, metrics, levels: namedLevels, screenshot, wallpaper, pictures };
      usedWorker.postMessage(request satisfies FramedCopyRequest);
    });
  }

  return { render, stop };
}
