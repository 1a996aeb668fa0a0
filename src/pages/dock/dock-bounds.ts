import type { DockContentBounds } from '#contracts/capture/dock';
import { getPageBridge } from '#page-services/page-bridge';

/** The rectangle around all elements that have a size, in fractions of the window. Null without any. */
function measureContent(elements: Element[]): DockContentBounds | null {
  const boxes = elements.map((element) => element.getBoundingClientRect()).filter((box) => box.width && box.height);
  if (boxes.length === 0 || innerWidth <= 0 || innerHeight <= 0) return null;
  const left = Math.min(...boxes.map((box) => box.left));
  const top = Math.min(...boxes.map((box) => box.top));
  return {
    left: left / innerWidth,
    top: top / innerHeight,
    width: (Math.max(...boxes.map((box) => box.right)) - left) / innerWidth,
    height: (Math.max(...boxes.map((box) => box.bottom)) - top) / innerHeight,
  };
}

/**
 * Tells the main process where the dock's content is, whenever that changes: the rest of its window lets clicks through.
 * The bar's own content may stand out of it, as the drawing colours do. Gives the function that stops this.
 */
export function reportDockBounds(bar: HTMLElement, banners: HTMLElement[]): () => void {
  let reported = '';
  let frame: number | undefined;

  const measure = () => {
    frame = undefined;
    const palette = bar.querySelector('[data-dock-color-palette]');
    const bounds = measureContent([bar, ...banners, ...(palette ? [palette] : [])]);
    const key =
      bounds &&
      Object.values(bounds)
        .map((fraction) => fraction.toFixed(4))
        .join();
    if (!key || key === reported) return;
    reported = key;
    getPageBridge().reportDockContentBounds(bounds);
  };
  const measureSoon = () => {
    frame ??= requestAnimationFrame(measure);
  };

  const sizes = new ResizeObserver(measureSoon);
  for (const element of [bar, ...banners]) {
    sizes.observe(element);
    element.addEventListener('transitionend', measureSoon);
  }
  const changes = new MutationObserver(measureSoon);
  changes.observe(bar, { subtree: true, childList: true, attributes: true, characterData: true });
  measure();

  return () => {
    if (frame !== undefined) cancelAnimationFrame(frame);
    sizes.disconnect();
    changes.disconnect();
    for (const element of [bar, ...banners]) element.removeEventListener('transitionend', measureSoon);
  };
}
