import type { Rectangle, Size } from '#contracts/base/geometry';
import type { CaptureExportSettings, CaptureManifest } from '#contracts/project/capture-manifest';
import { measureEditorPerformanceAsync } from '#page-services/diagnostics/editor-performance';
import { resolvePixelCropRect } from '#render-model/frame/canvas-crop';
import { applyBlurOverlaysToCanvas } from '#render-model/overlays/blur-overlay-render';
import { applyImageOverlaysToCanvasWithBitmaps } from '#render-model/overlays/image-overlay-render';
import { drawAnnotation } from '../drawing/annotation-drawing';
import { drawCaptureBackground } from '../drawing/background-drawing';
import { drawFramedScreenshot } from '../drawing/frame-drawing';
import { drawShape } from '../drawing/shape-drawing';
import { drawTextLayout } from '../drawing/text-drawing';
import { layoutCaptureFrame } from '../geometry/frame-layout';
import { layoutTextOverlay } from '../geometry/text-geometry';
import { fetchImageBitmap, loadCaptureBitmap } from '../source/capture-bitmap';
import { computeBalancedCrop } from '../source/source-analysis';

type Context = OffscreenCanvasRenderingContext2D;

export interface ComposedImage extends Size {
  bytes: Uint8Array;
}

const JPEG_QUALITY = 0.92;

/** A canvas that gives its pixels back as soon as the composition is over: at 3x they are half a gigabyte. */
function createCanvas({ width, height }: Size, failure: string, releases: (() => void)[]): Context {
  const canvas = new OffscreenCanvas(width, height);
  releases.push(() => Object.assign(canvas, { width: 0, height: 0 }));
  // In memory: it is read back whole, and may be larger than a graphics card's largest texture.
  const context = canvas.getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error(failure);
  return context;
}

async function resolveSourceCrop(document: CaptureManifest, source: ImageBitmap): Promise<Rectangle> {
  const { width, height } = source;
  const manual = resolvePixelCropRect(document.cropRegion, width, height);
  const balanced =
    !manual && document.settings.video.balance?.enabled ? await computeBalancedCrop(document, source) : null;
  return manual ?? balanced ?? { x: 0, y: 0, width, height };
}

/** Each picture once. One that doesn't load is left out. */
async function loadLayerPictures({ imageOverlays }: CaptureManifest, releases: (() => void)[]) {
  const bitmaps = new Map<string, ImageBitmap>();
  const load = async (src: string) => {
    const bitmap = await fetchImageBitmap(src);
    releases.push(() => bitmap.close());
    bitmaps.set(src, bitmap);
  };
  await Promise.allSettled([...new Set(imageOverlays.map(({ src }) => src))].map(load));
  return bitmaps;
}

function drawBlurs(context: Context, { blurOverlays }: CaptureManifest): void {
  if (blurOverlays.length === 0) return;
  const { width, height } = context.canvas;
  // Where two overlap, each is a mosaic of the picture, not of the other.
  const source = context.canvas.transferToImageBitmap();
  try {
    context.drawImage(source, 0, 0);
    applyBlurOverlaysToCanvas({
      ctx: context,
      source,
      overlays: blurOverlays,
      time: 0,
      sourceX: 0,
      sourceY: 0,
      sourceWidth: width,
      sourceHeight: height,
      destX: 0,
      destY: 0,
      destWidth: width,
      destHeight: height,
      useOverlayRenderScale: true,
    });
  } finally {
    source.close();
  }
}

/** Laid out on the canvas at scale 1, as the stage does, so that a text wraps at the same words in every export. */
function drawLayers(
  context: Context,
  document: CaptureManifest,
  bitmaps: Map<string, ImageBitmap>,
  natural: Size,
): void {
  context.save();
  context.scale(context.canvas.width / natural.width, context.canvas.height / natural.height);
  context.imageSmoothingQuality = 'high';
  const destination = { destX: 0, destY: 0, destWidth: natural.width, destHeight: natural.height };
  applyImageOverlaysToCanvasWithBitmaps({
    ctx: context,
    overlays: document.imageOverlays,
    time: 0,
    bitmaps,
    ...destination,
  });
  for (const shape of document.shapeOverlays) drawShape(context, shape, natural);
  for (const { data } of document.annotations) drawAnnotation(context, data, natural);
  for (const text of document.textOverlays) drawTextLayout(context, layoutTextOverlay(text, natural));
  context.restore();
}

async function encodeCaptureCanvas(
  canvas: OffscreenCanvas,
  format: CaptureExportSettings['format'],
): Promise<ComposedImage> {
  try {
    const blob = await canvas.convertToBlob(
      format === 'jpg' ? { type: 'image/jpeg', quality: JPEG_QUALITY } : { type: 'image/png' },
    );
    return { bytes: new Uint8Array(await blob.arrayBuffer()), width: canvas.width, height: canvas.height };
  } catch (error) {
    throw new Error('Failed to encode capture export.', { cause: error });
  }
}

async function compose(document: CaptureManifest, releases: (() => void)[]): Promise<ComposedImage> {
  const { settings } = document;
  const { format, scale, includeBackground, includeOverlays } = document.exportSettings;
  const picture = await loadCaptureBitmap(document);
  releases.push(() => picture.close());
  const crop = await resolveSourceCrop(document, picture);
  const layout = layoutCaptureFrame(settings, crop, scale);
  const context = createCanvas(layout, 'Failed to create export canvas.', releases);

  if (includeBackground) await drawCaptureBackground(context, settings.background, layout);
  drawFramedScreenshot(context, { settings, scale, imageRect: layout.imageRect, source: { picture, crop } });
  if (includeOverlays) {
    drawBlurs(context, document);
    drawLayers(context, document, await loadLayerPictures(document, releases), layoutCaptureFrame(settings, crop));
  }

  const canvasCrop = resolvePixelCropRect(document.canvasCropRegion, layout.width, layout.height);
  if (!canvasCrop) return encodeCaptureCanvas(context.canvas, format);
  const cropped = createCanvas(canvasCrop, 'Failed to create canvas crop output.', releases);
  cropped.drawImage(context.canvas, -canvasCrop.x, -canvasCrop.y);
  return encodeCaptureCanvas(cropped.canvas, format);
}

/** The document as one encoded picture, by its export settings. Copy, Save and Export all come through here. */
export const composeCaptureExport = (document: CaptureManifest): Promise<ComposedImage> =>
  measureEditorPerformanceAsync('capture-export-compose', async () => {
    const releases: (() => void)[] = [];
    try {
      return await compose(document, releases);
    } finally {
      for (const release of releases) release();
    }
  });
