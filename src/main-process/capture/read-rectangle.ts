/*
 * Checks at run time that what a page sent really is a rectangle.
 */
import type { Rectangle } from '#contracts/geometry';
import { isJsonObject } from '#contracts/json';

/** A rectangle with an area, from what a page sent. */
export function readRectangle(value: unknown, label: string): Rectangle {
  const { x, y, width, height } = isJsonObject(value) ? value : {};
  const sides = [x, y, width, height];
  // Number.isFinite converts nothing, so '5' or a missing side fails here before Number() sees it.
  if (!sides.every(Number.isFinite) || Number(width) <= 0 || Number(height) <= 0) {
    throw new Error(`${label} must be a rectangle with an area, not ${JSON.stringify(value)}.`);
  }
  return { x, y, width, height } as Rectangle;
}
