import type { DisplayRectangle, PageRectangle, Rectangle, Size } from '#contracts/base/geometry';

/** A selection that is narrower or lower counts as none. In page pixels. */
export const AREA_SELECTION_MIN_SIZE = 50;

export const isValidSelection = (area: PageRectangle | null): area is PageRectangle =>
  area !== null && area.width >= AREA_SELECTION_MIN_SIZE && area.height >= AREA_SELECTION_MIN_SIZE;

/** How many page pixels a point of the display is wide and high: pages are zoomed. */
export type PixelsPerPoint = Size;

export const pixelsPerPoint = (viewport: Size, display: Size): PixelsPerPoint => ({
  width: display.width > 0 ? viewport.width / display.width : 1,
  height: display.height > 0 ? viewport.height / display.height : 1,
});

const scale = ({ x, y, width, height }: Rectangle, by: Size): Rectangle => ({
  x: x * by.width,
  y: y * by.height,
  width: width * by.width,
  height: height * by.height,
});

export const toDisplayRect = (area: PageRectangle, { width, height }: PixelsPerPoint): DisplayRectangle =>
  scale(area, { width: 1 / width, height: 1 / height });

export const toOverlayRect = (area: DisplayRectangle, pixels: PixelsPerPoint): PageRectangle => scale(area, pixels);
