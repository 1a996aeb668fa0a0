import type { Point } from '#contracts/base/geometry';

const directions: Record<string, Point> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
};

/** One pixel in the arrow's direction, ten with Shift. Null for any other key, and with Alt. */
export function readArrowStep({
  key,
  shiftKey,
  altKey,
}: Pick<KeyboardEvent, 'key' | 'shiftKey' | 'altKey'>): Point | null {
  const direction = directions[key];
  if (!direction || altKey) return null;
  const pixels = shiftKey ? 10 : 1;
  return { x: direction.x * pixels, y: direction.y * pixels };
}
