/** Where layers go when they are dragged together, nudged or aligned. Distances are fractions of the canvas. */
import type { Point, Rectangle } from '#contracts/base/geometry';
import { clamp } from '#render-model/base/numbers';
import { boundsOfPoints, moveRectWithin, resizeRectByStep } from '#shared/boxes/unit-geometry.ts';
import type { AlignAxis, AlignPosition } from '#ui-kit/buttons/capture-align-buttons.tsx';
import type { CaptureCanvasMetrics } from '../geometry/canvas-metrics';
import { clampLineMove, isLineShape, lengthenLine, resolveLine, translateLine } from '../geometry/line-geometry';
import { moveTextLayer, resolveTextLayerBox } from '../geometry/text-geometry';
import { type CaptureLayerSnapshot, type CaptureLayerUpdate, pointsOfAnnotation } from './layers';

/** Null for an annotation without points. */
export function resolveLayerBox(layer: CaptureLayerSnapshot, metrics: CaptureCanvasMetrics): Rectangle | null {
  if (layer.kind === 'annotation') return boundsOfPoints(pointsOfAnnotation(layer.data));
  return layer.kind === 'text' ? resolveTextLayerBox(layer.data, metrics) : layer.data;
}

/** Moves a layer as far as it stays on the canvas. */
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

/** Grows or shrinks a box from its top-left corner, or a line at its end. Null for a layer that can't follow. */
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

/** Boxes and lines align to the screenshot, texts to the whole canvas, annotations not at all. */
export function alignLayer(
  layer: CaptureLayerSnapshot,
  axis: AlignAxis,
  position: AlignPosition,
  metrics: CaptureCanvasMetrics,
): CaptureLayerUpdate | null {
  const { kind, data } = layer;
  if (kind === 'annotation') return null;
  if (kind === 'text') {
    // Without a position a text follows its alignment, also when its words or the canvas change.
    const partial =
      axis === 'horizontal'
        ? { horizontalAlignment: horizontalAlignments[position], positionX: undefined }
        : { verticalAlignment: verticalAlignments[position], positionY: undefined };
    return { kind, id: data.id, partial };
  }
  const [start, length] = axis === 'horizontal' ? (['x', 'width'] as const) : (['y', 'height'] as const);
  const { imageRect } = metrics;
  const target = clamp(imageRect[start] + shares[position] * (imageRect[length] - data[length]), 0, 1 - data[length]);
  if (kind === 'shape' && isLineShape(data)) {
    const by = { x: 0, y: 0, [start]: target - data[start] };
    return { kind, id: data.id, partial: translateLine(resolveLine(data), by, metrics) };
  }
  return { kind, id: data.id, partial: { [start]: target } };
}
