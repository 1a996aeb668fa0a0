/** Geometry of lines and arrows. Points are fractions of the canvas; `frame` is its size in pixels. */
import type { Point, Rectangle, Size } from '#contracts/base/geometry';
import type { ShapeOverlay } from '#contracts/project/capture-manifest';
import { isFiniteNumber } from '#render-model/base/numbers';
import { difference, distanceBetween, lengthOf, mix } from '#render-model/base/vectors';
import {
  addPoints,
  boundsOfPoints,
  clampMoveOfPoints,
  clampPoint,
  clampUnit,
  toFractions,
  toPixels,
} from '#shared/boxes/unit-geometry.ts';

const NO_LENGTH = 0.0001;
const ANGLE_STEP = Math.PI / 4;

export interface Line {
  start: Point;
  end: Point;
  /** Control point of the curve. Null for a straight line. */
  control: Point | null;
  mode: 'smooth' | 'corner';
}

/** Fields of a shape that describe its line. In a patch, an undefined curve point removes the old one. */
interface LineShapeRecord
  extends Rectangle,
    Required<Pick<ShapeOverlay, 'direction' | 'startX' | 'startY' | 'endX' | 'endY' | 'curveMode'>> {
  curveX: number | undefined;
  curveY: number | undefined;
}

export const isLineShape = ({ kind }: Pick<ShapeOverlay, 'kind'>): boolean => kind === 'line' || kind === 'arrow';

const readPoint = (x: number | undefined, y: number | undefined): Point | null =>
  isFiniteNumber(x) && isFiniteNumber(y) ? { x, y } : null;

/** Returns the ends of a line from an older version, which stored only the diagonal of its box. */
function diagonalOf({ x, y, width, height, direction }: ShapeOverlay): Pick<Line, 'start' | 'end'> {
  const [from, to] = direction === 'ne-sw' ? [x + width, x] : [x, x + width];
  return { start: { x: from, y }, end: { x: to, y: y + height } };
}

export function resolveLine(shape: ShapeOverlay): Line {
  const [start, end] = [readPoint(shape.startX, shape.startY), readPoint(shape.endX, shape.endY)];
  return {
    ...(start && end ? { start, end } : diagonalOf(shape)),
    control: readPoint(shape.curveX, shape.curveY),
    mode: shape.curveMode === 'corner' ? 'corner' : 'smooth',
  };
}

export const resolveLineControlPoint = ({ start, end, control }: Line): Point => control ?? mix(start, end, 0.5);

const quadraticPoint = (start: Point, control: Point, end: Point, t: number): Point =>
  mix(mix(start, control, t), mix(control, end, t), t);

/** Returns the control point of the curve that passes through `point` halfway. */
export const controlPointThrough = (start: Point, point: Point, end: Point): Point =>
  mix(mix(start, end, 0.5), point, 2);

/** Returns the position of the handle that bends a line. For curves, too, the handle lies on the drawn line. */
export function resolveCurveHandlePoint(line: Line): Point {
  const control = resolveLineControlPoint(line);
  return line.mode === 'corner' ? control : quadraticPoint(line.start, control, line.end, 0.5);
}

function lineExtremePoints({ start, end, control, mode }: Line): Point[] {
  if (!control) return [start, end];
  if (mode === 'corner') return [start, end, control];
  const turns = (['x', 'y'] as const)
    .map((axis) => (start[axis] - control[axis]) / (start[axis] - 2 * control[axis] + end[axis]))
    .filter((t) => t > 0 && t < 1);
  return [start, end, ...turns.map((t) => quadraticPoint(start, control, end, t))];
}

export const directionOf = (start: Point, end: Point): LineShapeRecord['direction'] =>
  (end.x - start.x) * (end.y - start.y) >= 0 ? 'nw-se' : 'ne-sw';

/** Returns the stored fields of a line. The box encloses the drawn line and is at least one pixel wide and high. */
export function buildLineShapeRecord(line: Line, frame: Size): LineShapeRecord {
  const { start, end, control, mode } = line;
  const bounds = boundsOfPoints(lineExtremePoints(line))!;
  const [x, y] = [clampUnit(bounds.x), clampUnit(bounds.y)];
  return {
    x,
    y,
    width: Math.max(1 / frame.width, Math.min(1, bounds.x + bounds.width) - x),
    height: Math.max(1 / frame.height, Math.min(1, bounds.y + bounds.height) - y),
    direction: directionOf(start, end),
    startX: start.x,
    startY: start.y,
    endX: end.x,
    endY: end.y,
    curveMode: mode,
    curveX: control?.x,
    curveY: control?.y,
  };
}

export const clampLineMove = (line: Line, by: Point): Point => clampMoveOfPoints(lineExtremePoints(line), by);

export const translateLine = ({ start, end, control, mode }: Line, by: Point, frame: Size): LineShapeRecord =>
  buildLineShapeRecord(
    { start: addPoints(start, by), end: addPoints(end, by), control: control && addPoints(control, by), mode },
    frame,
  );

/** Rotates a point around a pivot to the nearest multiple of 45° on the screen. */
export function snapToAngleStep(pivot: Point, point: Point, frame: Size): Point {
  const reach = toPixels(difference(point, pivot), frame);
  const length = lengthOf(reach);
  if (length <= NO_LENGTH) return point;
  const angle = Math.round(Math.atan2(reach.y, reach.x) / ANGLE_STEP) * ANGLE_STEP;
  return clampPoint(addPoints(pivot, toFractions({ x: Math.cos(angle) * length, y: Math.sin(angle) * length }, frame)));
}

/** Lengthens or shortens a line by the step of an arrow key. Returns null if the line can't change. */
export function lengthenLine(line: Line, step: Point, frame: Size): LineShapeRecord | null {
  const reach = toPixels(difference(line.end, line.start), frame);
  const key = toPixels(step, frame);
  const length = lengthOf(reach);
  const along = (reach.x * key.x + reach.y * key.y) / (length * lengthOf(key));
  if (length <= NO_LENGTH || Math.abs(along) <= NO_LENGTH) return null;

  const pixels = along > 0 ? lengthOf(key) : -Math.min(lengthOf(key), length - 1);
  const wanted = difference(mix(line.start, line.end, 1 + pixels / length), line.end);
  const allowed = clampMoveOfPoints([line.end], wanted);
  const share = Math.min(1, ...(['x', 'y'] as const).map((axis) => (wanted[axis] ? allowed[axis] / wanted[axis] : 1)));
  if ((along < 0 && pixels > -NO_LENGTH) || share <= 0) return null;
  return buildLineShapeRecord({ ...line, end: mix(line.end, addPoints(line.end, wanted), share) }, frame);
}

/** Returns the corners of an arrowhead and the point inside it where the shaft ends, in pixels. */
export function computeArrowheadGeometry(tip: Point, control: Point, start: Point, lineWidth: number) {
  const from = distanceBetween(tip, control) > NO_LENGTH ? control : start;
  const angle = Math.atan2(tip.y - from.y, tip.x - from.x);
  const length = Math.min(Math.max(12, 4.4 * lineWidth), Math.max(2.4 * lineWidth, 0.72 * distanceBetween(tip, from)));
  const halfWidth = Math.min(Math.max(5.5, 2.15 * lineWidth), 0.54 * length);
  const notchDepth = Math.min(Math.max(1.5, 0.8 * lineWidth), 0.24 * length);
  const behindTip = (back: number, aside: number): Point => ({
    x: tip.x - back * Math.cos(angle) - aside * Math.sin(angle),
    y: tip.y - back * Math.sin(angle) + aside * Math.cos(angle),
  });
  return {
    left: behindTip(length, halfWidth),
    right: behindTip(length, -halfWidth),
    notch: behindTip(length - notchDepth, 0),
    shaftEnd: behindTip(length - 0.45 * notchDepth, 0),
  };
}
