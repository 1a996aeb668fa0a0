import { clamp, lerp } from '#render-model/base/numbers';

/** The margin beside the content, and how far a zoomed content scrolls beyond its ends. */
const INSET_PX = 20;
const FOLLOW_MARGIN = 0.12;

/** The content is `zoom` times as wide as its viewport, and shifted left by `scrollPx`. */
export interface TimelineView {
  zoom: number;
  scrollPx: number;
}

export const UNZOOMED: TimelineView = { zoom: 1, scrollPx: 0 };

export const getTimelineMaxZoom = (duration: number): number => lerp(3, 6, clamp((duration - 60) / 1740, 0, 1));

export const getInset = (zoom: number): number => (zoom > 1 ? 0 : INSET_PX);

/** The same view when nothing changes. */
export function scrollTo(view: TimelineView, viewportPx: number, wantedPx: number): TimelineView {
  const scrollPx = view.zoom > 1 ? clamp(wantedPx, -INSET_PX, viewportPx * (view.zoom - 1) + INSET_PX) : 0;
  return scrollPx === view.scrollPx ? view : { ...view, scrollPx };
}

/** Keeps the point at a fraction of the content where it is on the screen. */
export function zoomTo(view: TimelineView, viewportPx: number, zoom: number, fraction: number): TimelineView {
  if (zoom === view.zoom) return view;
  return scrollTo({ ...view, zoom }, viewportPx, view.scrollPx + fraction * viewportPx * (zoom - view.zoom));
}

/** Scrolls just far enough to keep a fraction of the content away from the viewport's edges. */
export function follow(view: TimelineView, viewportPx: number, fraction: number): TimelineView {
  const pointPx = fraction * viewportPx * view.zoom;
  const marginPx = FOLLOW_MARGIN * viewportPx;
  return scrollTo(view, viewportPx, clamp(view.scrollPx, pointPx - viewportPx + marginPx, pointPx - marginPx));
}
