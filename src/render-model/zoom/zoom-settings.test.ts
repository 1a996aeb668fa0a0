/*
 * Checks the limits on zoom level, edge padding and view centre with fixed numbers, where the
 * camera cases each change one or two fields of a shared view whose video is centred on its
 * canvas.
 */
import { describe, expect, test } from 'vitest';
import {
  clampZoomCenterToVideoFrame,
  clampZoomLevel,
  getRoundedCornerSafeInset,
  resolveAutoZoomEdgePaddingPx,
} from './zoom-settings';

test('levels stay in range', () => {
  expect([0.5, 3, Number.NaN, 1.7].map(clampZoomLevel)).toEqual([1, 2.5, 1, 1.7]);
});

test('rounded corners stay out of sight', () => {
  // A radius of 32 needs 32 × 0.293 = 9.37 px, which is rounded down to 8, a multiple of 4.
  expect([12, 24, 32, 64, -5, Number.NaN].map(getRoundedCornerSafeInset)).toEqual([0, 4, 8, 16, 0, 0]);
  const paddingOf = (snapToVideoEdgePadding: number, radius: number) =>
    resolveAutoZoomEdgePaddingPx({ snapToVideoEdgePadding }, radius);
  expect([paddingOf(40, 32), paddingOf(-100, 32), paddingOf(5, 0)]).toEqual([8, -80, 0]);
  expect(resolveAutoZoomEdgePaddingPx(undefined, 32)).toBe(8);
});

describe('the camera', () => {
  const view = {
    canvasWidth: 1920,
    canvasHeight: 1080,
    videoX: 160,
    videoY: 90,
    drawWidth: 1600,
    drawHeight: 900,
    zoom: 2,
    centerX: 0,
    centerY: 1,
    snapToVideoEdge: true,
    edgePaddingPx: 8,
    blend: 1,
  };

  test('looks no further than a view of the video reaches', () => {
    // At zoom 2 the view covers half the video, 800 by 450 px, so its centre stays between 560 and
    // 1360 across and 315 and 765 down.
    expect(clampZoomCenterToVideoFrame({ ...view, snapToVideoEdge: false })).toEqual({ centerX: 560, centerY: 765 });
  });

  test('keeps the whole canvas on the video when it snaps, as far as the zoom has settled', () => {
    expect(clampZoomCenterToVideoFrame(view).centerX).toBe(648);
    expect(clampZoomCenterToVideoFrame({ ...view, centerX: 1 }).centerX).toBe(1272);
    // Halfway between the plain limit of 560 and the snapped one of 648.
    expect(clampZoomCenterToVideoFrame({ ...view, blend: 0.5 }).centerX).toBe(604);
  });

  test('lets the surroundings in with a negative padding, and centres a video that is too small', () => {
    expect(clampZoomCenterToVideoFrame({ ...view, edgePaddingPx: -80 }).centerX).toBe(560);
    expect(clampZoomCenterToVideoFrame({ ...view, drawWidth: 400 }).centerX).toBe(360);
  });
});
