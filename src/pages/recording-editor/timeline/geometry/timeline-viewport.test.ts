/*
 * Checks that zooming and following put a point of the timeline at the right pixel of a visible
 * area 1000 px wide.
 */
import { expect, test } from 'vitest';
import { follow, placeContent, type TimelineView, UNZOOMED, zoomTo } from './timeline-viewport';

function screenX(view: TimelineView, fraction: number): number {
  const { offsetPx, contentWidth } = placeContent(view, 1000);
  return offsetPx + fraction * contentWidth;
}

test.each([0, 0.25, 1])('zooming in and out leaves the playhead at %d where it is on the screen', (fraction) => {
  let view = UNZOOMED;
  for (const zoom of [1.001, 1.25, 3, 2, 1]) {
    view = zoomTo(view, 1000, zoom, fraction);
    expect(screenX(view, fraction)).toBeCloseTo(screenX(UNZOOMED, fraction));
  }
});

// The point at 0.8 lies at 1600 px and must stay 120 px off the right edge, so the scroll grows
// from 500 to 720. At the ends, the scroll limit of 20 px beyond the content wins over that
// margin.
test.each([
  [0.5, 500],
  [0.8, 880],
  [0.25, 120],
  [1, 980],
  [0, 20],
])('following a playhead at %d shows it at %d px', (fraction, x) => {
  expect(screenX(follow({ zoom: 2, scrollPx: 500 }, 1000, fraction), fraction)).toBeCloseTo(x);
});
