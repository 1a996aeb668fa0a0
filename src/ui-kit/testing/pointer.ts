/// <reference types="@vitest/browser-playwright" />
import { cdp } from 'vitest/browser';

interface Point {
  x: number;
  y: number;
}

/** A real mouse pointer that travels, as a hand moves it, instead of jumping to its target. */
export function createPointer() {
  let position: Point = { x: 0, y: 0 };

  /** The test runs in a frame of the page that the protocol sees. */
  const inOuterPage = ({ x, y }: Point) => {
    const frame = window.frameElement!.getBoundingClientRect();
    const scale = frame.width / window.innerWidth;
    return { x: frame.left + x * scale, y: frame.top + y * scale };
  };

  return {
    async moveTo(target: Point | Element, { durationMs = 150, steps = 10 } = {}) {
      const goal = target instanceof Element ? centreOf(target) : target;
      const start = position;
      for (let step = 1; step <= steps; step += 1) {
        const share = step / steps;
        position = { x: start.x + (goal.x - start.x) * share, y: start.y + (goal.y - start.y) * share };
        await cdp().send('Input.dispatchMouseEvent', { type: 'mouseMoved', ...inOuterPage(position) });
        await new Promise((resolve) => setTimeout(resolve, durationMs / steps));
      }
    },
  };
}

export function centreOf(element: Element): Point {
  const { left, top, width, height } = element.getBoundingClientRect();
  return { x: left + width / 2, y: top + height / 2 };
}
