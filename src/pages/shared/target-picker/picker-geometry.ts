import type { GlobalRectangle, Point, Rectangle } from '#contracts/base/geometry';

/** Whether a rectangle contains a point. All four edges are included. */
export const contains = ({ x, y, width, height }: Rectangle, point: Point): boolean =>
  point.x >= x && point.x <= x + width && point.y >= y && point.y <= y + height;

export const overlap = (one: Rectangle, other: Rectangle): boolean =>
  one.x < other.x + other.width &&
  other.x < one.x + one.width &&
  one.y < other.y + other.height &&
  other.y < one.y + one.height;

const percent = (part: number, whole: number) => `${(100 * part) / whole}%`;

/** Returns the style that places an element over a part of the desktop, in a window that covers a display. */
export const placeInOverlay = (part: GlobalRectangle, overlay: GlobalRectangle) => ({
  left: percent(part.x - overlay.x, overlay.width),
  top: percent(part.y - overlay.y, overlay.height),
  width: percent(part.width, overlay.width),
  height: percent(part.height, overlay.height),
});
