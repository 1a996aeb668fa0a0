/*
 * Decides whether a drawn area is large enough to count, and converts areas between the page's CSS
 * pixels and the display's points.
 */
import { APP_ZOOM_FACTOR, type DisplayRectangle, type PageRectangle, type Rectangle } from '#contracts/base/geometry';

/** Minimum width and height of a selection in CSS pixels. */
export const AREA_SELECTION_MIN_SIZE = 50;

/**
 * Both limits are inclusive: 50 × 50 is valid, 49 × 200 is not.
 */
export const isValidSelection = (area: PageRectangle | null): area is PageRectangle =>
  area !== null && area.width >= AREA_SELECTION_MIN_SIZE && area.height >= AREA_SELECTION_MIN_SIZE;

const scale = ({ x, y, width, height }: Rectangle, by: number): Rectangle => ({
  x: x * by,
  y: y * by,
  width: width * by,
  height: height * by,
});

/**
 * At 1.25 CSS pixels to a point, a width of 400 becomes 320.
 */
export const toDisplayRect = (area: PageRectangle): DisplayRectangle => scale(area, APP_ZOOM_FACTOR);
export const toOverlayRect = (area: DisplayRectangle): PageRectangle => scale(area, 1 / APP_ZOOM_FACTOR);
