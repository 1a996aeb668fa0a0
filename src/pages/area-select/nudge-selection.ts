/*
 * Moves or resizes a selection by an offset within the display, without a drag.
 */
import type { PageRectangle, Point, Size } from '#contracts/base/geometry';
import { AREA_SELECTION_MIN_SIZE } from './area-geometry';
import { keepInside } from './drag-selection';

export function moveSelection(selection: PageRectangle, by: Point, viewport: Size): PageRectangle {
  return keepInside({ ...selection, x: selection.x + by.x, y: selection.y + by.y }, viewport);
}

/** Resizes a selection from its top left corner. */
export function trimSelection(selection: PageRectangle, by: Point, viewport: Size): PageRectangle {
  const { x, y, width, height } = selection;
  // An axis without change keeps its size, even one below the minimum. A height of 300 changed by
  // -1000 ends at the minimum, not at -700.
  const trim = (size: number, change: number, room: number) =>
    change === 0 ? size : Math.max(AREA_SELECTION_MIN_SIZE, Math.min(room, size + change));
  return {
    x,
    y,
    width: trim(width, by.x, viewport.width - x),
    height: trim(height, by.y, viewport.height - y),
  };
}
