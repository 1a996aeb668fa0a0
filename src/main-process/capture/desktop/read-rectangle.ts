import type { Rectangle, Size } from '#contracts/base/geometry';
import { isJsonObject } from '#contracts/base/json';

export const isRectangle = (value: unknown): value is Rectangle =>
  isJsonObject(value) && [value.x, value.y, value.width, value.height].every(Number.isFinite);

export const hasArea = ({ width, height }: Size): boolean => width > 0 && height > 0;

/** Returns a rectangle sent by a page. Throws if the value is not a rectangle with an area. */
export function readRectangle(value: unknown, label: string): Rectangle {
  if (!isRectangle(value) || !hasArea(value)) {
    throw new Error(`${label} must be a rectangle with an area, not ${JSON.stringify(value)}.`);
  }
  const { x, y, width, height } = value;
  return { x, y, width, height };
}
