import type { Rectangle } from '#contracts/base/geometry';
import type { BackgroundSettings } from '#contracts/project/background-settings';
import type { ProjectSettings } from '#contracts/project/project-settings';
import { rectToPixels } from '#shared/boxes/unit-geometry.ts';
import { drawCaptureBackground } from '../drawing/background-drawing';
import { drawFramedScreenshot } from '../drawing/frame-drawing';
import { type CaptureCanvasMetrics, displayScaleOf } from '../geometry/canvas-metrics';
import { fetchImageBlob } from '../source/capture-bitmap';

/** A mosaic needs no more detail than the stage can show. */
const LONGEST_SCREENSHOT_SIDE_PX = 1600;

export interface FramedCopyInputs {
  url: string;
  settings: ProjectSettings;
  metrics: CaptureCanvasMetrics;
}

/** Keeps the last result while its inputs stay the same. A failure is not kept. */
function keepLast<Inputs extends unknown[], Result>(build: (...inputs: Inputs) => Promise<Result>) {
  let last: { inputs: Inputs; result: Result } | null = null;
  return async (...inputs: Inputs): Promise<Result> => {
    if (!last?.inputs.every((input, index) => input === inputs[index]))
      last = { inputs, result: await build(...inputs) };
    return last!.result;
  };
}

function createSurface(width: number, height: number): OffscreenCanvasRenderingContext2D {
  const context = new OffscreenCanvas(width, height).getContext('2d');
  if (!context) throw new Error('No canvas is available for the blur preview.');
  return context;
}

/** Decodes and shrinks away from the page's thread. */
async function shrinkScreenshot(url: string, { x, y, width, height }: Rectangle): Promise<OffscreenCanvas> {
  const scale = Math.min(1, LONGEST_SCREENSHOT_SIDE_PX / Math.max(width, height));
  const bitmap = await createImageBitmap(await fetchImageBlob(url), x, y, width, height, {
    resizeWidth: Math.ceil(width * scale),
    resizeHeight: Math.ceil(height * scale),
    resizeQuality: 'medium',
  });
  const context = createSurface(bitmap.width, bitmap.height);
  context.drawImage(bitmap, 0, 0);
  bitmap.close();
  return context.canvas;
}

async function renderCaptureBackground(background: BackgroundSettings, width: number, height: number) {
  const context = createSurface(width, height);
  await drawCaptureBackground(context, background, { width, height });
  return context.canvas;
}

/**
 * The stage shows the frame as separate elements, so the mosaics are made from a picture of it at its size on the
 * screen. Ask for one copy at a time.
 */
export function createFramedCopyRenderer() {
  const getScreenshot = keepLast(shrinkScreenshot);
  const getBackground = keepLast(renderCaptureBackground);

  return async function renderFramedCapture({ url, settings, metrics }: FramedCopyInputs): Promise<OffscreenCanvas> {
    const [picture, background] = await Promise.all([
      getScreenshot(url, metrics.sourceCrop).catch(() => null),
      getBackground(settings.background, metrics.width, metrics.height),
    ]);
    const context = createSurface(metrics.width, metrics.height);
    context.drawImage(background, 0, 0);
    drawFramedScreenshot(context, {
      settings,
      scale: displayScaleOf(metrics),
      imageRect: rectToPixels(metrics.imageRect, metrics),
      source: picture && { picture, crop: { x: 0, y: 0, width: picture.width, height: picture.height } },
    });
    return context.canvas;
  };
}
