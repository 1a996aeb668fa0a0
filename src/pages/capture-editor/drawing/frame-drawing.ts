import type { Rectangle } from '#contracts/base/geometry';
import type { FrameInset, FrameShadow, ProjectSettings } from '#contracts/project/project-settings';
import type { DrawingContext } from '#render-model/base/canvas';
import { hexToRgba } from '#render-model/base/colors';
import {
  addRoundedRectangle,
  fillRoundedRectangle,
  growRectangle,
  hasArea,
} from '#render-model/base/rounded-rectangle';
import { drawInRoundedRectangle } from '#render-model/base/smooth-clip';
import { drawFrameStroke } from '#render-model/frame/framed-video';
import { type ShadowLayer, shadowLayerOpacity } from '#render-model/frame/shadow-geometry';
import { resolveCaptureFrameMetrics } from '#render-model/screenshot/capture-framing';

const BLACK = '#000000';

export const resolveShadowColor = ({ color, opacity = 50 }: FrameShadow, layer: ShadowLayer): string =>
  hexToRgba(color, shadowLayerOpacity(opacity, layer), BLACK);

export const resolveInsetColor = ({ color, opacity = 100 }: FrameInset): string => hexToRgba(color, opacity, BLACK);

/** Only outside the frame, so that it never darkens a screenshot that has transparent parts. */
function drawShadow(
  context: DrawingContext,
  frame: Rectangle,
  radius: number,
  shadow: FrameShadow,
  layers: ShadowLayer[],
) {
  const outside = new Path2D();
  outside.rect(0, 0, context.canvas.width, context.canvas.height);
  addRoundedRectangle(outside, frame, radius);
  context.save();
  context.clip(outside, 'evenodd');
  // The shapes that cast the shadow lie left of the canvas: inside it, their corners could show beside the frame's.
  const distance = 2 * context.canvas.width;
  context.shadowOffsetX = distance;
  for (const layer of layers) {
    const shape = growRectangle(frame, layer.spread);
    if (!hasArea(shape)) continue;
    context.shadowColor = resolveShadowColor(shadow, layer);
    context.shadowBlur = layer.blur;
    context.shadowOffsetY = layer.offsetY;
    fillRoundedRectangle(context, { ...shape, x: shape.x - distance }, radius + layer.spread);
  }
  context.restore();
}

export interface FramedScreenshot {
  settings: ProjectSettings;
  /** Pixels of this canvas for each pixel at export scale 1. */
  scale: number;
  /** Where the screenshot lies on this canvas. */
  imageRect: Rectangle;
  /** The screenshot and the pixels of it that are shown; null draws the frame alone. */
  source: { picture: CanvasImageSource; crop: Rectangle } | null;
}

/** Paints shadow, inset band, screenshot and stroke over the background. The context must have no transform. */
export function drawFramedScreenshot(
  context: DrawingContext,
  { settings, scale, imageRect, source }: FramedScreenshot,
) {
  const { shadow, inset, stroke } = settings.video;
  const metrics = resolveCaptureFrameMetrics(settings, scale);
  const frame = growRectangle(imageRect, metrics.inset);
  if (shadow.enabled) drawShadow(context, frame, metrics.borderRadius, shadow, metrics.shadowLayers);
  if (inset?.enabled) {
    context.fillStyle = resolveInsetColor(inset);
    fillRoundedRectangle(context, frame, metrics.borderRadius);
  }
  if (source) {
    const { picture, crop } = source;
    const { x, y, width, height } = imageRect;
    drawInRoundedRectangle(context, imageRect, metrics.borderRadius, () =>
      context.drawImage(picture, crop.x, crop.y, crop.width, crop.height, x, y, width, height),
    );
  }
  drawFrameStroke(context, frame, metrics.borderRadius, stroke, scale);
}
