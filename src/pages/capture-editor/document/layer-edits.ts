/** Edits of layers, as functions from document to document. Unchanged parts keep their identity. */
import type { Point, Rectangle } from '#contracts/base/geometry';
import type { AnnotationStroke } from '#contracts/capture/annotation-document';
import type { AnnotationLayer, CaptureManifest, CaptureTextLayer, PngSize } from '#contracts/project/capture-manifest';
import { isFiniteNumber } from '#render-model/base/numbers';
import {
  clampMoveOfPoints,
  isUsableRect,
  mapPointBetweenRects,
  mapRectBetweenRects,
} from '#shared/boxes/unit-geometry.ts';
import { CAPTURE_ANNOTATION_BRUSH } from './capture-defaults';
import {
  type AnnotationEdit,
  type CaptureLayerKind,
  type CaptureLayerRecords,
  type CaptureLayerRef,
  type CaptureLayerSnapshot,
  type CaptureLayerUpdate,
  createLayerId,
  LAYER_KINDS,
  type LayerPatch,
  layersOfKind,
  nextMarkerNumber,
  normalizeRenderScale,
  pointsOfAnnotation,
  readCreationTime,
  replaceLayers,
} from './layers';

type Layer = CaptureLayerRecords[CaptureLayerKind];

function editList(
  document: CaptureManifest,
  kind: CaptureLayerKind,
  edit: (layers: readonly Layer[]) => readonly Layer[],
): CaptureManifest {
  const edited = { ...document, [LAYER_KINDS[kind].list]: edit(layersOfKind(document, kind)) };
  return kind === 'shape' ? { ...edited, nextShapeNumber: nextMarkerNumber(edited.shapeOverlays) } : edited;
}

export const patchLayer = <Patched extends object>(layer: Patched, patch: LayerPatch<Patched>): Patched =>
  Object.fromEntries(Object.entries({ ...layer, ...patch }).filter(([, value]) => value !== undefined)) as Patched;

const editStrokes = (layer: AnnotationLayer, edit: (stroke: AnnotationStroke) => AnnotationStroke) => ({
  ...layer,
  data: { ...layer.data, strokes: layer.data.strokes.map(edit) },
});

const movePoints = (layer: AnnotationLayer, move: (point: Point) => Point): AnnotationLayer =>
  editStrokes(layer, (stroke) => ({ ...stroke, points: stroke.points.map((point) => ({ ...point, ...move(point) })) }));

/** Changes a freehand drawing. A movement stops where one of the drawing's points reaches an edge of the canvas. */
function applyAnnotationEdit(layer: AnnotationLayer, { translation, color, brush }: AnnotationEdit) {
  let edited = layer;
  if (translation) {
    const shift = clampMoveOfPoints(pointsOfAnnotation(layer), translation);
    edited = movePoints(edited, ({ x, y }) => ({ x: x + shift.x, y: y + shift.y }));
  }
  if (color) edited = editStrokes(edited, (stroke) => ({ ...stroke, color }));
  if (!brush) return edited;
  return {
    ...edited,
    data: { ...edited.data, brush: { ...(edited.data.brush ?? CAPTURE_ANNOTATION_BRUSH), ...brush } },
  };
}

const applyUpdate = (layer: Layer, update: CaptureLayerUpdate): Layer =>
  update.kind === 'annotation'
    ? applyAnnotationEdit(layer as AnnotationLayer, update.edit)
    : patchLayer(layer, update.partial);

export function updateLayers(document: CaptureManifest, updates: readonly CaptureLayerUpdate[]): CaptureManifest {
  const lastUpdates = new Map(updates.map((update) => [`${update.kind}:${update.id}`, update]));
  return [...lastUpdates.values()].reduce(
    (edited, update) =>
      editList(edited, update.kind, (layers) =>
        layers.map((layer) => (layer.id === update.id ? applyUpdate(layer, update) : layer)),
      ),
    document,
  );
}

export const appendLayers = (document: CaptureManifest, added: readonly CaptureLayerSnapshot[]): CaptureManifest =>
  added.reduce((edited, { kind, data }) => editList(edited, kind, (layers) => [...layers, data]), document);

/** Adds copies of layers with new ids. They are stacked in the order of the originals. */
export const insertLayers = (document: CaptureManifest, copied: readonly CaptureLayerSnapshot[]): CaptureManifest =>
  appendLayers(
    document,
    [...copied]
      .sort((a, b) => readCreationTime(a.data) - readCreationTime(b.data))
      .map(
        ({ kind, data }) =>
          ({ kind, data: { ...data, id: createLayerId(LAYER_KINDS[kind].idPrefix) } }) as CaptureLayerSnapshot,
      ),
  );

export const deleteLayers = (document: CaptureManifest, refs: readonly CaptureLayerRef[]): CaptureManifest =>
  refs.reduce(
    (edited, { kind, id }) => editList(edited, kind, (layers) => layers.filter((layer) => layer.id !== id)),
    document,
  );

/**
 * Returns the scale of a new blur's mosaic cells, which is at least the screenshot's resolution. Cells that hide a text
 * on an enlarged display could otherwise be too small in the exported file.
 */
export const chooseBlurScale = (pngDimensions: PngSize | null, scaleOfStage = 1): number =>
  normalizeRenderScale(Math.max(pngDimensions?.pixelsPerPoint ?? 1, scaleOfStage));

/** Adds the scale for drawing lines and mosaic cells to blur and shape layers that have none. */
export function hydrateOverlayRenderScale(document: CaptureManifest, scale: number): CaptureManifest {
  const hasScale = ({ renderScale }: { renderScale?: number }) => isFiniteNumber(renderScale);
  if (document.blurOverlays.every(hasScale) && document.shapeOverlays.every(hasScale)) return document;
  const hydrate = <Scaled extends { renderScale?: number }>(layer: Scaled, renderScale: number): Scaled =>
    hasScale(layer) ? layer : { ...layer, renderScale: normalizeRenderScale(renderScale) };
  return {
    ...document,
    blurOverlays: document.blurOverlays.map((blur) => hydrate(blur, chooseBlurScale(document.pngDimensions, scale))),
    shapeOverlays: document.shapeOverlays.map((shape) => hydrate(shape, scale)),
  };
}

export function applyGlobalColorToAll(document: CaptureManifest): CaptureManifest {
  const color = document.globalColor;
  return {
    ...document,
    shapeOverlays: document.shapeOverlays.map((shape) => ({
      ...shape,
      color,
      fillColor: shape.fillColor ? color : null,
    })),
    textOverlays: document.textOverlays.map((text) => ({ ...text, color })),
    annotations: document.annotations.map((annotation) => applyAnnotationEdit(annotation, { color })),
  };
}

/** Area of the screenshot on the canvas before and after a change of its frame, in fractions. */
interface CaptureFrameTransform {
  from: Rectangle;
  to: Rectangle;
}

/** Keeps a stroke's thickness in proportion to the screenshot when the screenshot's size on the canvas changes. */
function keepStrokeThickness(
  { data, ...layer }: AnnotationLayer,
  { from, to }: CaptureFrameTransform,
): AnnotationLayer {
  const { sourceWidth, sourceHeight } = data;
  if (!sourceWidth || !sourceHeight) return { ...layer, data };
  const size = {
    sourceWidth: (sourceWidth * from.width) / to.width,
    sourceHeight: (sourceHeight * from.height) / to.height,
  };
  return { ...layer, data: { ...data, ...size } };
}

function mapCoordinates(
  name: string,
  x: number | undefined,
  y: number | undefined,
  { from, to }: CaptureFrameTransform,
) {
  if (!isFiniteNumber(x) || !isFiniteNumber(y)) return {};
  const point = mapPointBetweenRects({ x, y }, from, to);
  return { [`${name}X`]: point.x, [`${name}Y`]: point.y };
}

const mapBox = <Box extends Rectangle>(box: Box, { from, to }: CaptureFrameTransform) =>
  mapRectBetweenRects(box, from, to);

export const CANVAS_CENTER: Point = { x: 0.5, y: 0.5 };

/**
 * Returns the coordinates at which the user has placed a text. A missing coordinate follows the text's alignment. If
 * the only stored one is the canvas's centre, it counts as missing, too, or a centred headline would move with the
 * screenshot.
 */
export function findManualPosition({ positionX: x, positionY: y }: CaptureTextLayer): Partial<Point> {
  const [hasX, hasY] = [isFiniteNumber(x), isFiniteNumber(y)];
  return {
    ...(hasX && (hasY || x !== CANVAS_CENTER.x) && { x }),
    ...(hasY && (hasX || y !== CANVAS_CENTER.y) && { y }),
  };
}

/** Functions that move the coordinates of each kind of layer with the screenshot. */
const LAYER_POSITION_MAPPERS: {
  [Kind in CaptureLayerKind]: (
    layer: CaptureLayerRecords[Kind],
    transform: CaptureFrameTransform,
  ) => CaptureLayerRecords[Kind];
} = {
  image: mapBox,
  blur: mapBox,
  shape: (shape, transform) => ({
    ...mapBox(shape, transform),
    ...mapCoordinates('start', shape.startX, shape.startY, transform),
    ...mapCoordinates('curve', shape.curveX, shape.curveY, transform),
    ...mapCoordinates('end', shape.endX, shape.endY, transform),
  }),
  text(text, { from, to }) {
    const place = findManualPosition(text);
    const moved = mapPointBetweenRects({ ...CANVAS_CENTER, ...place }, from, to);
    return {
      ...text,
      ...(place.x !== undefined && { positionX: moved.x }),
      ...(place.y !== undefined && { positionY: moved.y }),
    };
  },
  annotation: (layer, transform) =>
    keepStrokeThickness(
      movePoints(layer, (point) => mapPointBetweenRects(point, transform.from, transform.to)),
      transform,
    ),
};

/** Moves the layers with the screenshot, so that each stays on the same pixels. */
export function remapLayersForFrame(document: CaptureManifest, transform: CaptureFrameTransform): CaptureManifest {
  if (!isUsableRect(transform.from) || !isUsableRect(transform.to)) return document;
  return replaceLayers(document, (kind) => {
    const map = LAYER_POSITION_MAPPERS[kind] as (layer: Layer, transform: CaptureFrameTransform) => Layer;
    return layersOfKind(document, kind).map((layer) => map(layer, transform));
  });
}
