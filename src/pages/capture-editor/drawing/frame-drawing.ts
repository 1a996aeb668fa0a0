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
import { createReusableSurface } from '#render-model/base/scratch-canvas';
import { drawInRoundedRectangle } from '#render-model/base/smooth-clip';
import { drawStrokedFrame } from '#render-model/frame/framed-video';
import { type ShadowLayer, shadowLayerOpacity } from '#render-model/frame/shadow-geometry';
import { resolveCaptureFrameMetrics } from '#render-model/screenshot/capture-framing';

const BLACK = '#000000';
const SOFT_EDGE_PX = 1;

/** Canvas that is reused. A new one for each step of a slider would soon cause a full garbage collection. */
const shortShadowSurface = createReusableSurface();

export const resolveShadowColor = ({ color, opacity = 50 }: FrameShadow, layer: ShadowLayer): string =>
  hexToRgba(color, shadowLayerOpacity(opacity, layer), BLACK);

export const resolveInsetColor = ({ color, opacity = 100 }: FrameInset): string => hexToRgba(color, opacity, BLACK);

/**
 * Draws the frame's shadow outside the frame only, so that it never darkens transparent parts of the screenshot. The
 * shadow begins slightly under the frame's antialiased edge, or the background would show between the two.
 */
function castShadow(
  context: DrawingContext,
  frame: Rectangle,
  radius: number,
  shadow: FrameShadow,
  layers: ShadowLayer[],
) {
  const outside = new Path2D();
  outside.rect(0, 0, context.canvas.width, context.canvas.height);
  addRoundedRectangle(outside, growRectangle(frame, -SOFT_EDGE_PX), radius - SOFT_EDGE_PX);
  context.save();
  context.clip(outside, 'evenodd');
  // The shapes that cast the shadow are drawn this far left of the canvas, where they are invisible.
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

/**
 * Divides one side of a frame's shadow into two ends and a middle, which is stretched from the small drawn shadow to
 * the size on the canvas.
 */
function sliceShadow(start: number, length: number, reach: number) {
  const origin = Math.floor(start - reach);
  const cut = Math.max(0, Math.floor(length - 2 * reach) - 2);
  const size = Math.ceil(start + length + reach) - origin - cut;
  const middle = Math.floor(size / 2);
  const pieces = [
    { from: 0, size: middle, to: origin, grown: middle },
    { from: middle, size: 1, to: origin + middle, grown: 1 + cut },
    { from: middle + 1, size: size - middle - 1, to: origin + middle + 1 + cut, grown: size - middle - 1 },
  ];
  return { origin, cut, size, pieces };
}

/**
 * Draws the frame's shadow. Blurring a shadow as large as the screenshot takes most of a second. So a smaller shadow is
 * drawn, and its edges are stretched.
 */
function drawShadow(
  context: DrawingContext,
  frame: Rectangle,
  radius: number,
  shadow: FrameShadow,
  layers: ShadowLayer[],
) {
  const reach =
    radius + Math.max(...layers.map(({ blur, offsetY, spread }) => 1.5 * blur + Math.abs(offsetY) + Math.abs(spread)));
  const across = sliceShadow(frame.x, frame.width, reach);
  const down = sliceShadow(frame.y, frame.height, reach);
  const short = across.cut > 0 && down.cut > 0 ? shortShadowSurface.take(across.size, down.size) : null;
  if (!short) return castShadow(context, frame, radius, shadow, layers);
  const shortFrame = {
    x: frame.x - across.origin,
    y: frame.y - down.origin,
    width: frame.width - across.cut,
    height: frame.height - down.cut,
  };
  castShadow(short.context, shortFrame, radius, shadow, layers);
  context.save();
  context.imageSmoothingEnabled = false;
  for (const x of across.pieces) {
    for (const y of down.pieces) {
      const isUnderFrame = x === across.pieces[1] && y === down.pieces[1];
      if (!isUnderFrame) context.drawImage(short.canvas, x.from, y.from, x.size, y.size, x.to, y.to, x.grown, y.grown);
    }
  }
  context.restore();
}

interface FramedScreenshot {
  settings: ProjectSettings;
  /** Pixels of the target canvas for each pixel at export scale 1. */
  scale: number;
  /** Area of the screenshot on the target canvas, in pixels. */
  imageRect: Rectangle;
  /** The screenshot and its visible part, in pixels. Null draws only the frame. */
  source: { picture: CanvasImageSource; crop: Rectangle } | null;
}

/** Draws shadow, inset, screenshot and stroke over the background. The context must not have a transform. */
export function drawFramedScreenshot(
  context: DrawingContext,
  { settings, scale, imageRect, source }: FramedScreenshot,
) {
  const { shadow, inset, stroke } = settings.video;
  const metrics = resolveCaptureFrameMetrics(settings, scale);
  const frame = growRectangle(imageRect, metrics.inset);
  if (shadow.enabled) drawShadow(context, frame, metrics.borderRadius, shadow, metrics.shadowLayers);
  drawStrokedFrame(context, frame, metrics.borderRadius, stroke, scale, () => {
    if (inset?.enabled) {
      context.fillStyle = resolveInsetColor(inset);
      fillRoundedRectangle(context, frame, metrics.borderRadius);
    }
    if (!source) return;
    const { picture, crop } = source;
    const { x, y, width, height } = imageRect;
    drawInRoundedRectangle(context, imageRect, metrics.borderRadius, () =>
      context.drawImage(picture, crop.x, crop.y, crop.width, crop.height, x, y, width, height),
    );
  });
}
