import type { Point, Rectangle, Size } from '#contracts/base/geometry';
import type { ShapeKind, ShapeOverlay } from '#contracts/project/capture-manifest';
import type { DrawingContext } from '#render-model/base/canvas';
import { hasArea } from '#render-model/base/rounded-rectangle';
import { centerOf, rectToPixels, toPixels } from '#shared/boxes/unit-geometry.ts';
import { normalizeRenderScale } from '../document/layers';
import { computeArrowheadGeometry, type Line, resolveLine, resolveLineControlPoint } from '../geometry/line-geometry';

export const MARKER_FONT_FAMILY = 'Inter, system-ui, sans-serif';
export const MARKER_FONT_WEIGHT = 700;
export const MARKER_TEXT_COLOR = '#FFFFFF';
/** Distance from the middle of a line of text to its baseline, in font sizes. Canvas and SVG would differ otherwise. */
const MIDDLE_TO_BASELINE = 0.33;

export interface ShapePath {
  /** Outline in SVG path syntax. */
  path: string;
  fill?: string | null;
  stroke?: { color: string; width: number; cap: 'round' | 'butt' } | null;
}

/**
 * Drawing of a shape, in pixels of the canvas at export scale 1. The editor shows it as SVG, an export draws it on a
 * canvas.
 */
export interface ShapePicture {
  paths: ShapePath[];
  /** SVG path of the line or outline that reacts to the pointer. */
  outline: string;
  lineWidth: number;
  /** Number of a marker, centred on `x`, with its baseline at `y`. */
  label?: Point & { text: string; fontSize: number };
}

const at = ({ x, y }: Point) => `${x} ${y}`;

const rectanglePath = ({ x, y, width, height }: Rectangle) => `M${x} ${y}h${width}v${height}h${-width}Z`;

function ellipsePath({ x, y }: Point, radiusX: number, radiusY = radiusX): string {
  const half = `A${radiusX} ${radiusY} 0 0 1`;
  return `M${x - radiusX} ${y}${half} ${x + radiusX} ${y}${half} ${x - radiusX} ${y}Z`;
}

const buildLinePath = (start: Point, control: Point, end: Point, mode: Line['mode']) =>
  mode === 'corner' ? `M${at(start)}L${at(control)}L${at(end)}` : `M${at(start)}Q${at(control)} ${at(end)}`;

function describeLine(shape: ShapeOverlay, canvas: Size, lineWidth: number): ShapePicture {
  const line = resolveLine(shape);
  const [start, end] = [toPixels(line.start, canvas), toPixels(line.end, canvas)];
  const control = toPixels(resolveLineControlPoint(line), canvas);
  const outline = buildLinePath(start, control, end, line.mode);
  const pen = { color: shape.color, width: lineWidth };
  if (shape.kind === 'line')
    return { outline, lineWidth, paths: [{ path: outline, stroke: { ...pen, cap: 'round' } }] };

  const { left, right, notch, shaftEnd } = computeArrowheadGeometry(end, control, start, lineWidth);
  const fill = shape.fillColor ?? shape.color;
  const paths: ShapePath[] = [
    { path: buildLinePath(start, control, shaftEnd, line.mode), stroke: { ...pen, cap: 'butt' } },
    { path: ellipsePath(start, lineWidth / 2), fill },
    { path: `M${at(end)}L${at(left)}Q${at(notch)} ${at(right)}Z`, fill },
  ];
  return { outline, lineWidth, paths };
}

function describeMarker(shape: ShapeOverlay, box: Rectangle): ShapePicture {
  const center = centerOf(box);
  const radius = Math.min(box.width, box.height) / 2;
  const fontSize = 1.05 * radius;
  const outline = ellipsePath(center, radius);
  const baseline = center.y + 0.03 * radius + MIDDLE_TO_BASELINE * fontSize;
  return {
    outline,
    lineWidth: 0,
    paths: [{ path: outline, fill: shape.fillColor ?? shape.color }],
    label: { text: String(shape.number ?? 1), fontSize, x: center.x, y: baseline },
  };
}

const boxOutlines: Record<Exclude<ShapeKind, 'numbered' | 'line' | 'arrow'>, (box: Rectangle) => string> = {
  rectangle: rectanglePath,
  circle: (box) => ellipsePath(centerOf(box), box.width / 2, box.height / 2),
};

/** Returns the drawing of a shape, or null for a shape without width or height. */
export function describeShape(shape: ShapeOverlay, canvas: Size): ShapePicture | null {
  const box = rectToPixels(shape, canvas);
  if (!hasArea(box)) return null;
  if (shape.kind === 'numbered') return describeMarker(shape, box);
  const lineWidth = Math.max(1, shape.strokeWidth * normalizeRenderScale(shape.renderScale));
  if (shape.kind === 'line' || shape.kind === 'arrow') return describeLine(shape, canvas, lineWidth);
  const outline = boxOutlines[shape.kind](box);
  const stroke = shape.strokeWidth > 0 ? ({ color: shape.color, width: lineWidth, cap: 'round' } as const) : null;
  return { outline, lineWidth, paths: [{ path: outline, fill: shape.fillColor, stroke }] };
}

/** Draws a shape in pixels of the canvas at export scale 1. For another size, scale the context. */
export function drawShape(context: DrawingContext, shape: ShapeOverlay, canvas: Size): void {
  const picture = describeShape(shape, canvas);
  if (!picture) return;
  context.save();
  context.lineJoin = 'round';
  for (const { path, fill, stroke } of picture.paths) {
    const outline = new Path2D(path);
    if (fill) {
      context.fillStyle = fill;
      context.fill(outline);
    }
    if (stroke) {
      context.strokeStyle = stroke.color;
      context.lineWidth = stroke.width;
      context.lineCap = stroke.cap;
      context.stroke(outline);
    }
  }
  if (picture.label) {
    const { text, x, y, fontSize } = picture.label;
    context.font = `${MARKER_FONT_WEIGHT} ${fontSize}px ${MARKER_FONT_FAMILY}`;
    context.fillStyle = MARKER_TEXT_COLOR;
    context.textAlign = 'center';
    context.textBaseline = 'alphabetic';
    context.fillText(text, x, y);
  }
  context.restore();
}
