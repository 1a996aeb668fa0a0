import type { PageRectangle, Size } from '#contracts/base/geometry';
import { AREA_SELECTION_MIN_SIZE } from './area-geometry';
import { keepInside } from './drag-selection';

const directions = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
} as const;

export type ArrowKey = keyof typeof directions;

export const isArrowKey = (key: string): key is ArrowKey => Object.hasOwn(directions, key);

export function moveSelection(selection: PageRectangle, key: ArrowKey, step: number, viewport: Size): PageRectangle {
  const { x, y } = directions[key];
  return keepInside({ ...selection, x: selection.x + x * step, y: selection.y + y * step }, viewport);
}

/** Changes the size; the top-left corner stays. */
export function trimSelection(selection: PageRectangle, key: ArrowKey, step: number, viewport: Size): PageRectangle {
  const { x, y, width, height } = selection;
  const direction = directions[key];
  const trim = (size: number, by: number, room: number) =>
    by === 0 ? size : Math.max(AREA_SELECTION_MIN_SIZE, Math.min(room, size + by * step));
  return {
    x,
    y,
    width: trim(width, direction.x, viewport.width - x),
    height: trim(height, direction.y, viewport.height - y),
  };
}
