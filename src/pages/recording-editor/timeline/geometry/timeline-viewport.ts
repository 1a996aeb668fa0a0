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

const getInset = (zoom: number): number => (zoom > 1 ? 0 : INSET_PX);

/** Where the content lies in a timeline of this width. Only an unzoomed one has margins. */
export function placeContent({ zoom, scrollPx }: TimelineView, widthPx: number) {
  return { contentWidth: Math.max(0, widthPx - 2 * getInset(zoom)) * zoom, offsetPx: getInset(zoom) - scrollPx };
}

/** The same view when nothing changes. */
export function scrollTo(view: TimelineView, widthPx: number, wantedPx: number): TimelineView {
  const scrollPx = view.zoom > 1 ? clamp(wantedPx, -INSET_PX, widthPx * (view.zoom - 1) + INSET_PX) : 0;
  return scrollPx === view.scrollPx ? view : { ...view, scrollPx };
}

/** Keeps the point at a fraction of the content where it is on the screen, also when the margins go. */
export function zoomTo(view: TimelineView, widthPx: number, zoom: number, fraction: number): TimelineView {
  if (zoom === view.zoom) return view;
  const { contentWidth, offsetPx } = placeContent(view, widthPx);
  return scrollTo({ ...view, zoom }, widthPx, fraction * (widthPx * zoom - contentWidth) - offsetPx);
}

/**
 * The fraction of the content to zoom around: the playhead's, or what lies at a place of the screen while it is out of
 * view.
 */
export function getZoomCenter(view: TimelineView, widthPx: number, playhead: number, placePx: number): number {
  const { contentWidth, offsetPx } = placeContent(view, widthPx);
  const playheadPx = offsetPx + playhead * contentWidth;
  return playheadPx >= 0 && playheadPx <= widthPx ? playhead : (placePx - offsetPx) / contentWidth;
}

/** Scrolls just far enough to keep a fraction of the content away from the viewport's edges. */
export function follow(view: TimelineView, widthPx: number, fraction: number): TimelineView {
  const pointPx = fraction * widthPx * view.zoom;
  const marginPx = FOLLOW_MARGIN * widthPx;
  return scrollTo(view, widthPx, clamp(view.scrollPx, pointPx - widthPx + marginPx, pointPx - marginPx));
}
