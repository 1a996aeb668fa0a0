import type { DesktopWindow, PointerInput, Rectangle } from '../desktop-records';
import type { Desktop } from '../desktop-state';

/**
 * A page marks the parts that stand for a title bar. The system knows only their places: the last mark in the document
 * counts, whatever lies on top. Takes the place in the page as a fraction of its size.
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

/** A page that is busy or lost gives no answer, and must not hold up the pointer. */
const ANSWER_LIMIT_MS = 5000;

interface Held {
  windowId: number;
  from: PointerInput;
  bounds: Rectangle;
}

/** Moves a window that the person holds by its title bar. The page hears nothing of that, as on the real system. */
export class WindowDrag {
  private held: Held | null = null;

  constructor(private readonly desktop: Desktop) {}

  /** True when the input belongs to the window's frame and not to its page. */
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
