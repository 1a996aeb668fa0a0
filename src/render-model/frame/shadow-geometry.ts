import type { Rectangle } from '#contracts/base/geometry';
import type { FrameShadow } from '#contracts/project/project-settings';
import { type DrawingContext, getTransformScale } from '../base/canvas';
import { hexToRgba, normalizeHexColor } from '../base/colors';
import { clamp } from '../base/numbers';
import { fillRoundedRectangle, growRectangle, hasArea } from '../base/rounded-rectangle';

export const SHADOW_SIZE_MIN = 0;
export const SHADOW_SIZE_MAX = 100;
export const DEFAULT_SHADOW_SIZE = 50;

const DEFAULT_OPACITY = 50;
const DEFAULT_COLOR = '#000000';

/**
 * One of several soft shadows below a frame. Lengths are in pixels of the reference canvas, which fits into 1920 ×
 * 1080.
 */
export interface ShadowLayer {
  blur: number;
  offsetY: number;
  /** Distance by which the shadow's shape is larger than the frame; negative values make it smaller. */
  spread: number;
  /** Factor for the opacity that the user has set. */
  opacityMultiplier: number;
}

/** Returns the shadows below a frame, the innermost first. */
export const shadowLayersForSize = (size: number): ShadowLayer[] => {
  const blur = 10 + clamp(size, SHADOW_SIZE_MIN, SHADOW_SIZE_MAX) * 0.36;
  const offsetY = (blur * 4) / 7;
  return [
    { blur, offsetY, spread: -0.2 * blur, opacityMultiplier: 0.9 },
    { blur: 3 * blur, offsetY: 0.9 * offsetY, spread: -0.32 * blur, opacityMultiplier: 0.25 },
    { blur: 4.5 * blur, offsetY: 0.72 * offsetY, spread: -1.71 * blur, opacityMultiplier: 0.07 },
  ];
};

/** Returns the layer's opacity in percent. Low settings have more effect than their number says. */
export const shadowLayerOpacity = (opacity: number, { opacityMultiplier }: ShadowLayer): number =>
  100 * (clamp(opacity, 0, 100) / 100) ** 0.7 * opacityMultiplier;

/**
 * Draws a frame's shadow. Draw the frame over it afterwards. `layoutScale` converts the shadow's lengths, which are set
 * for a canvas that fits into 1920 × 1080.
 */
export const drawFrameShadow = (
  context: DrawingContext,
  frame: Rectangle,
  borderRadius: number,
  shadow: FrameShadow,
  layoutScale: number,
): void => {
  if (!shadow.enabled || !hasArea(frame) || !(layoutScale > 0)) return;
  const color = normalizeHexColor(shadow.color, DEFAULT_COLOR);
  // Scales the shadow with the transform, because canvases measure shadows in their own pixels.
  const shadowScale = layoutScale * getTransformScale(context);
  context.save();
  context.fillStyle = color;
  for (const layer of shadowLayersForSize(shadow.size ?? DEFAULT_SHADOW_SIZE)) {
    const spread = layer.spread * layoutScale;
    const shape = growRectangle(frame, spread);
    if (!hasArea(shape)) continue;
    context.shadowColor = hexToRgba(color, shadowLayerOpacity(shadow.opacity ?? DEFAULT_OPACITY, layer));
    context.shadowBlur = layer.blur * shadowScale;
    context.shadowOffsetY = layer.offsetY * shadowScale;
    fillRoundedRectangle(context, shape, borderRadius + spread);
  }
  context.restore();
};
