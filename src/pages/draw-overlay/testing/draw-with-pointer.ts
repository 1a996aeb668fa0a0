import type { Point } from '#contracts/base/geometry';
import { nextFrame } from '#page-services/testing/next-frame';

/** CSS pixels per point, and the screen coordinates of the page's top left corner. */
interface PagePlace {
  scale: number;
  origin: Point;
}

/** Simulates a stroke: presses the button, moves to one point per frame and releases the button. */
export async function drawWithPointer(sheet: Element, path: Point[], { scale, origin }: PagePlace): Promise<void> {
  const send = (type: string, { x, y }: Point, button = 0) =>
    sheet.dispatchEvent(
      new PointerEvent(type, {
        bubbles: true,
        button,
        clientX: x,
        clientY: y,
        screenX: origin.x + x / scale,
        screenY: origin.y + y / scale,
      }),
    );
  send('pointerdown', path[0]!);
  for (const point of path) {
    send('pointermove', point, -1);
    await nextFrame();
  }
  send('pointerup', path.at(-1)!);
}
