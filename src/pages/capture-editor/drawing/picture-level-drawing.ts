import type { Rectangle, Size } from '#contracts/base/geometry';
import type { BackgroundSettings } from '#contracts/project/background-settings';
import type { BlurOverlay, ImageOverlay } from '#contracts/project/overlays';
import { clamp } from '#render-model/base/numbers';
import { hasArea } from '#render-model/base/rounded-rectangle';
import { applyBlurOverlaysToCanvas } from '#render-model/overlays/blur-overlay-render';
import { applyImageOverlaysToCanvasWithSources } from '#render-model/overlays/image-overlay-render';
import { paintCaptureBackground } from './background-drawing';

type Context = OffscreenCanvasRenderingContext2D;

/** The whole pixels around boxes that are given in fractions of a canvas. */
function findPixelsUnder(boxes: readonly Rectangle[], canvas: Size): Rectangle {
  const span = (start: 'x' | 'y', side: keyof Size) =>
    [
      clamp(Math.floor(Math.min(...boxes.map((box) => box[start])) * canvas[side]), 0, canvas[side]),
      clamp(Math.ceil(Math.max(...boxes.map((box) => box[start] + box[side])) * canvas[side]), 0, canvas[side]),
    ] as const;
  const [[x, right], [y, bottom]] = [span('x', 'width'), span('y', 'height')];
  return { x, y, width: right - x, height: bottom - y };
}

/** Paints image layers. The context counts in pixels of the canvas at scale 1, whose size is `natural`. */
export function drawImageLayers(
  context: Context,
  overlays: readonly ImageOverlay[],
  sources: ReadonlyMap<string, CanvasImageSource>,
  natural: Size,
): void {
  context.imageSmoothingQuality = 'high';
  const destination = { destX: 0, destY: 0, destWidth: natural.width, destHeight: natural.height };
  applyImageOverlaysToCanvasWithSources({ ctx: context, overlays, time: 0, sources, ...destination });
}

/** Hides what the canvas shows by now under the mosaics of blur layers. The context counts as for image layers. */
export function drawBlurLayers(
  context: Context,
  overlays: readonly BlurOverlay[],
  background: BackgroundSettings,
  natural: Size,
  createCanvas: (size: Size) => Context,
): void {
  const { width, height } = context.canvas;
  const under = findPixelsUnder(overlays, context.canvas);
  if (overlays.length === 0 || !hasArea(under)) return;
  // Where two overlap, each is a mosaic of the picture, not of the other.
  const copy = createCanvas(under);
  copy.drawImage(context.canvas, -under.x, -under.y);
  // A cell that is transparent in part would let through what it hides.
  copy.globalCompositeOperation = 'destination-over';
  paintCaptureBackground(copy, background, under, null);
  context.save();
  // What is transparent stays so, such as the corners of a window.
  context.globalCompositeOperation = 'source-atop';
  applyBlurOverlaysToCanvas({
    ctx: context,
    source: copy.canvas,
    overlays,
    time: 0,
    sourceX: -under.x,
    sourceY: -under.y,
    sourceWidth: width,
    sourceHeight: height,
    destX: 0,
    destY: 0,
    destWidth: natural.width,
    destHeight: natural.height,
    useOverlayRenderScale: true,
  });
  context.restore();
  Object.assign(copy.canvas, { width: 0, height: 0 });
}
