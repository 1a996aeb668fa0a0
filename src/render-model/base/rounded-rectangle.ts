import type { Rectangle, Size } from '#contracts/base/geometry';
import type { DrawingContext } from './canvas';

/** Adds a rectangle to the current path. A radius of 0 or less, which a canvas refuses, means square corners. */
export const addRoundedRectangle = (
  path: DrawingContext | Path2D,
  { x, y, width, height }: Rectangle,
  radius: number,
): void => {
  if (radius > 0) path.roundRect(x, y, width, height, radius);
  else path.rect(x, y, width, height);
};

export const fillRoundedRectangle = (context: DrawingContext, rectangle: Rectangle, radius: number): void => {
  context.beginPath();
  addRoundedRectangle(context, rectangle, radius);
  context.fill();
};

/** The rectangle with each side moved outwards. */
export const growRectangle = ({ x, y, width, height }: Rectangle, reach: number): Rectangle => ({
  x: x - reach,
  y: y - reach,
  width: width + 2 * reach,
  height: height + 2 * reach,
});

/** A part given in fractions of a rectangle. */
export const placeInside = (outer: Rectangle, part: Rectangle): Rectangle => ({
  x: outer.x + part.x * outer.width,
  y: outer.y + part.y * outer.height,
  width: part.width * outer.width,
  height: part.height * outer.height,
});

/** False for NaN and for endless sides too. */
export const hasArea = ({ width, height }: Size): boolean =>
  width > 0 && height > 0 && Number.isFinite(width) && Number.isFinite(height);
