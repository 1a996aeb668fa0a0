import type { Rectangle, Size } from '#contracts/base/geometry';
import type { DrawingContext } from './canvas';

/** Adds a rounded rectangle to the current path. Canvases reject negative radii, which count as 0 here. */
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

/** Moves each side of the rectangle outwards. */
export const growRectangle = ({ x, y, width, height }: Rectangle, reach: number): Rectangle => ({
  x: x - reach,
  y: y - reach,
  width: width + 2 * reach,
  height: height + 2 * reach,
});

/** Converts a part in fractions of a rectangle into its units. */
export const placeInside = (outer: Rectangle, part: Rectangle): Rectangle => ({
  x: outer.x + part.x * outer.width,
  y: outer.y + part.y * outer.height,
  width: part.width * outer.width,
  height: part.height * outer.height,
});

/** Whether both sides are positive and finite. */
export const hasArea = ({ width, height }: Size): boolean =>
  width > 0 && height > 0 && Number.isFinite(width) && Number.isFinite(height);
