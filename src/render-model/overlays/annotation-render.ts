import type { CropRegion, Point, Rectangle } from '#contracts/base/geometry';
import type { RecordingTimeMs } from '#contracts/base/time-axes';
import type { AnnotationBrush, AnnotationDocument, AnnotationStroke } from '#contracts/capture/annotation-document';
import { type DrawingContext, getTransformScale } from '../base/canvas';
import { hexToRgba, normalizeHexColor } from '../base/colors';
import { clamp, isFiniteNumber } from '../base/numbers';
import { hasArea } from '../base/rounded-rectangle';
import { isValidCrop } from '../frame/canvas-crop';

export const DEFAULT_ANNOTATION_BRUSH: Readonly<AnnotationBrush> = {
  radius: 4.25,
  fadeDelayMs: 1100,
  fadeDurationMs: 750,
  lerp: 0.34,
  minDistance: 1.6,
};

const DEFAULT_COLOR = '#FF0000';
const SMOOTHING_PASSES = 2;

interface PenPass {
  alpha: number;
  /** Line width as a multiple of the pen's radius. */
  width: number;
  /** Blur in pixels at scale 1. */
  blur: number;
}

/** Layers of a pen stroke, from the outer glow to the core. */
const penPasses: readonly PenPass[] = [
  { alpha: 0.28, width: 2.65, blur: 0.75 },
  { alpha: 0.92, width: 1.9, blur: 0.18 },
  { alpha: 1, width: 1.35, blur: 0 },
];

interface AnnotationOptions {
  /** True to draw every pen stroke completely and without fading. */
  staticRender?: boolean;
}

export const getAnnotationStrokeOpacity = (
  { points, completedAt, forceFadeStartedAt }: AnnotationStroke,
  timeMs: RecordingTimeMs,
  brush: AnnotationBrush = DEFAULT_ANNOTATION_BRUSH,
  { staticRender = false }: AnnotationOptions = {},
): number => {
  const ceiling = isFiniteNumber(brush.opacity) ? clamp(brush.opacity, 0, 1) : 1;
  if (points.length === 0) return 0;
  if (staticRender) return ceiling;
  if (timeMs < points[0]!.timestamp) return 0;
  const fade = (sinceMs: number) => ceiling * clamp(1 - sinceMs / brush.fadeDurationMs, 0, 1);
  if (isFiniteNumber(forceFadeStartedAt) && forceFadeStartedAt <= timeMs) return fade(timeMs - forceFadeStartedAt);
  if (completedAt === null) return ceiling;
  const ageMs = timeMs - completedAt;
  return ageMs < brush.fadeDelayMs ? ceiling : fade(ageMs - brush.fadeDelayMs);
};

/** Returns the pen's scale relative to the recorded window. */
const getRenderScale = (
  { sourceWidth, sourceHeight }: AnnotationDocument,
  destination: Rectangle,
  crop: CropRegion | null,
): number => {
  if (!isFiniteNumber(sourceWidth) || !isFiniteNumber(sourceHeight)) return 1;
  if (!hasArea({ width: sourceWidth, height: sourceHeight })) return 1;
  const horizontal = destination.width / (sourceWidth * (crop?.width ?? 1));
  const vertical = destination.height / (sourceHeight * (crop?.height ?? 1));
  return 0.85 * Math.max(0.05, Math.min(horizontal, vertical));
};

const smooth = (points: readonly Point[]): readonly Point[] => {
  if (points.length < 4) return points;
  let smoothed = points;
  for (let pass = 0; pass < SMOOTHING_PASSES; pass++) {
    const from = smoothed;
    smoothed = from.map((point, index) => {
      const [before, after] = [from[index - 1], from[index + 1]];
      if (!before || !after) return point;
      return { x: point.x / 2 + (before.x + after.x) / 4, y: point.y / 2 + (before.y + after.y) / 4 };
    });
  }
  return smoothed;
};

/** Adds a smooth curve through all points to the path. */
const addCurve = (context: DrawingContext, points: readonly Point[]): void => {
  context.beginPath();
  context.moveTo(points[0]!.x, points[0]!.y);
  for (let index = 0; index < points.length - 1; index++) {
    const [from, to] = [points[index]!, points[index + 1]!];
    if (points.length === 2) {
      context.lineTo(to.x, to.y);
      return;
    }
    const [before, after] = [points[index - 1] ?? from, points[index + 2] ?? to];
    context.bezierCurveTo(
      from.x + (to.x - before.x) / 6,
      from.y + (to.y - before.y) / 6,
      to.x - (after.x - from.x) / 6,
      to.y - (after.y - from.y) / 6,
      to.x,
      to.y,
    );
  }
};

/**
 * Clips to the curve, since blurring takes time for every pixel of the clipped area, which is otherwise the whole
 * screen.
 */
const clipToCurve = (context: DrawingContext, points: readonly Point[], penWidth: number): void => {
  const [xs, ys] = [points.map(({ x }) => x), points.map(({ y }) => y)];
  const [left, right, top, bottom] = [Math.min(...xs), Math.max(...xs), Math.min(...ys), Math.max(...ys)];
  // Adds a margin, because the curve can exceed the bounds of its points by up to a sixth of their size.
  const [marginX, marginY] = [(right - left) / 6 + penWidth, (bottom - top) / 6 + penWidth];
  context.beginPath();
  context.rect(left - marginX, top - marginY, right - left + 2 * marginX, bottom - top + 2 * marginY);
  context.clip();
};

const drawDot = (context: DrawingContext, { x, y }: Point, radius: number, color: string, opacity: number): void => {
  // Skips invalid positions, for which gradients throw an error, unlike paths.
  if (!Number.isFinite(x + y + radius)) return;
  const gradient = context.createRadialGradient(x, y, 0, x, y, radius);
  gradient.addColorStop(0, hexToRgba(color, 100 * opacity));
  gradient.addColorStop(0.72, hexToRgba(color, 82 * opacity));
  gradient.addColorStop(1, hexToRgba(color, 0));
  context.globalAlpha = 1;
  context.fillStyle = gradient;
  context.beginPath();
  context.arc(x, y, radius, 0, 2 * Math.PI);
  context.fill();
};

/** Draws the pen strokes as they looked at a time, unfinished ones up to that point. */
export const renderAnnotations = (
  context: DrawingContext,
  document: AnnotationDocument | null | undefined,
  timeMs: RecordingTimeMs,
  destRect: Rectangle,
  { cropRegion, staticRender = false }: AnnotationOptions & { cropRegion?: CropRegion | null | undefined } = {},
): void => {
  if (!document?.strokes.length || !hasArea(destRect)) return;
  const brush = document.brush ?? DEFAULT_ANNOTATION_BRUSH;
  const crop = isValidCrop(cropRegion) ? cropRegion : null;
  const scale = getRenderScale(document, destRect, crop);
  const radius = brush.radius * scale;
  const place = ({ x, y }: Point): Point => ({
    x: destRect.x + (crop ? (x - crop.x) / crop.width : x) * destRect.width,
    y: destRect.y + (crop ? (y - crop.y) / crop.height : y) * destRect.height,
  });

  context.save();
  // Scales the blur with the transform, because canvases measure filters in their own pixels.
  const filterScale = scale * getTransformScale(context);
  context.beginPath();
  context.rect(destRect.x, destRect.y, destRect.width, destRect.height);
  context.clip();
  context.lineCap = 'round';
  context.lineJoin = 'round';
  for (const stroke of document.strokes) {
    const opacity = getAnnotationStrokeOpacity(stroke, timeMs, brush, { staticRender });
    if (!(opacity > 0 && radius > 0)) continue;
    const points = smooth(stroke.points.filter(({ timestamp }) => timestamp <= timeMs)).map(place);
    const color = normalizeHexColor(stroke.color, DEFAULT_COLOR);
    if (points.length < 2) {
      if (points[0]) drawDot(context, points[0], 1.6 * radius, color, opacity);
      continue;
    }
    context.save();
    clipToCurve(context, points, penPasses[0]!.width * radius + 3 * scale);
    addCurve(context, points);
    context.strokeStyle = color;
    for (const { alpha, width, blur } of penPasses) {
      context.globalAlpha = alpha * opacity;
      context.lineWidth = width * radius;
      context.filter = blur > 0 ? `blur(${blur * filterScale}px)` : 'none';
      context.stroke();
    }
    context.restore();
  }
  context.restore();
};
