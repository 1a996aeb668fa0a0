/// <reference types="@vitest/browser-playwright" />
import { cdp } from 'vitest/browser';
import type { Point } from '#contracts/base/geometry';

/** Bits of the modifier keys in Chromium's debugging protocol. */
const modifierBits = { Alt: 1, Control: 2, Meta: 4, Shift: 8 };

export type Modifier = keyof typeof modifierBits;

/** Controls a real mouse pointer that moves in steps like a hand, instead of jumping. */
export function createPointer() {
  let position: Point = { x: 0, y: 0 };
  let isPressed = false;
  let modifiers = 0;

  /** Converts a position in the test's frame into one in the page that contains the frame. */
  const inOuterPage = ({ x, y }: Point) => {
    const frame = window.frameElement!.getBoundingClientRect();
    const scale = frame.width / window.innerWidth;
    return { x: frame.left + x * scale, y: frame.top + y * scale };
  };

  const send = (type: 'mouseMoved' | 'mousePressed' | 'mouseReleased') =>
    cdp().send('Input.dispatchMouseEvent', {
      type,
      ...inOuterPage(position),
      modifiers,
      button: isPressed || type === 'mouseReleased' ? 'left' : 'none',
      buttons: isPressed ? 1 : 0,
      clickCount: type === 'mouseMoved' ? 0 : 1,
    });

  return {
    /** Holds modifier keys for all following actions. */
    hold(...keys: Modifier[]) {
      modifiers = keys.reduce((bits, key) => bits | modifierBits[key], 0);
    },
    async press() {
      isPressed = true;
      await send('mousePressed');
    },
    async release() {
      isPressed = false;
      await send('mouseReleased');
    },
    async moveTo(target: Point | Element, { durationMs = 150, steps = 10 } = {}) {
      const goal = target instanceof Element ? centreOf(target) : target;
      const start = position;
      for (let step = 1; step <= steps; step += 1) {
        const share = step / steps;
        position = { x: start.x + (goal.x - start.x) * share, y: start.y + (goal.y - start.y) * share };
        await send('mouseMoved');
        await new Promise((resolve) => setTimeout(resolve, durationMs / steps));
      }
    },
  };
}

export function centreOf(element: Element): Point {
  const { left, top, width, height } = element.getBoundingClientRect();
  return { x: left + width / 2, y: top + height / 2 };
}
