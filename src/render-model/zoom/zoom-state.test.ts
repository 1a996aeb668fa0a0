/*
 * Samples the zoom state at chosen times and checks level, centre, blend and transition flag.
 * Nearly all cases are variations of one manual zoom from 2 s to 6 s. They run from a single zoom
 * through overlapping and held ones to automatic zooms that follow a cursor track. Expected times
 * follow from each zoom's start, end and animation duration, so changing the shared zoom shifts
 * the numbers in many tests.
 */
import { describe, expect, test } from 'vitest';
import type { ZoomPoint } from '#contracts/project/zoom-point';
import { easeSplitPaddingMotion, easeZoomInMotion } from '../base/easing';
import { type CanConnectZooms, getZoomStateAtTime } from './zoom-state';

/**
 * Without `animationDuration`, zooming in and out take 0.3 s each, so the zoom is steady from 2.3
 * s to 5.7 s. At level 2 the centre must stay between 0.25 and 0.75, which is why the stored 0.1
 * is read back as 0.25.
 */
const manual: ZoomPoint = {
  id: 'zoom',
  startTime: 2,
  endTime: 6,
  zoomLevel: 2,
  mode: 'manual',
  centerX: 0.1,
  centerY: 0.5,
};

test('easing curves pass through the points of their definition', () => {
  expect([-1, 0, 1, 2].map(easeZoomInMotion)).toEqual([0, 0, 1, 1]);
  // Walks along a cubic Bézier curve by its parameter `s` and compares the easing at that x with
  // the curve's y. For `s` = 0.5, x is 0.32 and the easing must return 0.5.
  for (const s of [0.1, 0.3, 0.5, 0.9]) {
    const x = 3 * (1 - s) ** 2 * s * 0.4 + 3 * (1 - s) * s ** 2 * 0.12 + s ** 3;
    expect(easeZoomInMotion(x)).toBeCloseTo(3 * (1 - s) * s ** 2 + s ** 3, 9);
  }
  expect(easeSplitPaddingMotion(0.02)).toBeLessThan(0);
});

describe('a manual zoom', () => {
  const at = (time: number) => getZoomStateAtTime([manual], time);

  test('comes in, stays inside the video and goes out', () => {
    expect(at(1.9)).toMatchObject({ zoomLevel: 1, centerX: 0.5, cameraOverlayBlend: 0, zoomMode: null });
    expect(at(2.15)).toMatchObject({ isTransitioning: true, zoomMode: 'manual', zoomPositionMode: 'precise' });
    expect(at(4)).toMatchObject({ zoomLevel: 2, centerX: 0.25, cameraOverlayBlend: 1, isTransitioning: false });
    // Both times are halfway through their animation. The levels add up to 1 + 2 only if the way
    // out mirrors the way in there.
    expect(at(2.15).zoomLevel + at(5.85).zoomLevel).toBeCloseTo(3, 9);
    expect(at(6.01).zoomLevel).toBe(1);
  });

  // The last two columns are a time just before zooming in ends and the end itself. The first zoom
  // lasts 1.5 s, so its wanted second is cut to 0.75 s and it arrives at 2.75. A held zoom has no
  // way out and may use its full 0.6 s.
  test.each([
    ['half of a short zoom each way', { endTime: 3.5, animationDuration: 1 }, 2.74, 2.75],
    ['the whole of a short held zoom', { endTime: 2.6, animationDuration: 1, holdZoom: true }, 2.59, 2.6],
    ['a second when none is stored', { animationDuration: null }, 2.99, 3],
    ['nothing at the very start of the video', { startTime: 0 }, -0.01, 0],
  ])('takes %s', (_, change, moving, arrived) => {
    const zoom = [{ ...manual, ...change }];
    expect(getZoomStateAtTime(zoom, moving).zoomLevel).toBeLessThan(2);
    expect(getZoomStateAtTime(zoom, arrived)).toMatchObject({ zoomLevel: 2, isTransitioning: false });
  });

  test('of damaged numbers looks at the middle', () => {
    const broken = [{ ...manual, zoomLevel: Number.NaN, centerX: Number.NaN }];
    expect(getZoomStateAtTime(broken, 4)).toMatchObject({ zoomLevel: 1, centerX: 0.5, cameraOverlayBlend: 0 });
  });
});

test('where zooms overlap, the one that starts first answers', () => {
  // The list is deliberately out of order, so the result also depends on sorting by start. At 5 s
  // both zooms are active.
  const zooms = [{ ...manual, id: 'later', startTime: 4, endTime: 9, zoomLevel: 1.5 }, manual];
  expect([3, 5, 7].map((time) => getZoomStateAtTime(zooms, time).zoomLevel)).toEqual([2, 2, 1.5]);
});

describe('a held zoom', () => {
  const held: ZoomPoint = { ...manual, endTime: 5, holdZoom: true };
  // Starts 0.5 s after the held zoom ends, within the 1.4 s limit for a direct move. That move
  // runs from 5 s to 6.5 s, where this zoom has fully arrived.
  const next: ZoomPoint = { ...manual, startTime: 5.5, endTime: 9, zoomLevel: 1.5, centerX: 0.9, animationDuration: 1 };
  const at = (time: number, following = next, prefersReducedMotion = false, canConnect?: CanConnectZooms) =>
    getZoomStateAtTime([held, following], time, { prefersReducedMotion, ...(canConnect && { canConnect }) });

  test('moves straight into a zoom that follows soon', () => {
    // The first two times lie in the gap and the last two inside the next zoom, so the centre must
    // keep rising across the border between them.
    const travel = [5.001, 5.4, 5.6, 6.4].map((time) => at(time));
    for (const state of travel) expect(state).toMatchObject({ isTransitioning: true, cameraOverlayBlend: 1 });
    expect(travel.map(({ centerX }) => centerX)).toEqual(travel.map(({ centerX }) => centerX).toSorted());
    expect(travel[0]!.centerX).toBeCloseTo(0.25, 3);
    expect(at(6.5)).toMatchObject({ zoomLevel: 1.5, isTransitioning: false });
  });

  test('waits for one that follows later, and then leaves from where it is', () => {
    // The gap of 2 s is too long for a direct move. Zooming in still starts from the held view, so
    // the level just after 7 s is near 2 and not 1.
    const later = { ...next, startTime: 7 };
    expect(at(6.99, later)).toMatchObject({ zoomLevel: 2, centerX: 0.25, isTransitioning: false });
    expect(at(7.001, later).zoomLevel).toBeCloseTo(2, 3);
  });

  test.each([
    [1.5, 1],
    [1, 0],
  ])("leaves the camera bubble's position to one of level %d without a jump", (zoomLevel, last) => {
    // Covers no gap, a gap short enough for a direct move and one that is too long. The samples
    // run from 4.5 s to 8.49 s, past the latest arrival at 8 s.
    for (const startTime of [5, 5.5, 7]) {
      const blends = Array.from(
        { length: 400 },
        (_, step) => at(4.5 + step / 100, { ...next, startTime, endTime: 20, zoomLevel }).cameraOverlayBlend,
      );
      const steps = blends.slice(1).map((blend, index) => Math.abs(blend - blends[index]!));
      expect(Math.max(...steps)).toBeLessThan(0.1);
      expect([blends[0], blends.at(-1)]).toEqual([1, last]);
    }
  });

  test('keeps still over a cut, and with reduced motion', () => {
    const refusals: unknown[] = [];
    // `push` returns the new length, so the comparison is false on each call: the gap is recorded
    // and refused in one expression.
    const refuse: CanConnectZooms = (...gap) => refusals.push(gap) < 0;
    expect(at(5.4, next, false, refuse)).toMatchObject({ zoomLevel: 2, isTransitioning: false });
    expect(refusals).toEqual([[5, 5.5]]);
    expect(at(5.4, next, true)).toMatchObject({ zoomLevel: 2, isTransitioning: false });
    expect(at(5.6, next, true)).toMatchObject({ zoomLevel: 1.5, isTransitioning: false });
  });

  test('stays until the end of the video', () => {
    expect(getZoomStateAtTime([held], 1000)).toMatchObject({ zoomLevel: 2, centerX: 0.25 });
  });
});

test('an auto zoom follows the cursor in, and stops following when it leaves', () => {
  // Timestamps are in milliseconds, while zoom times are in seconds. The cursor moves right until
  // 4.8 s and then rests at 0.8.
  const cursor = {
    positions: Array.from({ length: 1000 }, (_, index) => ({
      x: Math.min(0.8, 0.2 + index / 800),
      y: 0.5,
      timestamp: index * 10,
    })),
  };
  const zoom: ZoomPoint[] = [
    { ...manual, mode: 'auto', animationDuration: 1, snapToVideoEdge: true, snapToVideoEdgePadding: 4 },
  ];
  const at = (time: number) => getZoomStateAtTime(zoom, time, { cursorData: cursor });
  expect(at(4)).toMatchObject({ zoomMode: 'auto', zoomPositionMode: null, snapToVideoEdge: true });
  expect(at(4).snapToVideoEdgePadding).toBe(4);
  expect(at(4.9).centerX).toBeGreaterThan(at(3.1).centerX + 0.1);
  // Zooming out runs from 5 s to 6 s and starts from the view at 5 s, so the centre only returns
  // to the middle.
  const [leaving, left] = [at(5.05), at(5.95)];
  expect(leaving.centerX).toBeGreaterThan(left.centerX);
  expect(left.centerX).toBeCloseTo(0.5, 2);
  expect(getZoomStateAtTime(zoom, 4)).toMatchObject({ centerX: 0.25, zoomMode: 'auto' });
});

test('in a cropped recording an auto zoom follows the cursor through what the crop leaves', () => {
  const crop = { x: 0.5, y: 0.2, width: 0.25, height: 0.5 };
  const positions = Array.from({ length: 500 }, (_, index) => ({
    x: 0.05 + 0.9 * Math.min(1, Math.max(0, index - 250) / 40),
    y: 0.1,
    timestamp: index * 16,
    pressed: index > 300 && index < 310,
  }));
  // The same track in fractions of the whole recording. Read with the crop, it must give the same
  // centres as the crop-relative track read without one.
  const wholePositions = positions.map((sample) => ({
    ...sample,
    x: crop.x + crop.width * sample.x,
    y: crop.y + crop.height * sample.y,
  }));
  const zooms: ZoomPoint[] = [{ ...manual, mode: 'auto' }];
  const read = (track: typeof positions, cropRegion: typeof crop | null) =>
    [3, 4, 4.3, 4.6, 5.5].map((time) => {
      const state = getZoomStateAtTime(zooms, time, { cursorData: { positions: track }, cropRegion });
      // Rounding hides the tiny floating-point differences that converting into the crop and back
      // can leave.
      return [state.centerX, state.centerY].map((value) => Math.round(1e6 * value) / 1e6);
    });
  const centers = read(wholePositions, crop);
  expect(centers).toEqual(read(positions, null));
  expect([centers[0], centers.at(-1)]).toEqual([
    [0.25, 0.25],
    [0.75, 0.25],
  ]);
});
