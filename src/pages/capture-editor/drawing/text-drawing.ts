/*
 * Paints a laid-out text layer: first the rounded background, if it has a colour, then the lines
 * from top to bottom. All positions come from the layout, and the context gets its old state back.
 */
import type { DrawingContext } from '#render-model/base/canvas';
import { fillRoundedRectangle } from '#render-model/base/rounded-rectangle';
import type { CaptureTextLayout } from '../geometry/text-geometry';

/** Draws a text layer in pixels of the canvas at export scale 1. For another size, scale the context. */
export function drawTextLayout(context: DrawingContext, layout: CaptureTextLayout): void {
  context.save();
  if (layout.backgroundColor) {
    context.fillStyle = layout.backgroundColor;
    fillRoundedRectangle(context, layout.box, layout.backgroundRadius);
  }
  context.font = layout.font;
  context.fillStyle = layout.color;
  context.textAlign = layout.textAlign;
  context.textBaseline = 'alphabetic';
  // The first baseline lies below the box's top by padding plus offset; line `index` follows
  // `index * lineHeight` lower.
  const firstBaseline = layout.box.y + layout.backgroundPaddingY + layout.baselineOffset;
  for (const [index, line] of layout.lines.entries()) {
    context.fillText(line, layout.textX, firstBaseline + index * layout.lineHeight, layout.maxTextWidth);
  }
  context.restore();
}
