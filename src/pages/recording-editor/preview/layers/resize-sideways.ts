import type { Rectangle } from '#contracts/base/geometry';
import type { BoxHandle } from '#shared/boxes/box-resize.ts';

const NARROWEST_PX = 40;

/** Returns the width and centre of a box whose left or right side was dragged. The other side stays in place. */
export function resizeSideways(box: Rectangle, handle: BoxHandle, by: number): { width: number; centerX: number } {
  const side = handle === 'w' ? -1 : 1;
  const width = Math.max(NARROWEST_PX, box.width + side * by);
  return { width, centerX: box.x + box.width / 2 + (side * (width - box.width)) / 2 };
}
