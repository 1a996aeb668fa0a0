import { clamp, lerp } from '#render-model/base/numbers';

/** Margin beside the timeline's rows. A zoomed timeline can scroll this far beyond its ends. */
const INSET_PX = 20;
const FOLLOW_MARGIN = 0.12;

/**
 * Zoom and scroll position. The timeline's rows are `zoom` times as wide as the visible area, and shifted left by
 * `scrollPx`.
 */
export interface TimelineView {
  zoom: number;
  scrollPx: number;
}

export const UNZOOMED: TimelineView = { zoom: 1, scrollPx: 0 };

export const getTimelineMaxZoom = (duration: number): number => lerp(3, 6, clamp((duration - 60) / 1740, 0, 1));

const getInset = (zoom: number): number => (zoom > 1 ? 0 : INSET_PX);

/** Returns the width and position of the timeline's rows. Only a timeline that isn't zoomed has margins. */
export function placeContent({ zoom, scrollPx }: TimelineView, widthPx: number) {
  return { contentWidth: Math.max(0, widthPx - 2 * getInset(zoom)) * zoom, offsetPx: getInset(zoom) - scrollPx };
}

/** Scrolls the timeline. Returns the same object if nothing changes. */
export function scrollTo(view: TimelineView, widthPx: number, wantedPx: number): TimelineView {
  const scrollPx = view.zoom > 1 ? clamp(wantedPx, -INSET_PX, widthPx * (view.zoom - 1) + INSET_PX) : 0;
  return scrollPx === view.scrollPx ? view : { ...view, scrollPx };
}

/**
 * Zooms around a point, given as a fraction of the timeline's width. The point stays in place on the screen, even if
 * the margins disappear.
 */
export function zoomTo(view: TimelineView, widthPx: number, zoom: number, fraction: number): TimelineView {
  if (zoom === view.zoom) return view;
  const { contentWidth, offsetPx } = placeContent(view, widthPx);
  return scrollTo({ ...view, zoom }, widthPx, fraction * (widthPx * zoom - contentWidth) - offsetPx);
}

/**
 * Returns the point to zoom around, as a fraction of the timeline's width: the playhead, or `placePx` if the playhead
 * isn't visible.
 */
export function getZoomCenter(view: TimelineView, widthPx: number, playhead: number, placePx: number): number {
  const { contentWidth, offsetPx } = placeContent(view, widthPx);
  const playheadPx = offsetPx + playhead * contentWidth;
  return playheadPx >= 0 && playheadPx <= widthPx ? playhead : (placePx - offsetPx) / contentWidth;
}

/** Scrolls just far enough to keep a point of the timeline away from the edges of the visible area. */
export function follow(view: TimelineView, widthPx: number, fraction: number): TimelineView {
  const pointPx = fraction * widthPx * view.zoom;
  const marginPx = FOLLOW_MARGIN * widthPx;
  return scrollTo(view, widthPx, clamp(view.scrollPx, pointPx - widthPx + marginPx, pointPx - marginPx));
}
