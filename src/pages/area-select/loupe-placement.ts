import type { PageRectangle, Point, Size } from '#contracts/base/geometry';
import { clamp } from '#render-model/base/numbers';
import { type DragMode, edgesOf, handleOf } from './drag-mode';

/** Width and height of the loupe. All values in this file are in CSS pixels. */
export const LOUPE_SIZE = 80;
export const MAGNIFICATION = 4;

const DISTANCE = 50;
const MARGIN = 8;

/** Returns the loupe's top left corner, next to the pointer and outside the selection. */
export function placeLoupe(mode: DragMode, pointer: Point, viewport: Size): Point {
  const direction = edgesOf(handleOf(mode) ?? 'ne');
  const place = (position: number, towards: number, length: number) =>
    clamp(position + towards * DISTANCE - LOUPE_SIZE / 2, MARGIN, length - LOUPE_SIZE - MARGIN);
  return {
    x: place(pointer.x, direction.x, viewport.width),
    y: place(pointer.y, direction.y, viewport.height),
  };
}

/** Returns the point to magnify: the dragged corner, or the nearest point of the dragged edge. */
export function focusOfLoupe(mode: DragMode, pointer: Point, selection: PageRectangle | null): Point {
  if (!selection) return pointer;
  const { x: left, y: top, width, height } = selection;
  const [right, bottom] = [left + width, top + height];
  const handle = handleOf(mode);
  if (!handle) {
    return {
      x: Math.abs(pointer.x - left) <= Math.abs(pointer.x - right) ? left : right,
      y: Math.abs(pointer.y - top) <= Math.abs(pointer.y - bottom) ? top : bottom,
    };
  }
  const edges = edgesOf(handle);
  return {
    x: [left, pointer.x, right][edges.x + 1]!,
    y: [top, pointer.y, bottom][edges.y + 1]!,
  };
}
