/*
 * Builds new layers and the edits that add them to a capture document. The create functions return
 * plain records with a fresh id, while the edits run them only when applied to a document and pass
 * the result to `appendLayers`. Colour, crop, picture size and marker number therefore come from
 * the document at that moment, and applying one edit twice adds two layers with different ids.
 */
import type { Point, Rectangle, Size } from '#contracts/base/geometry';
import type { AnnotationDocument } from '#contracts/capture/annotation-document';
import type { CaptureManifest, CaptureTextLayer, ShapeKind, ShapeOverlay } from '#contracts/project/capture-manifest';
import type { BlurOverlay, ImageOverlay } from '#contracts/project/overlays';
import { isFiniteNumber } from '#render-model/base/numbers';
import { hasArea } from '#render-model/base/rounded-rectangle';
import { getCanvasCropCenter } from '#render-model/frame/canvas-crop';
import { DEFAULT_CAPTURE_TEXT_LAYER, DEFAULT_SHAPE_STROKE_WIDTH } from './capture-defaults';
import { appendLayers, chooseBlurScale } from './layer-edits';
import { type CaptureEdit, type CaptureLayerSnapshot, createLayerId, LAYER_KINDS, nextMarkerNumber } from './layers';

const CAPTURE_TEXT_SIZE_THRESHOLDS = [900, 1100, 1300, 1500, 1700, 1900];
const NEW_BLUR_CELL_PX = 8;

/**
 * Time range of image and blur layers, which are always visible on a screenshot. Recordings use the same types with
 * other times.
 */
export const ALWAYS_SHOWN = { startTime: 0, endTime: Number.POSITIVE_INFINITY };

/**
 * The source size is left out, not stored as zero, when the natural size is missing or has no
 * area.
 */
export const createImageLayer = (src: string, box: Rectangle, naturalSize?: Size): ImageOverlay => ({
  id: createLayerId(LAYER_KINDS.image.idPrefix),
  ...ALWAYS_SHOWN,
  ...box,
  src,
  ...(naturalSize && hasArea(naturalSize) && { sourceWidth: naturalSize.width, sourceHeight: naturalSize.height }),
});

export const createBlurLayer = (box: Rectangle, renderScale: number): BlurOverlay => ({
  id: createLayerId(LAYER_KINDS.blur.idPrefix),
  ...ALWAYS_SHOWN,
  ...box,
  pixelSize: NEW_BLUR_CELL_PX,
  renderScale,
});

function chooseFontSize(pngDimensions: Size | null): number {
  if (!pngDimensions || !hasArea(pngDimensions)) return DEFAULT_CAPTURE_TEXT_LAYER.fontSize;
  const shortSide = Math.min(pngDimensions.width, pngDimensions.height);
  // Adds 4 for each threshold that the short side exceeds. A 1920 × 1080 picture passes only 900
  // and gets 36; a short side of exactly 900 stays at 32, and one above 1900 reaches the maximum
  // of 56.
  return 32 + 4 * CAPTURE_TEXT_SIZE_THRESHOLDS.filter((threshold) => shortSide > threshold).length;
}

/** Creates a text in the centre of the visible canvas. */
export function createTextLayer({ pngDimensions, canvasCropRegion, globalColor }: CaptureManifest): CaptureTextLayer {
  const center = getCanvasCropCenter(canvasCropRegion);
  // The fields after the defaults must stay there, because later ones override the size, position
  // and colour of the defaults.
  return {
    id: createLayerId(LAYER_KINDS.text.idPrefix),
    ...DEFAULT_CAPTURE_TEXT_LAYER,
    fontSize: chooseFontSize(pngDimensions),
    positionX: center.x,
    positionY: center.y,
    color: globalColor,
  };
}

/**
 * `start` and `end` take effect only together; one alone is dropped, as is a `renderScale` that
 * isn't finite.
 */
export interface NewShapeExtras {
  renderScale?: number | undefined;
  direction?: ShapeOverlay['direction'];
  start?: Point;
  end?: Point;
}

/**
 * Only numbered markers get a fill and a number. The number is one above the highest in use, so
 * markers 1, 2 and 5 are followed by 6, and gaps aren't filled.
 */
export const createShapeLayer = (
  { globalColor, shapeOverlays }: CaptureManifest,
  kind: ShapeKind,
  box: Rectangle,
  { renderScale, direction, start, end }: NewShapeExtras = {},
): ShapeOverlay => ({
  id: createLayerId(LAYER_KINDS.shape.idPrefix),
  kind,
  ...box,
  color: globalColor,
  fillColor: kind === 'numbered' ? globalColor : null,
  strokeWidth: DEFAULT_SHAPE_STROKE_WIDTH,
  ...(isFiniteNumber(renderScale) && { renderScale }),
  ...(direction && { direction }),
  ...(start && end && { startX: start.x, startY: start.y, endX: end.x, endY: end.y }),
  ...(kind === 'numbered' && { number: nextMarkerNumber(shapeOverlays) }),
});

/**
 * Postpones `create` until the edit is applied, so that it reads the current document and makes a
 * new id each time.
 */
const addLayer =
  (create: (document: CaptureManifest) => CaptureLayerSnapshot): CaptureEdit =>
  (document) =>
    appendLayers(document, [create(document)]);

export const addImageOverlay = (...image: Parameters<typeof createImageLayer>) =>
  addLayer(() => ({ kind: 'image', data: createImageLayer(...image) }));
export const addBlurOverlay = (box: Rectangle, renderScale?: number) =>
  addLayer(({ pngDimensions }) => ({
    kind: 'blur',
    data: createBlurLayer(box, chooseBlurScale(pngDimensions, renderScale)),
  }));
/**
 * Needs no arguments, so this is the edit itself, unlike its neighbours, which return one.
 */
export const addTextOverlay = addLayer((document) => ({ kind: 'text', data: createTextLayer(document) }));
export const addShapeOverlay = (kind: ShapeKind, box: Rectangle, extras?: NewShapeExtras) =>
  addLayer((document) => ({ kind: 'shape', data: createShapeLayer(document, kind, box, extras) }));
export const addAnnotation = (data: AnnotationDocument) =>
  addLayer(() => ({ kind: 'annotation', data: { id: createLayerId(LAYER_KINDS.annotation.idPrefix), data } }));
