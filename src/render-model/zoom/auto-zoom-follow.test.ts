/*
 * Checks how the centre of an auto zoom follows made-up cursor tracks: at rest, across the frame,
 * towards clicks, over jumps and after cuts. `track` builds samples from a function of time, and
 * `centerXAt` resolves the centre for a zoom that lasts from 1000 to 7000 ms. Limits and expected
 * values rest on zoom level 2, where half the view is 0.25 of the frame.
 */
import { describe, expect, test } from 'vitest';
import type { CursorPoint } from '#contracts/capture/cursor-data';
import { buildSpringSmoothedCursorData } from '../cursor/cursor-smoothing';
import { resolveAutoZoomCenter } from './auto-zoom-follow';

/**
 * The samples run from 0 to 8000 ms, which leaves a second on either side of the zoom. `place` is
 * spread last, so it overrides the resting position in the middle.
 */
const track = (place: (time: number) => Partial<CursorPoint>, discontinuityTimestamps: number[] = []) => ({
  positions: Array.from({ length: 501 }, (_, index) => ({
    x: 0.5,
    y: 0.5,
    timestamp: index * 16,
    ...place(index * 16),
  })),
  discontinuityTimestamps,
});
type Track = ReturnType<typeof track>;

const centerXAt = (data: Track, time: number, level = 2, bridging = true) =>
  resolveAutoZoomCenter(
    { pathData: data, rawData: data, zoomLevel: level, window: { start: 1000, end: 7000 }, crop: null },
    time,
    bridging,
  ).x;
const move = (from: number, to: number, start: number, length: number) => (time: number) =>
  from + (to - from) * Math.min(1, Math.max(0, (time - start) / length));

describe('the camera of an auto zoom', () => {
  test('keeps still while the cursor wanders about the middle', () => {
    const wandering = track((time) => ({ x: 0.5 + 0.03 * Math.sin(time / 700), y: 0.5 + 0.03 * Math.cos(time / 500) }));
    const start = centerXAt(wandering, 1000);
    for (let time = 1000; time <= 7000; time += 250) expect(centerXAt(wandering, time)).toBeCloseTo(start, 9);
  });

  test('never loses a cursor that crosses the frame', () => {
    // The cursor covers 0.8 of the frame in 400 ms. The limit of 0.3 lets it run at most 0.05 past
    // the view's edge meanwhile.
    const x = move(0.1, 0.9, 3000, 400);
    const crossing = track((time) => ({ x: x(time) }));
    for (let time = 1000; time <= 7000; time += 16) {
      expect(Math.abs(centerXAt(crossing, time) - x(time))).toBeLessThan(0.3);
    }
    // The cursor rests at 0.1 and later at 0.9, but the centre stops half a view from the frame's
    // edge.
    expect(centerXAt(crossing, 2000)).toBeCloseTo(0.25, 6);
    expect(centerXAt(crossing, 6500)).toBeCloseTo(0.75, 6);
  });

  test('is on its way to a click before it happens', () => {
    const x = move(0.3, 0.75, 3000, 900);
    const clicking = track((time) => ({ x: x(time), pressed: time >= 4000 && time < 4100 }));
    // Both tracks have the same positions and differ only in `pressed`, so a lead at 3600 ms, with
    // the cursor at 0.6, must come from the click 400 ms later.
    const passing = track((time) => ({ x: x(time) }));
    expect(centerXAt(clicking, 3600)).toBeGreaterThan(centerXAt(passing, 3600) + 0.02);
    expect(centerXAt(clicking, 4400)).toBeCloseTo(0.75, 2);
  });
});

test.each([
  ['outside the recording', { x: 1, outsideBounds: true }, null],
  ['in what the crop leaves out', { x: 0.95 }, { x: 0, y: 0, width: 0.9, height: 1 }],
])('the camera of an auto zoom isn’t drawn to a click %s', (_where, place, crop) => {
  // Creates a track in which the cursor is at `place` only for one click, after four seconds.
  const clicking = (pressed: boolean) => track((time) => (time === 4000 ? { ...place, pressed } : {}));
  const centerOf = (data: Track) => {
    const request = { pathData: data, rawData: data, zoomLevel: 2, window: { start: 1000, end: 7000 }, crop };
    return [3400, 3900, 4100, 4600].map((time) => resolveAutoZoomCenter(request, time, true).x);
  };
  // The track without the press has the same displaced sample, so exact equality shows that the
  // press itself changes nothing, before or after it.
  expect(centerOf(clicking(true))).toEqual(centerOf(clicking(false)));
});

describe('where the track jumps', () => {
  const jumping = track((time) => ({ x: time < 4000 ? 0.3 : 0.7 }), [4000]);

  test('the camera glides over, or cuts with reduced motion', () => {
    const [before, after] = [centerXAt(jumping, 3990), centerXAt(jumping, 4400)];
    expect(after).toBeGreaterThan(before + 0.3);
    // The transition takes 360 ms from the jump, so 4080 is still on the way and 4400 is past its
    // end.
    const middle = centerXAt(jumping, 4080);
    expect(middle).toBeGreaterThan(before + 0.05);
    expect(middle).toBeLessThan(after - 0.05);
    expect(centerXAt(jumping, 4008, 2, false)).toBeCloseTo(after, 9);
  });
});

test('moments around the zoom read the ends of the path, and no track the middle', () => {
  const moving = track((time) => ({ x: time / 8000 }));
  expect(centerXAt(moving, 0)).toBe(centerXAt(moving, 1000));
  // The path goes on for 300 ms after the zoom in steps of 8 ms, which makes 788 positions, the
  // last at 7296 ms. Both times read that one.
  expect(centerXAt(moving, 7300)).toBe(centerXAt(moving, 8000));
  expect(centerXAt({ positions: [], discontinuityTimestamps: [] }, 500)).toBe(0.5);
});

// The zoom lasts from 20,000 to 24,000 ms, and cuts count up to 6000 ms away from it. So 14,000 is
// just in reach, while 500 and 39,000 leave the remembered path in use and may not change the
// result noticeably.
test.each([500, 14_000, 19_900, 22_000, 24_200, 39_000])(
  'after a cut at %i ms, a zoom that was planned before takes the way of one that is planned afresh',
  (cut) => {
    const positions = Array.from({ length: 2500 }, (_, index) => ({
      x: 0.5 + 0.4 * Math.sin(index / 25),
      y: 0.5,
      timestamp: index * 16,
    }));
    const wayOf = (data: Track) => {
      const smoothed = buildSpringSmoothedCursorData(data, { mode: 'smooth', smoothing: 1, springPreset: 'smooth' });
      const window = { start: 20_000, end: 24_000 };
      const request = { pathData: smoothed, rawData: data, zoomLevel: 2, window, crop: null };
      return [20_050, 22_100, 23_900].map((time) => resolveAutoZoomCenter(request, time, false).x);
    };
    // The result is dropped, since this call only puts the path without a cut in memory. The next
    // call passes the same `positions` array and the last one a copy, so a path kept by mistake
    // would show as a difference.
    wayOf({ positions, discontinuityTimestamps: [] });
    expect(wayOf({ positions, discontinuityTimestamps: [cut] })).toEqual(
      wayOf({ positions: [...positions], discontinuityTimestamps: [cut] }).map((x) => expect.closeTo(x, 7)),
    );
  },
);
