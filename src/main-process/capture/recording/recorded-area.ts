import type { Rectangle, Size } from '#contracts/base/geometry';

/**
 * Returns what the video of a window shows, in global points. The video keeps the window's initial size; a resized
 * window is fitted into its middle.
 */
export function getRecordedArea(window: Rectangle, firstSize: Size): Rectangle {
  const scale = Math.min(firstSize.width / window.width, firstSize.height / window.height);
  const [width, height] = [firstSize.width / scale, firstSize.height / scale];
  const [x, y] = [window.x + (window.width - width) / 2, window.y + (window.height - height) / 2];
  return { x, y, width, height };
}

/**
 * Returns the present position of a recorded display or a part of it. The user can rearrange or resize displays during
 * a recording.
 */
export function followDisplay(area: Rectangle, firstBounds: Rectangle, bounds: Rectangle): Rectangle {
  const isWhole = area.width === firstBounds.width && area.height === firstBounds.height;
  if (isWhole) return getRecordedArea(bounds, firstBounds);
  return { ...area, x: area.x + bounds.x - firstBounds.x, y: area.y + bounds.y - firstBounds.y };
}
