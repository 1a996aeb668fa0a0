/*
 * Checks how the cursor's position, look and opacity at a time follow from its recorded samples.
 * Tracks are written out or built from runs of equal samples, and settings start without smoothing
 * and click animation, so that expected values can be worked out by hand. Many of the times lie on
 * or just beside a border, such as a cut, the start of a fade or the start of an end effect,
 * because a changed comparison shows there first.
 */
import { describe, expect, test } from 'vitest';
import type { CursorPoint } from '#contracts/capture/cursor-data';
import type { CursorEndEffects } from './cursor-end-effects';
import { getCursorAtTime } from './cursor-interpolation';
import { normalizeCursorSettings, type StoredCursorSettings } from './cursor-settings';

const plain = { smoothing: 0, clickEffect: false };
const settingsOf = (settings: StoredCursorSettings) => normalizeCursorSettings({ ...plain, ...settings });
/**
 * Yields one sample every 100 ms and leaves out `to`, so that runs can be joined without a
 * duplicate timestamp: rest(0, 1000) ends at 900.
 */
const rest = (from: number, to: number, sample: Partial<CursorPoint> = {}): CursorPoint[] =>
  Array.from({ length: (to - from) / 100 }, (_, index) => ({
    x: 0.5,
    y: 0.5,
    timestamp: from + index * 100,
    ...sample,
  }));

describe('the cursor', () => {
  const cursorData = {
    positions: [
      { x: 0.2, y: 0.2, timestamp: 1000, cursorType: 'text' },
      { x: 0.6, y: 0.4, timestamp: 2000, pressed: true },
      { x: Number.NaN, y: 0.4, timestamp: 2500 },
      { x: 0.8, y: 0.4, timestamp: 3000 },
    ],
  };
  const at = (time: number, data: Parameters<typeof getCursorAtTime>[0] = cursorData) =>
    getCursorAtTime(data, time, settingsOf({}));

  test('moves between its samples and takes its shape from the earlier one', () => {
    expect(at(1500)).toEqual({
      x: 0.4,
      y: expect.closeTo(0.3, 9),
      pressed: false,
      visible: true,
      cursorType: 'text',
      opacity: 1,
      scale: 1,
    });
    // The sample at 2500 has no usable x and is passed over, so its neighbours are mixed: 0.6 +
    // 0.5 * (0.8 - 0.6) = 0.7. Button and shape come from the sample at 2000.
    expect(at(2500)).toMatchObject({ x: 0.7, pressed: true, cursorType: 'default' });
    expect([at(0).x, at(9000).x]).toEqual([0.2, 0.8]);
  });

  test('is smoothed exactly on a sample as it is beside it', () => {
    const dash = { positions: [...rest(0, 1000, { x: 0.1 }), ...rest(1000, 2000, { x: 0.9 })] };
    // The raw track is already at 0.9 at 1000 ms, but the smoothed one lags behind. A raw reading
    // exactly on the sample would make the cursor flicker for one frame.
    const [on, beside] = [1000, 1000.01].map((time) => getCursorAtTime(dash, time, settingsOf({ smoothing: 1 })).x);
    expect(beside).toBeLessThan(0.85);
    expect(on).toBeCloseTo(beside!, 3);
  });

  test('holds still up to a jump of the track', () => {
    const jumping = { ...cursorData, discontinuityTimestamps: [1700, -1, Number.NaN] };
    // The samples at 1000 and 2000 are not mixed across the cut at 1700: the earlier place holds
    // until then, and the later one applies from the cut itself. The cuts at -1 and NaN change
    // nothing.
    expect([1699, 1700, 1999].map((time) => at(time, jumping).x)).toEqual([0.2, 0.6, 0.6]);
  });

  test('is read in the order of time, though the clock was set back meanwhile', () => {
    const times = [5000, 6000, 1000, 2000, null] as number[];
    const positions = times.map((timestamp, index) => ({ x: index / 10, y: 0.5, timestamp }));
    // Sorted by time, x runs 0.2, 0.3, 0, 0.1, so 1500 lies halfway between 0.2 and 0.3, and 5500
    // halfway between 0 and 0.1.
    expect([1000, 1500, 5500].map((time) => at(time, { positions }).x)).toEqual([0.2, 0.25, 0.05]);
    expect(getCursorAtTime({ positions }, 1001, settingsOf({ smoothing: 1 })).x).toBeCloseTo(0.2, 2);
  });

  test('is hidden when it is off or has no track', () => {
    const hidden = { x: 0.5, y: 0.5, visible: false, opacity: 0 };
    expect(getCursorAtTime(cursorData, 1500, settingsOf({ mode: 'disable' }))).toMatchObject(hidden);
    expect(at(1500, { positions: [] })).toMatchObject(hidden);
  });
});

test('a click presses the cursor down and lets it bounce back', () => {
  const positions = [...rest(0, 1000), ...rest(1000, 1500, { pressed: true }), ...rest(1500, 2000)];
  const scaleAt = (time: number) => getCursorAtTime({ positions }, time, settingsOf({ clickEffect: true })).scale;
  // The press starts at 1000 and takes 80 ms. The release at 1500 takes 200 ms and is largest
  // after 70% of them, at 1640, before it settles at 1700.
  const moments = [999, 1080, 1499, 1640, 1700].map(scaleAt);
  expect(moments).toEqual([1, 0.92, 0.92, 1.02, 1].map((scale) => expect.closeTo(scale, 9)));
  // Halfway through the press, the cubic ease-out has covered 1 - 0.5 ** 3 = 0.875 of the way.
  expect(scaleAt(1040)).toBeCloseTo(1 - 0.08 * 0.875, 9);
});

describe('a cursor that rests', () => {
  // The cursor travels until 5000, so its rest counts from there and not from the first sample.
  const positions = [{ x: 0.1, y: 0.5, timestamp: 0 }, ...rest(5000, 12000)];
  const at = (time: number, settings: StoredCursorSettings, sample: Partial<CursorPoint> = {}) =>
    getCursorAtTime({ positions: positions.map((one) => ({ ...one, ...sample })) }, time, settingsOf(settings));

  test('fades after a while', () => {
    const idle = { hideWhenIdle: true, hideWhenIdleSeconds: 2 };
    expect(at(7000, idle)).toMatchObject({ visible: true, opacity: 1 });
    // The fade begins at 7000, after two seconds of rest, and takes 220 ms. At its middle 0.875 of
    // the opacity is gone.
    expect(at(7110, idle)).toMatchObject({ visible: true, opacity: 0.125 });
    expect(at(7220, idle)).toMatchObject({ visible: false, opacity: 0, scale: 0.88 });
  });

  test('fades while typing only as a text cursor', () => {
    const typing = { hideWhenTyping: true, hideWhenTypingSeconds: 1 };
    // The rest from 5000 exceeds one second at 6000, so a text cursor has faded completely by
    // 6300.
    expect(at(6300, typing, { cursorType: 'text' }).visible).toBe(false);
    expect(at(6300, typing).visible).toBe(true);
  });
});

test('a cursor that leaves the captured area fades there, and comes back', () => {
  const positions = [...rest(0, 1000), ...rest(1000, 2000, { outsideBounds: true }), ...rest(2000, 3000)];
  const at = (time: number) => getCursorAtTime({ positions }, time, settingsOf({}));
  // Fades at the border take 200 ms from the first sample on the other side, here 1000 and 2000,
  // so 1100 and 2100 are their midpoints.
  expect(at(1100)).toMatchObject({ visible: true, opacity: expect.closeTo(0.125, 9) });
  expect(at(1200)).toMatchObject({ visible: false, scale: expect.closeTo(0.88, 9) });
  expect(at(2100)).toMatchObject({ visible: true, opacity: expect.closeTo(0.875, 9) });
  expect(at(2200)).toMatchObject({ opacity: 1, scale: 1 });
});

test('a cursor that is outside from the start or from a resumed pause on never shows there', () => {
  const outside = { outsideBounds: true };
  const positions = [
    ...rest(300, 1000, outside),
    ...rest(1000, 2000),
    ...rest(2100, 3000, outside),
    ...rest(3000, 4000),
  ];
  const opacityAt = (time: number) =>
    getCursorAtTime({ positions, discontinuityTimestamps: [2050] }, time, settingsOf({})).opacity;
  // No fade-out is due at 0 or 2050, since the cursor was not visible just before in the same
  // stretch. At 2049 the inside sample from 1900 still holds, and 1200 and 3200 end a normal
  // fade-in.
  expect([0, 300, 999, 1200, 2049, 2050, 2100, 2999, 3200].map(opacityAt)).toEqual([0, 0, 0, 1, 1, 0, 0, 0, 1]);
});

describe('at the end of the video', () => {
  // x is the track time divided by 10,000, so each expected x tells which moment of the track was
  // read.
  const positions = Array.from({ length: 101 }, (_, index) => ({ x: index / 100, y: 0.5, timestamp: index * 100 }));
  const at = (time: number, settings: StoredCursorSettings, endEffects?: CursorEndEffects) =>
    getCursorAtTime({ positions }, time, settingsOf(settings), endEffects);

  test('the cursor glides back to where it was at the start', () => {
    const loop = { loopCursorPosition: true, loopSeconds: 3 };
    expect(at(6999, loop).x).toBeCloseTo(0.7, 3);
    expect(at(7350, loop).x).toBeGreaterThan(0.1);
    expect(at(7350, loop).x).toBeLessThan(0.6);
    // The loop starts at 10,000 - 3000 = 7000. By 7700 the glide has arrived, and the cursor then
    // waits at its target.
    expect([at(7700, loop).x, at(9900, loop).x]).toEqual([0, 0]);
    expect(at(9900, loop, { cursorLoopTargetMs: 2000 }).x).toBe(0.2);
  });

  test('a frozen cursor stops, and a loop wins over it', () => {
    const freeze = { freezeAtEnd: true, freezeSeconds: 4 };
    expect([at(5900, freeze).x, at(6100, freeze).x, at(9900, freeze).x]).toEqual([0.59, 0.6, 0.6]);
    const both = { ...freeze, loopCursorPosition: true, loopSeconds: 2 };
    // The freeze starts at 6000 and the loop at 8000, so the cursor stands at 0.6 until the loop
    // takes it back to 0.
    expect([at(7900, both).x, at(9900, both).x]).toEqual([0.6, 0]);
  });

  test('a cursor that was hidden stays so, and one that was fading goes on', () => {
    const seen = [...rest(0, 1000), ...rest(1000, 6000, { outsideBounds: true }), ...rest(6000, 10_100)];
    const opacityAt = (time: number, settings: StoredCursorSettings, endEffects?: CursorEndEffects) =>
      getCursorAtTime({ positions: seen }, time, settingsOf(settings), endEffects).opacity;
    const freeze = (freezeSeconds: number) => ({ freezeAtEnd: true, freezeSeconds });
    // The freeze starts at 4000, while the cursor is outside, so it must not appear although the
    // track returns inside at 6000.
    expect([4100, 9000].map((time) => opacityAt(time, freeze(6)))).toEqual([0, 0]);
    // The freeze at 6100 falls into the fade-in that began at 6000. Only the position stops: at
    // 6150 the opacity is 1 - 0.25 ** 3 = 0.984.
    expect([6100, 6150, 9000].map((time) => opacityAt(time, freeze(3.9)))).toEqual([0.875, expect.closeTo(0.984), 1]);
    const idle = { hideWhenIdle: true, hideWhenIdleSeconds: 0.5 };
    expect([7100, 9000].map((time) => opacityAt(time, { ...freeze(3), ...idle }))).toEqual([0, 0]);

    const loop = { loopCursorPosition: true, loopSeconds: 3 };
    const [fromOutside, toOutside] = [{ ...loop, loopSeconds: 5 }, { cursorLoopTargetMs: 3000 }];
    // The opacity follows the glide from the state at the loop's start to that at its target, in
    // either direction.
    expect([5000, 9000].map((time) => opacityAt(time, fromOutside))).toEqual([0, 1]);
    expect([7000, 9000].map((time) => opacityAt(time, loop, toOutside))).toEqual([1, 0]);
    expect(opacityAt(7150, loop, toOutside)).toBeGreaterThan(opacityAt(7250, loop, toOutside));
  });

  test('both count in the time of the finished video', () => {
    const timing = {
      currentTimeMs: 4500,
      endTimeMs: 5000,
      loopStartTimeMs: 2000,
      loopStartCursorTimeMs: 3000,
      freezeStartTimeMs: 4000,
      freezeStartCursorTimeMs: 3500,
    };
    const frozenAt = (change = {}) =>
      at(9000, { freezeAtEnd: true }, { cursorEndEffectTiming: { ...timing, ...change } }).x;
    // The video time 4500 is past the freeze start at 4000, so the track is read at 3500, whatever
    // track time was requested.
    expect(frozenAt()).toBe(0.35);
    expect(frozenAt({ currentTimeMs: 3900 })).toBe(0.9);
    // An invalid timing is ignored as a whole. The default freeze of three seconds then applies to
    // the track and starts at 7000.
    expect(frozenAt({ endTimeMs: Number.NaN })).toBe(0.7);
  });
});
