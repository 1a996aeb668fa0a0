import type { Point } from '#contracts/base/geometry';

export const difference = (to: Point, from: Point): Point => ({ x: to.x - from.x, y: to.y - from.y });

export const lengthOf = ({ x, y }: Point): number => Math.sqrt(x * x + y * y);

export const distanceBetween = (a: Point, b: Point): number => {
  const [x, y] = [a.x - b.x, a.y - b.y];
  return Math.sqrt(x * x + y * y);
};

/** Cosine of the angle between two vectors, or 0 if one of them has no length. */
export const alignment = (a: Point, b: Point): number =>
  (a.x * b.x + a.y * b.y) / Math.max(lengthOf(a) * lengthOf(b), 0.000001);

export const mix = (from: Point, to: Point, share: number): Point => ({
  x: from.x + (to.x - from.x) * share,
  y: from.y + (to.y - from.y) * share,
});
