/*
 * Estimates the colour that each pixel of a screenshot would have without its content. It first
 * tries a gradient between the four corners of the whole picture, then a gradient beside solid
 * strips, and finally settles for the most frequent border colour. Each result pairs a colour
 * function with the bounds it applies to, so the pixels of peeled strips lie outside the model and
 * aren't compared with it.
 */
import { containsBounds, getBoundsHeight, getBoundsWidth, type PixelBounds } from '../base/pixel-bounds';
import { type Color, colorsMatch, getDominantBorderColor, type ScreenshotPixels } from './screenshot-pixels';

/** Width of the transition between a solid edge and the gradient inside it, where colours may be mixed. */
const STRIP_MARGIN = 3;
const SHORTEST_GRADIENT_SIDE = 8;

/** The background of a screenshot without its content. */
export interface BackgroundModel {
  colorAt(x: number, y: number): Color;
  bounds: PixelBounds;
  isGradient: boolean;
}

const mixColors = (from: Color, to: Color, share: number): Color => [
  from[0] + (to[0] - from[0]) * share,
  from[1] + (to[1] - from[1]) * share,
  from[2] + (to[2] - from[2]) * share,
];

/** Returns a gradient between the four corner colours if it matches the whole border of the rectangle. */
const fitGradient = (pixels: ScreenshotPixels, bounds: PixelBounds): BackgroundModel | null => {
  const { left, top, right, bottom } = bounds;
  // Averages over three by three pixels keep a single noisy corner pixel from tilting the
  // gradient. The right and bottom blocks start two pixels before the edge so that they end
  // exactly on it.
  const topLeft = pixels.blockColor(left, top);
  const topRight = pixels.blockColor(right - 2, top);
  const bottomLeft = pixels.blockColor(left, bottom - 2);
  const bottomRight = pixels.blockColor(right - 2, bottom - 2);
  const colorAt = (x: number, y: number): Color => {
    // A quarter of the way between red levels 100 and 200 gives 125. If the rectangle is one pixel
    // wide, this is 0 / 0, and NaN matches no colour, so the fit fails.
    const across = (x - left) / (right - left);
    return mixColors(
      mixColors(topLeft, topRight, across),
      mixColors(bottomLeft, bottomRight, across),
      (y - top) / (bottom - top),
    );
  };
  const matchesGradient = (x: number, y: number) => pixels.matches(x, y, colorAt(x, y));
  for (let x = left; x <= right; x++) if (!matchesGradient(x, top) || !matchesGradient(x, bottom)) return null;
  for (let y = top; y <= bottom; y++) if (!matchesGradient(left, y) || !matchesGradient(right, y)) return null;
  // A border of a single colour also passes the checks above; it yields a usable model that isn't
  // a gradient.
  const isGradient = [topRight, bottomLeft, bottomRight].some((corner) => !colorsMatch(corner, topLeft));
  return { colorAt, bounds, isGradient };
};

/** Removes solid strips of a colour from the picture's edges, and returns the remaining bounds. */
const peelEdges = (pixels: ScreenshotPixels, color: Color): PixelBounds => {
  let { left, top, right, bottom } = pixels.bounds;
  const isColumnSolid = (x: number) => {
    for (let y = top; y <= bottom; y++) if (!pixels.matches(x, y, color)) return false;
    return true;
  };
  const isRowSolid = (y: number) => {
    for (let x = left; x <= right; x++) if (!pixels.matches(x, y, color)) return false;
    return true;
  };
  // The helpers read the current bounds, so rows are tested only across the columns that remain.
  // One column and one row survive even if the whole picture has this colour.
  while (left < right && isColumnSolid(left)) left++;
  while (left < right && isColumnSolid(right)) right--;
  while (top < bottom && isRowSolid(top)) top++;
  while (top < bottom && isRowSolid(bottom)) bottom--;
  return { left, top, right, bottom };
};

/** Finds a gradient between solid strips at one or two edges. `content` must be inside it. */
const findFramedGradient = (
  pixels: ScreenshotPixels,
  stripColor: Color,
  content: PixelBounds | null,
): BackgroundModel | null => {
  const whole = pixels.bounds;
  const peeled = peelEdges(pixels, stripColor);
  const sides = ['left', 'top', 'right', 'bottom'] as const;
  const unchangedSideCount = sides.filter((side) => peeled[side] === whole[side]).length;
  if (unchangedSideCount !== 2 && unchangedSideCount !== 3) return null;
  // Skips the transition beside a strip: a left edge peeled to 40 becomes 43. Sides without a
  // strip stay at the picture's edge.
  const inner: PixelBounds = {
    left: peeled.left && peeled.left + STRIP_MARGIN,
    top: peeled.top && peeled.top + STRIP_MARGIN,
    right: peeled.right === whole.right ? whole.right : peeled.right - STRIP_MARGIN,
    bottom: peeled.bottom === whole.bottom ? whole.bottom : peeled.bottom - STRIP_MARGIN,
  };
  const [width, height] = [getBoundsWidth(inner), getBoundsHeight(inner)];
  if (Math.min(width, height) < SHORTEST_GRADIENT_SIDE) return null;
  if (width * height < (pixels.width * pixels.height) / 2) return null;
  if (content && !containsBounds(inner, content)) return null;
  const model = fitGradient(pixels, inner);
  // A plain inner area is refused, which leaves `modelBackground` with one colour for the whole
  // picture.
  return model?.isGradient ? model : null;
};

export const modelBackground = (pixels: ScreenshotPixels, content: PixelBounds | null): BackgroundModel => {
  const whole = fitGradient(pixels, pixels.bounds);
  if (whole) return whole;
  const color = getDominantBorderColor(pixels, pixels.bounds);
  return (
    findFramedGradient(pixels, color, content) ?? { colorAt: () => color, bounds: pixels.bounds, isGradient: false }
  );
};
