import type { Rectangle } from '#contracts/base/geometry';
import { type DrawingContext, getTransformScale } from './canvas';
import type { PixelBox } from './pixel-bounds';
import { addRoundedRectangle, hasArea } from './rounded-rectangle';
import { createReusableSurface, type ReusableSurface, type ScratchSurface } from './scratch-canvas';

/** A square at one corner of a rounded rectangle, and the position at which its pixels are saved on another canvas. */
interface Corner extends PixelBox {
  savedLeft: number;
  savedTop: number;
}

/**
 * Canvases for the pixels in the corners of rounded rectangles: one for each level of rectangles drawn inside each
 * other.
 */
const surfaces: ReusableSurface[] = [];
let depth = 0;

const hasSmoothClips = ({ canvas }: DrawingContext): boolean =>
  typeof HTMLCanvasElement !== 'undefined' && canvas instanceof HTMLCanvasElement;

const findPixels = (context: DrawingContext, { x, y, width, height }: Rectangle): PixelBox => {
  const { a, d, e, f } = context.getTransform();
  // Left and right edge, in reverse order if the transform mirrors.
  const columns = [x * a + e, (x + width) * a + e];
  const rows = [y * d + f, (y + height) * d + f];
  return {
    left: Math.floor(Math.min(...columns)),
    top: Math.floor(Math.min(...rows)),
    right: Math.ceil(Math.max(...columns)),
    bottom: Math.ceil(Math.max(...rows)),
  };
};

export const clipToPixels = (context: DrawingContext, { left, top, right, bottom }: PixelBox): void => {
  const transform = context.getTransform();
  context.setTransform(1, 0, 0, 1, 0, 0);
  context.beginPath();
  context.rect(left, top, right - left, bottom - top);
  context.clip();
  context.setTransform(transform);
};

/** Returns the corners of a rectangle that are inside the canvas. */
const findCorners = (context: DrawingContext, box: PixelBox, side: number): Corner[] => {
  const { width, height } = context.canvas;
  const corners = [false, true].flatMap((isBottom) =>
    [false, true].map((isRight) => {
      const left = isRight ? box.right - side : box.left;
      const top = isBottom ? box.bottom - side : box.top;
      const kept = { savedLeft: isRight ? side : 0, savedTop: isBottom ? side : 0 };
      return { left, top, right: left + side, bottom: top + side, ...kept };
    }),
  );
  return corners.filter(({ left, top, right, bottom }) => right > 0 && bottom > 0 && left < width && top < height);
};

/** Copies the pixels of a corner that lie outside the rounded outline. */
const saveCorner = (from: DrawingContext, to: DrawingContext, outline: Path2D, corner: Corner): void => {
  const { a, d, e, f } = from.getTransform();
  const [shiftX, shiftY] = [corner.savedLeft - corner.left, corner.savedTop - corner.top];
  const side = corner.right - corner.left;
  to.save();
  to.beginPath();
  to.rect(corner.savedLeft, corner.savedTop, side, side);
  to.clip();
  to.drawImage(from.canvas, shiftX, shiftY);
  to.setTransform(a, 0, 0, d, e + shiftX, f + shiftY);
  to.globalCompositeOperation = 'destination-out';
  to.fill(outline);
  to.restore();
};

/** Restores the pixels outside the rounded outline. Pixels on the outline are blended by the covered share. */
const restoreCorner = (context: DrawingContext, { canvas }: ScratchSurface, outline: Path2D, corner: Corner): void => {
  const side = corner.right - corner.left;
  context.save();
  clipToPixels(context, corner);
  context.globalAlpha = 1;
  context.filter = 'none';
  context.fillStyle = '#000000';
  context.globalCompositeOperation = 'destination-in';
  context.fill(outline);
  context.setTransform(1, 0, 0, 1, 0, 0);
  context.globalCompositeOperation = 'lighter';
  context.drawImage(canvas, corner.savedLeft, corner.savedTop, side, side, corner.left, corner.top, side, side);
  context.restore();
};

/** Draws into a rounded rectangle with smooth edges on every canvas. */
export const drawInRoundedRectangle = (
  context: DrawingContext,
  rectangle: Rectangle,
  borderRadius: number,
  draw: () => void,
): void => {
  const radius = Math.min(borderRadius, rectangle.width / 2, rectangle.height / 2);
  if (!hasArea(rectangle) || !(radius > 0)) {
    draw();
    return;
  }
  const outline = new Path2D();
  addRoundedRectangle(outline, rectangle, radius);
  context.save();
  if (hasSmoothClips(context)) {
    context.clip(outline);
    draw();
    context.restore();
    return;
  }

  // Saves the pixels in the corners and restores them after drawing, because offscreen canvases clip without
  // antialiasing, which makes corners jagged.
  const box = findPixels(context, rectangle);
  const side = Math.ceil(radius * getTransformScale(context)) + 1;
  const corners = findCorners(context, box, side);
  surfaces[depth] ??= createReusableSurface({ keepsLargest: true });
  const kept = corners.length > 0 ? surfaces[depth]!.take(2 * side, 2 * side) : null;
  if (kept) for (const corner of corners) saveCorner(context, kept.context, outline, corner);
  clipToPixels(context, box);
  depth++;
  draw();
  depth--;
  context.restore();
  if (kept) for (const corner of corners) restoreCorner(context, kept, outline, corner);
};
