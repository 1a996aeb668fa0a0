import type { DockContentBounds } from '#contracts/capture/dock';
import { getPageBridge } from '#page-services/page-bridge';

/** Returns the bounding box of all visible elements as fractions of the window, or null if there are none. */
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
 * Reports the position of the dock's content whenever it changes, because the rest of the window lets clicks through.
 * The colour palette is measured separately, since it extends beyond the bar. Returns a function that stops the
 * reports.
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
