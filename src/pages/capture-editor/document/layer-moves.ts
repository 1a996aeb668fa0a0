/** Movements of layers: dragging several together, nudging and aligning. Distances are fractions of the canvas. */
import type { Point, Rectangle } from '#contracts/base/geometry';
import { clamp } from '#render-model/base/numbers';
import { difference, lengthOf } from '#render-model/base/vectors';
import {
  addPoints,
  boundsOfPoints,
  boundsOfRects,
  centerOf,
  clampMoveOfPoints,
  clampRect,
  moveRectWithin,
  resizeRectByStep,
} from '#shared/boxes/unit-geometry.ts';
import type { AlignAxis, AlignPosition } from '#ui-kit/buttons/capture-align-buttons.tsx';
import type { CaptureCanvasMetrics } from '../geometry/canvas-metrics';
import { clampLineMove, isLineShape, lengthenLine, resolveLine, translateLine } from '../geometry/line-geometry';
import { moveTextLayer, resolveTextLayerBox } from '../geometry/text-geometry';
import { type CaptureLayerSnapshot, type CaptureLayerUpdate, pointsOfAnnotation } from './layers';

/** Returns the box of a layer, or null for a freehand drawing without points. */
export function resolveLayerBox(layer: CaptureLayerSnapshot, metrics: CaptureCanvasMetrics): Rectangle | null {
  if (layer.kind === 'annotation') return boundsOfPoints(pointsOfAnnotation(layer.data));
  return layer.kind === 'text' ? resolveTextLayerBox(layer.data, metrics) : layer.data;
}

const ROUNDING_ERROR = 1e-9;

/** Whether a movement is too small to be seen. A layer that can't move any further must not get an edit. */
export const isNegligibleMove = (by: Point): boolean => lengthOf(by) < ROUNDING_ERROR;

function limitMove({ kind, data }: CaptureLayerSnapshot, by: Point, metrics: CaptureCanvasMetrics): Point {
  if (kind === 'annotation') return clampMoveOfPoints(pointsOfAnnotation(data), by);
  if (kind === 'shape' && isLineShape(data)) return clampLineMove(resolveLine(data), by);
  if (kind !== 'text') return difference(moveRectWithin(data, by), data);
  const center = centerOf(resolveTextLayerBox(data, metrics));
  const { positionX = center.x, positionY = center.y } = moveTextLayer(data, metrics, by);
  return difference({ x: positionX, y: positionY }, center);
}

const nearerToZero = (a: number, b: number) => (Math.abs(a) < Math.abs(b) ? a : b);

/** Limits a movement so that all layers stay on the canvas and keep their distances. */
export const limitGroupMove = (
  layers: readonly CaptureLayerSnapshot[],
  by: Point,
  metrics: CaptureCanvasMetrics,
): Point =>
  layers
    .map((layer) => limitMove(layer, by, metrics))
    .reduce((a, b) => ({ x: nearerToZero(a.x, b.x), y: nearerToZero(a.y, b.y) }), by);

/** Moves a layer, at most up to the edge of the canvas. */
export function moveLayer(layer: CaptureLayerSnapshot, by: Point, metrics: CaptureCanvasMetrics): CaptureLayerUpdate {
  const { kind, data } = layer;
  if (kind === 'annotation') return { kind, id: data.id, edit: { translation: by } };
  if (kind === 'text') return { kind, id: data.id, partial: moveTextLayer(data, metrics, by) };
  if (kind === 'shape' && isLineShape(data)) {
    const line = resolveLine(data);
    return { kind, id: data.id, partial: translateLine(line, clampLineMove(line, by), metrics) };
  }
  return { kind, id: data.id, partial: moveRectWithin(data, by) };
}

/** Moves layers together into a part of the canvas, by the shortest distance. */
export function moveIntoView(
  layers: readonly CaptureLayerSnapshot[],
  room: Rectangle,
  metrics: CaptureCanvasMetrics,
): CaptureLayerUpdate[] {
  const placed = layers.flatMap((layer) => {
    const box = resolveLayerBox(layer, metrics);
    if (!box) return [];
    const { x, y } = centerOf(box);
    // Uses the text's stored position. The displayed text may be elsewhere, because it is always moved into the canvas.
    const { positionX = x, positionY = y } = layer.kind === 'text' ? layer.data : {};
    const storedOffset = { x: positionX - x, y: positionY - y };
    return [{ layer, storedOffset, box: { ...box, ...addPoints(box, storedOffset) } }];
  });
  const bounds = boundsOfRects(placed.map(({ box }) => box));
  if (!bounds) return [];
  const by = difference(clampRect(bounds, { width: 0, height: 0 }, room), bounds);
  return placed.map(({ layer, storedOffset }) => moveLayer(layer, addPoints(by, storedOffset), metrics));
}

/** Resizes a box from its top left corner, or a line at its end. Returns null if the layer can't be resized. */
export function resizeLayer(
  layer: CaptureLayerSnapshot,
  step: Point,
  metrics: CaptureCanvasMetrics,
): CaptureLayerUpdate | null {
  const { kind, data } = layer;
  if (kind === 'annotation' || kind === 'text') return null;
  if (kind === 'shape' && isLineShape(data)) {
    const partial = lengthenLine(resolveLine(data), step, metrics);
    return partial && { kind, id: data.id, partial };
  }
  return { kind, id: data.id, partial: resizeRectByStep(data, step) };
}

const shares = { start: 0, center: 0.5, end: 1 };
const horizontalAlignments = { start: 'left', center: 'center', end: 'right' } as const;
const verticalAlignments = { start: 'top', center: 'middle', end: 'bottom' } as const;

/** Aligns boxes and lines to the screenshot, and texts to the whole canvas. Freehand drawings can't be aligned. */
export function alignLayer(
  layer: CaptureLayerSnapshot,
  axis: AlignAxis,
  position: AlignPosition,
  metrics: CaptureCanvasMetrics,
): CaptureLayerUpdate | null {
  const { kind, data } = layer;
  if (kind === 'annotation') return null;
  if (kind === 'text') {
    // Removes the text's position, so that the text follows its alignment, even when its words or the canvas change.
    const partial =
      axis === 'horizontal'
        ? { horizontalAlignment: horizontalAlignments[position], positionX: undefined }
        : { verticalAlignment: verticalAlignments[position], positionY: undefined };
    return { kind, id: data.id, partial };
  }
  const [start, length] = axis === 'horizontal' ? (['x', 'width'] as const) : (['y', 'height'] as const);
  const { imageRect } = metrics;
  const target = clamp(imageRect[start] + shares[position] * (imageRect[length] - data[length]), 0, 1 - data[length]);
  const by = { x: 0, y: 0, [start]: target - data[start] };
  if (isNegligibleMove(by)) return null;
  if (kind === 'shape' && isLineShape(data)) {
    return { kind, id: data.id, partial: translateLine(resolveLine(data), by, metrics) };
  }
  return { kind, id: data.id, partial: { [start]: target } };
}
