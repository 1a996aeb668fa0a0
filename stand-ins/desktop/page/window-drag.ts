import type { DesktopWindow, PointerInput, Rectangle } from '../desktop-records';
import type { Desktop } from '../desktop-state';

/**
 * Tests whether a position, as a fraction of the page's size, is in a title bar. As in the real runtime, only the
 * marked elements' rectangles count: the last one in the document decides, even if something covers it.
 */
const isTitleBar = (x: number, y: number) => `(() => {
  const [left, top] = [${x} * innerWidth, ${y} * innerHeight];
  const isThere = (element) => {
    const box = element.getBoundingClientRect();
    return left >= box.left && left < box.right && top >= box.top && top < box.bottom && element.checkVisibility({ visibilityProperty: true });
  };
  const regionOf = (element) => getComputedStyle(element).getPropertyValue('-webkit-app-region');
  return [...document.body.querySelectorAll('*')].filter(isThere).map(regionOf).findLast((region) => region !== 'none') === 'drag';
})()`;

/** Time limit for a page's answer, so that a busy or crashed page doesn't block the pointer. */
const ANSWER_LIMIT_MS = 5000;

interface Held {
  windowId: number;
  from: PointerInput;
  bounds: Rectangle;
}

/** Moves a window that the person drags by its title bar. As on a real system, the page gets none of these events. */
export class WindowDrag {
  private held: Held | null = null;

  constructor(private readonly desktop: Desktop) {}

  /**
   * Handles mouse input on a window's title bar, which focuses, zooms or moves the window. Returns false for input that
   * the page gets.
   */
  async takes(input: PointerInput): Promise<boolean> {
    if (input.type === 'down' && input.button === 'left') return this.grip(input);
    const { held } = this;
    if (!held) return false;
    const { from, bounds } = held;
    if (input.type === 'move') {
      const place = { x: bounds.x + input.x - from.x, y: bounds.y + input.y - from.y };
      this.desktop.setWindowBounds(held.windowId, { ...bounds, ...place });
    }
    if (input.type === 'up') this.held = null;
    return input.type !== 'wheel';
  }

  private async grip(input: PointerInput): Promise<boolean> {
    const window = this.desktop.windowAt(input);
    if (!window || !(await this.isTitleBar(window, input))) return false;
    this.desktop.focusWindow(window.id);
    if (input.clickCount === 2) this.desktop.zoomWindow(window.id);
    else this.held = { windowId: window.id, from: input, bounds: window.bounds };
    return true;
  }

  private async isTitleBar({ id, bounds }: DesktopWindow, { x, y }: PointerInput): Promise<boolean> {
    const expression = isTitleBar((x - bounds.x) / bounds.width, (y - bounds.y) / bounds.height);
    const noAnswer = new Promise((resolve) => setTimeout(resolve, ANSWER_LIMIT_MS));
    const evaluation = this.desktop.inspectWindow(id, 'Runtime.evaluate', { expression, returnByValue: true });
    const answer = await Promise.race([evaluation, noAnswer]).catch(() => undefined);
    return (answer as { result: { value: unknown } } | undefined)?.result.value === true;
  }
}
