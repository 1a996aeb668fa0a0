import type { Rectangle, Size } from '#contracts/base/geometry';

/**
 * What the video of a window shows, in global points. The video keeps the size that the window had at first; a window of
 * another size lies in its middle, as large as it fits.
 */
export function getRecordedArea(window: Rectangle, firstSize: Size): Rectangle {
  const scale = Math.min(firstSize.width / window.width, firstSize.height / window.height);
  const [width, height] = [firstSize.width / scale, firstSize.height / scale];
  const [x, y] = [window.x + (window.width - width) / 2, window.y + (window.height - height) / 2];
  return { x, y, width, height };
}

/** Where a recorded display, or a part of it, lies now: displays can be rearranged, or change their size, meanwhile. */
export function followDisplay(area: Rectangle, firstBounds: Rectangle, bounds: Rectangle): Rectangle {
  const isWhole = area.width === firstBounds.width && area.height === firstBounds.height;
  if (isWhole) return getRecordedArea(bounds, firstBounds);
  return { ...area, x: area.x + bounds.x - firstBounds.x, y: area.y + bounds.y - firstBounds.y };
}
