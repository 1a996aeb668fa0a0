/** Turns a drag with a drawing tool into a shape. Points are fractions of the canvas, `frame` is its size on screen. */
import type { Point, Rectangle, Size } from '#contracts/base/geometry';
import type { ShapeKind } from '#contracts/project/capture-manifest';
import { difference, distanceBetween, mix } from '#render-model/base/vectors';
import {
  addPoints,
  boxOf,
  clampPoint,
  clampRect,
  rectBetween,
  toFractions,
  toPixels,
} from '#shared/boxes/unit-geometry.ts';
import { type CanvasScale, displayScaleOf } from './canvas-metrics';
import { buildLineShapeRecord, snapToAngleStep } from './line-geometry';

const MARKER_SIDE_PX = 25.6;
/** Smallest side of a numbered marker at export scale 1. The number in a smaller one would be illegible. */
const SMALLEST_EXPORTED_MARKER_PX = 24;
const SHORTEST_LINE = 0.02;
const SMALLEST_RECTANGLE_PX = 1;
/** Smallest side of a blur, a picture or a circle on the screen. Low enough for a blur over one line of text. */
export const SMALLEST_BOX_PX = 4;

export type DraftTool = Exclude<ShapeKind, 'numbered'> | 'blur' | 'image';

export interface CanvasDrawDraft {
  start: Point;
  current: Point;
  shiftKey: boolean;
  altKey: boolean;
}

export interface DraftShape {
  box: Rectangle;
  start: Point;
  end: Point;
  /** False for a tiny shape. It was drawn by accident and becomes no layer. */
  isLargeEnough: boolean;
}

/** Returns the corner opposite `start` of a square that is drawn towards a point and stays on the canvas. */
function findSquareCorner(start: Point, towards: Point, frame: Size): Point {
  const reach = toPixels(difference(towards, start), frame);
  const [signX, signY] = [reach.x < 0 ? -1 : 1, reach.y < 0 ? -1 : 1];
  const room = toPixels({ x: signX > 0 ? 1 - start.x : start.x, y: signY > 0 ? 1 - start.y : start.y }, frame);
  const side = Math.max(0, Math.min(Math.max(Math.abs(reach.x), Math.abs(reach.y)), room.x, room.y));
  return addPoints(start, toFractions({ x: signX * side, y: signY * side }, frame));
}

export function resolveDraft(tool: DraftTool, draft: CanvasDrawDraft, frame: Size): DraftShape {
  const { start, current, shiftKey, altKey } = draft;
  if (tool === 'line' || tool === 'arrow') {
    const end = shiftKey ? snapToAngleStep(start, current, frame) : current;
    const box = boxOf(buildLineShapeRecord({ start, end, control: null, mode: 'smooth' }, frame));
    return { box, start, end, isLargeEnough: distanceBetween(start, end) >= SHORTEST_LINE };
  }
  const from = altKey ? mix(current, start, 2) : start;
  const box = rectBetween(clampPoint(from), clampPoint(shiftKey ? findSquareCorner(from, current, frame) : current));
  const shortSidePx = Math.min(box.width * frame.width, box.height * frame.height);
  const smallest = tool === 'rectangle' ? SMALLEST_RECTANGLE_PX : SMALLEST_BOX_PX;
  return { box, start, end: current, isLargeEnough: shortSidePx >= smallest - 1e-6 };
}

/** Returns the box of a numbered marker around a point. The box always lies within the canvas. */
export function placeMarker(center: Point, frame: Size & CanvasScale): Rectangle {
  const side = Math.max(MARKER_SIDE_PX, SMALLEST_EXPORTED_MARKER_PX * displayScaleOf(frame));
  const size = { width: Math.min(1, side / frame.width), height: Math.min(1, side / frame.height) };
  return clampRect({ x: center.x - size.width / 2, y: center.y - size.height / 2, ...size }, size);
}
