import type { Point } from '#contracts/base/geometry';

/** Directions of the arrow keys, by the key's name. */
export const arrowDirections: Partial<Record<string, Point>> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
};

/** Returns the step of an arrow key: one pixel, or ten with Shift. Null for any other key. */
export function readArrowStep({ key, shiftKey }: { key: string; shiftKey: boolean }): Point | null {
  const direction = arrowDirections[key];
  const length = shiftKey ? 10 : 1;
  return direction ? { x: direction.x * length, y: direction.y * length } : null;
}
