import type { Point, Rectangle } from '#contracts/base/geometry';

export const PANEL_RADIUS = 32;

export function isInsideRoundedPanel(point: Point, { x, y, width, height }: Rectangle): boolean {
  // Returns the distance to the rectangle between the centres of the rounded corners, on one axis.
  const beyond = (offset: number, length: number) =>
    Math.max(PANEL_RADIUS - offset, offset - (length - PANEL_RADIUS), 0);
  return Math.hypot(beyond(point.x - x, width), beyond(point.y - y, height)) <= PANEL_RADIUS;
}
