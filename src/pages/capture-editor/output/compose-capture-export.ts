import type { Size } from '#contracts/base/geometry';
import { messageOf } from '#contracts/base/message-of';
import { addPixelsPerPoint } from '#contracts/editing/png-resolution';
import type { BackgroundSettings } from '#contracts/project/background-settings';
import type { CaptureExportFormat, CaptureManifest, PngSize } from '#contracts/project/capture-manifest';
import { measureEditorPerformanceAsync } from '#page-services/diagnostics/editor-performance';
import { resolvePixelCropRect } from '#render-model/frame/canvas-crop';
import { layoutCaptureFrame, leavesRoomForBackground } from '#render-model/screenshot/capture-frame-layout';
import { hasActiveWallpaperEffects } from '#render-model/wallpaper/wallpaper-effects';
import { renderWallpaperBackgroundRaster, trimWallpaperRasters } from '#render-model/wallpaper/wallpaper-rasters';
import { getBackgroundPictureUrl } from '#render-model/wallpaper/wallpapers';
import { resolutionOfOutput } from '../document/flatten';
import { applyBalancedCrop, awaitsBalancedCrop, listShownTexts } from '../document/framing';
import type { CaptureLayerKind } from '../document/layers';
import { stackPictures } from '../document/picture-levels';
import { drawAnnotation } from '../drawing/annotation-drawing';
import { paintCaptureBackground } from '../drawing/background-drawing';
import { drawFramedScreenshot } from '../drawing/frame-drawing';
import { drawBlurLayers, drawImageLayers } from '../drawing/picture-level-drawing';
import { drawShape } from '../drawing/shape-drawing';
import { drawTextLayout } from '../drawing/text-drawing';
import { layoutTextOverlay } from '../geometry/text-geometry';
import { captureUrlOf, fetchImageBitmap } from '../source/capture-bitmap';
import { computeBalancedCrop } from '../source/source-analysis';

type Context = OffscreenCanvasRenderingContext2D;

export interface ComposedImage extends PngSize {
  bytes: Uint8Array;
}

const ENCODINGS: Record<CaptureExportFormat, ImageEncodeOptions> = {
  png: { type: 'image/png' },
  jpg: { type: 'image/jpeg', quality: 0.92 },
};
/** The browser's limit for a canvas. Drawing on a larger one seems to work, and only reading the result fails. */
const MOST_CANVAS_PIXELS = 2 ** 28;

export class CanvasTooLargeError extends Error {
  override name = 'CanvasTooLargeError';
}

/** Creates a canvas whose memory is released after the composition. At export scale 3, it takes half a gigabyte. */
function createCanvas({ width, height }: Size, failure: string, releases: (() => void)[]): Context {
  if (width * height > MOST_CANVAS_PIXELS)
    throw new CanvasTooLargeError(`${failure} It has ${width} × ${height} pixels.`);
  const canvas = new OffscreenCanvas(width, height);
  releases.push(() => Object.assign(canvas, { width: 0, height: 0 }));
  // Keeps the canvas in main memory. It is read back completely and may exceed the graphics card's largest texture.
  const context = canvas.getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error(failure);
  return context;
}

/** Adds the automatic crop with equal margins if the editor hasn't computed it yet. */
async function completeBalance(document: CaptureManifest, source: ImageBitmap): Promise<CaptureManifest> {
  const crop = awaitsBalancedCrop(document) ? await computeBalancedCrop(document, source) : null;
  return crop ? applyBalancedCrop(document, crop) : document;
}

/**
 * Decodes all pictures in parallel, each once. The export fails only without the screenshot: a missing wallpaper is
 * replaced by the colour, and a layer's missing picture is left out.
 */
async function loadPictures(document: CaptureManifest, releases: (() => void)[]) {
  const { background } = document.settings;
  const { includeBackground, includeOverlays } = document.exportSettings;
  const wallpaperUrl =
    includeBackground && !hasActiveWallpaperEffects(background.effects) ? getBackgroundPictureUrl(background) : null;
  const layerUrls = includeOverlays ? document.imageOverlays.map(({ src }) => src) : [];
  const bitmaps = new Map<string, ImageBitmap>();
  const load = async (url: string) => {
    const bitmap = await fetchImageBitmap(url);
    releases.push(() => bitmap.close());
    bitmaps.set(url, bitmap);
    return bitmap;
  };
  const loads = [...new Set([captureUrlOf(document), ...layerUrls, ...(wallpaperUrl ? [wallpaperUrl] : [])])].map(load);
  await Promise.allSettled(loads);
  return { screenshot: await loads[0]!, wallpaper: bitmaps.get(wallpaperUrl ?? '') ?? null, bitmaps };
}

async function drawCaptureBackground(
  context: Context,
  background: BackgroundSettings,
  wallpaper: ImageBitmap | null,
): Promise<void> {
  const { width, height } = context.canvas;
  if (!hasActiveWallpaperEffects(background.effects))
    return paintCaptureBackground(context, background, { width, height }, wallpaper);
  try {
    const wallpaperUrl = getBackgroundPictureUrl(background);
    context.drawImage(await renderWallpaperBackgroundRaster({ background, width, height, wallpaperUrl }), 0, 0);
  } catch (error) {
    const reason = messageOf(error) || 'Unknown error';
    throw new Error(`Wallpaper effects could not be prepared for export: ${reason}`, { cause: error });
  }
}

/** Functions that draw the layers above images and blurs, from bottom to top. */
const UPPER_LAYERS: Record<
  Exclude<CaptureLayerKind, 'image' | 'blur'>,
  (context: Context, document: CaptureManifest, natural: Size) => void
> = {
  shape(context, { shapeOverlays }, natural) {
    for (const shape of shapeOverlays) drawShape(context, shape, natural);
  },
  annotation(context, { annotations }, natural) {
    for (const { data } of annotations) drawAnnotation(context, data, natural);
  },
  text(context, document, natural) {
    for (const text of listShownTexts(document)) drawTextLayout(context, layoutTextOverlay(text, natural));
  },
};

/**
 * Draws all layers. They are laid out on the canvas at export scale 1, as in the editor, so that at every export scale
 * texts wrap at the same words and blurs hide as much.
 */
function drawLayers(
  context: Context,
  document: CaptureManifest,
  bitmaps: Map<string, ImageBitmap>,
  natural: Size,
  releases: (() => void)[],
): void {
  context.save();
  context.scale(context.canvas.width / natural.width, context.canvas.height / natural.height);
  const createCopy = (size: Size) => createCanvas(size, 'Failed to create export canvas.', releases);
  for (const { images, blurs } of stackPictures(document)) {
    drawImageLayers(context, images, bitmaps, natural);
    drawBlurLayers(context, blurs, natural, createCopy);
  }
  for (const draw of Object.values(UPPER_LAYERS)) draw(context, document, natural);
  context.restore();
}

/** Encodes the picture. Without its resolution, other programs would show a PNG larger than it was on the screen. */
async function encodeCaptureCanvas(
  { canvas }: Context,
  format: CaptureExportFormat,
  resolution: ReturnType<typeof resolutionOfOutput>,
): Promise<ComposedImage> {
  try {
    const blob = await canvas.convertToBlob(ENCODINGS[format]);
    const encoded = new Uint8Array(await blob.arrayBuffer());
    const storesResolution = format === 'png' && !resolution.isResolutionGuessed;
    const bytes = storesResolution ? addPixelsPerPoint(encoded, resolution.pixelsPerPoint) : encoded;
    return { bytes, width: canvas.width, height: canvas.height, ...resolution };
  } catch (error) {
    throw new Error('Failed to encode capture export.', { cause: error });
  }
}

async function compose(requested: CaptureManifest, releases: (() => void)[]): Promise<ComposedImage> {
  const { settings } = requested;
  const { format, scale, includeBackground, includeOverlays } = requested.exportSettings;
  const { screenshot: picture, wallpaper, bitmaps } = await loadPictures(requested, releases);
  const document = await completeBalance(requested, picture);
  const { width, height } = picture;
  const crop = resolvePixelCropRect(document.cropRegion, width, height) ?? { x: 0, y: 0, width, height };
  const layout = layoutCaptureFrame(settings, crop, scale);
  const context = createCanvas(layout, 'Failed to create export canvas.', releases);

  // A JPG always needs a background, because its transparent parts would turn black.
  if (includeBackground && (format === 'jpg' || leavesRoomForBackground(settings.video, layout)))
    await drawCaptureBackground(context, settings.background, wallpaper);
  drawFramedScreenshot(context, { settings, scale, imageRect: layout.imageRect, source: { picture, crop } });
  if (includeOverlays) drawLayers(context, document, bitmaps, layoutCaptureFrame(settings, crop), releases);

  const canvasCrop = resolvePixelCropRect(document.canvasCropRegion, layout.width, layout.height);
  const resolution = resolutionOfOutput(document);
  if (!canvasCrop) return encodeCaptureCanvas(context, format, resolution);
  const cropped = createCanvas(canvasCrop, 'Failed to create canvas crop output.', releases);
  cropped.drawImage(context.canvas, -canvasCrop.x, -canvasCrop.y);
  return encodeCaptureCanvas(cropped, format, resolution);
}

/** Composes and encodes the document by its export settings. Copy, Save and Export all use this function. */
export const composeCaptureExport = (document: CaptureManifest): Promise<ComposedImage> =>
  measureEditorPerformanceAsync('capture-export-compose', async () => {
    const releases = [trimWallpaperRasters];
    try {
      return await compose(document, releases);
    } finally {
      for (const release of releases) release();
    }
  });
