import type { Rectangle, Size } from '#contracts/base/geometry';
import type { BlurOverlay, ImageOverlay } from '#contracts/project/overlays';
import { clamp } from '#render-model/base/numbers';
import { hasArea } from '#render-model/base/rounded-rectangle';
import { drawInRoundedRectangle } from '#render-model/base/smooth-clip';
import { applyBlurOverlaysToCanvas, layoutMosaic } from '#render-model/overlays/blur-overlay-render';
import { applyImageOverlaysToCanvasWithSources } from '#render-model/overlays/image-overlay-render';
import { rectToPixels } from '#shared/boxes/unit-geometry.ts';

type Context = OffscreenCanvasRenderingContext2D;

/** Returns the smallest area of whole pixels that contains the boxes, which are fractions of the canvas. */
function findPixelsUnder(boxes: readonly Rectangle[], canvas: Size): Rectangle {
  const span = (start: 'x' | 'y', side: keyof Size) =>
    [
      clamp(Math.floor(Math.min(...boxes.map((box) => box[start])) * canvas[side]), 0, canvas[side]),
      clamp(Math.ceil(Math.max(...boxes.map((box) => box[start] + box[side])) * canvas[side]), 0, canvas[side]),
    ] as const;
  const [[x, right], [y, bottom]] = [span('x', 'width'), span('y', 'height')];
  return { x, y, width: right - x, height: bottom - y };
}

/**
 * Draws image layers. The context must be scaled to pixels of the canvas at export scale 1, whose size is `natural`.
 */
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

/**
 * Draws blur layers as mosaics of the canvas's content. The context must be scaled to pixels of the canvas at export
 * scale 1.
 */
export function drawBlurLayers(
  context: Context,
  overlays: readonly BlurOverlay[],
  natural: Size,
  createCanvas: (size: Size) => Context,
): void {
  const { width, height } = context.canvas;
  const under = findPixelsUnder(overlays, context.canvas);
  if (overlays.length === 0 || !hasArea(under)) return;
  // Blurs read from a copy of the picture, so that overlapping ones don't pixelate each other.
  const copy = createCanvas(under);
  copy.drawImage(context.canvas, -under.x, -under.y);
  const opaque = createCanvas({ width: 1, height: 1 });
  opaque.fillRect(0, 0, 1, 1);
  const draw = (overlay: BlurOverlay, mode: GlobalCompositeOperation, source: Context, from: Rectangle) => {
    context.globalCompositeOperation = mode;
    applyBlurOverlaysToCanvas({
      ctx: context,
      source: source.canvas,
      overlays: [overlay],
      time: 0,
      sourceX: from.x,
      sourceY: from.y,
      sourceWidth: from.width,
      sourceHeight: from.height,
      destX: 0,
      destY: 0,
      destWidth: natural.width,
      destHeight: natural.height,
      useOverlayRenderScale: true,
    });
  };
  for (const overlay of overlays) {
    const box = rectToPixels(overlay, natural);
    drawInRoundedRectangle(context, box, layoutMosaic(overlay, box, true).radius, () => {
      const square = { ...overlay, cornerRadius: 0 };
      context.save();
      // Erases the content under the mosaic first. It would otherwise show through partly transparent cells, such as
      // those of a translucent window.
      draw(square, 'destination-out', opaque, { x: 0, y: 0, width: 1, height: 1 });
      draw(square, 'lighter', copy, { x: -under.x, y: -under.y, width, height });
      context.restore();
    });
  }
  Object.assign(copy.canvas, { width: 0, height: 0 });
}
