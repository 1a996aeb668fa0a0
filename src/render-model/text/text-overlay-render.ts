/*
 * Draws the text overlays that are active at a moment into a rectangle of a canvas, in list order,
 * so that later ones cover earlier ones. For each overlay, `applyTextOverlaysToCanvas` fits the
 * box to the frame's shape, lays out the text at the destination's size, and draws both. A
 * half-faded text with a background goes through an offscreen surface first; everything else is
 * drawn directly, as is a text for which that surface isn't available.
 */
import type { Rectangle } from '#contracts/base/geometry';
import type { VideoTime } from '#contracts/base/time-axes';
import type { TextOverlay } from '#contracts/project/overlays';
import { type DrawingContext, getTransformScale } from '../base/canvas';
import { fillRoundedRectangle, hasArea, placeInside } from '../base/rounded-rectangle';
import { createReusableSurface } from '../base/scratch-canvas';
import { getOverlayFadeOpacity, isActiveAt } from '../overlays/overlay-time';
import { fitTextOverlay } from './text-overlay-geometry';
import { DEFAULT_TEXT_OVERLAY, getTextOverlayLayout, TEXT_ANCHORS, type TextOverlayLayout } from './text-overlay-style';

const INVISIBLE = 0.0001;
/**
 * From here on, a fade is treated as complete and the detour through a surface is skipped.
 */
const OPAQUE = 0.9999;

/**
 * Shared by all overlays, so a picture has to be copied to the target before the next one is
 * drawn.
 */
const fadeSurface = createReusableSurface();

const getActiveTextOverlaysAtTime = (overlays: readonly TextOverlay[], time: VideoTime): TextOverlay[] =>
  overlays.filter((overlay) => isActiveAt(overlay, time));

export const getTextOverlayOpacity = (overlay: TextOverlay, time: VideoTime): number =>
  getOverlayFadeOpacity(overlay, time, overlay.animationStyle ?? DEFAULT_TEXT_OVERLAY.animationStyle);

/**
 * Leaves the font, fill and alignment of the context changed. For the target canvas, the caller
 * saves and restores them.
 */
const drawLayout = (
  context: DrawingContext,
  { style, font, lines, lineHeight, baselineOffset, blockHeight }: TextOverlayLayout,
  box: Rectangle,
): void => {
  if (style.backgroundEnabled) {
    context.fillStyle = style.backgroundColor;
    fillRoundedRectangle(context, box, Math.min(style.backgroundRadius, box.width / 2, box.height / 2));
  }
  const textWidth = Math.max(1, box.width - 2 * style.backgroundPaddingX);
  // The x that `fillText` aligns to. A box at 100 with a width of 400 and a padding of 16 has 368
  // for text, so centred lines are anchored at 300 and right-aligned ones at 484.
  const anchor = box.x + style.backgroundPaddingX + TEXT_ANCHORS[style.textAlign] * textWidth;
  const firstBaseline = box.y + (box.height - blockHeight) / 2 + baselineOffset;
  context.font = font;
  context.fillStyle = style.color;
  context.textAlign = style.textAlign;
  context.textBaseline = 'alphabetic';
  for (const [index, line] of lines.entries()) context.fillText(line, anchor, firstBaseline + index * lineHeight);
};

/**
 * Draws box and text as a single picture, so that the box doesn't show through the text while both fade. The picture is
 * copied to whole canvas pixels without resampling. Returns false if there is no canvas for it.
 */
const drawAsOnePicture = (
  context: DrawingContext,
  layout: TextOverlayLayout,
  box: Rectangle,
  opacity: number,
): boolean => {
  // The lower limit keeps the divisions below from dividing by zero.
  const scale = Math.max(0.01, getTransformScale(context));
  const { e, f } = context.getTransform();
  // Leaves room for parts of glyphs that reach outside the box.
  const margin = layout.lineHeight / 2;
  // Snaps an edge outwards to a whole canvas pixel and converts it back. With scale 2 and shift
  // 0.5, 10.2 lands on pixel 20.9, is lowered to 20 and returns as 9.75.
  const toStart = (value: number, shift: number) => (Math.floor(value * scale + shift) - shift) / scale;
  const toEnd = (value: number, shift: number) => (Math.ceil(value * scale + shift) - shift) / scale;
  const [left, top] = [toStart(box.x - margin, e), toStart(box.y - margin, f)];
  const width = toEnd(box.x + box.width + margin, e) - left;
  const height = toEnd(box.y + box.height + margin, f) - top;

  const surface = fadeSurface.take(Math.round(width * scale), Math.round(height * scale));
  if (!surface) return false;
  surface.context.setTransform(scale, 0, 0, scale, -left * scale, -top * scale);
  drawLayout(surface.context, layout, box);
  // Multiplies to keep an opacity that the caller has set. This comes after the early return, so
  // the direct drawing that follows a failure doesn't apply the fade twice.
  context.globalAlpha *= opacity;
  context.drawImage(surface.canvas, left, top, width, height);
  return true;
};

export const applyTextOverlaysToCanvas = ({
  ctx: context,
  overlays,
  time,
  destX,
  destY,
  destWidth,
  destHeight,
}: {
  ctx: DrawingContext;
  overlays: readonly TextOverlay[];
  time: VideoTime;
  destX: number;
  destY: number;
  destWidth: number;
  destHeight: number;
}): void => {
  const destination = { x: destX, y: destY, width: destWidth, height: destHeight };
  if (!hasArea(destination)) return;
  for (const overlay of getActiveTextOverlaysAtTime(overlays, time)) {
    const opacity = getTextOverlayOpacity(overlay, time);
    // The negated comparison also skips an opacity of NaN.
    if (!(opacity > INVISIBLE) || !hasArea(overlay)) continue;
    const box = placeInside(destination, fitTextOverlay(overlay, destWidth / destHeight));
    // The original overlay is enough here, because the layout doesn't read the box's position or
    // size.
    const layout = getTextOverlayLayout(overlay, destWidth, destHeight);
    context.save();
    const isOnePicture = opacity < OPAQUE && layout.style.backgroundEnabled;
    if (!isOnePicture || !drawAsOnePicture(context, layout, box, opacity)) {
      context.globalAlpha *= opacity;
      drawLayout(context, layout, box);
    }
    context.restore();
  }
};
