import type { Point } from '#contracts/base/geometry';
import { nextFrame } from '#page-services/testing/next-frame';

/** Page pixels for each point of the screen, and where the page's corner lies on it. */
interface PagePlace {
  scale: number;
  origin: Point;
}

/** Presses the pointer, pulls it from point to point of the page, one a frame, and lifts it. */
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
