/*
 * Checks the exact spring step first, then the cursor tracks smoothed with it. Most tests build a
 * raw track of samples 16 ms apart, smooth it, and compare positions or object identity. Simulated
 * paths are shared by all tracks with the same samples array, so tests that need an independent
 * result copy the array.
 */
import { describe, expect, test } from 'vitest';
import type { CursorPoint } from '#contracts/capture/cursor-data';
import { analyticalSpringStep } from '../base/spring';
import { getCursorAtTime } from './cursor-interpolation';
import { normalizeCursorSettings } from './cursor-settings';
import { buildSpringSmoothedCursorData } from './cursor-smoothing';

const settings = normalizeCursorSettings({});
/**
 * The length is cut to a whole number, so the last sample may come before `until`: 500 gives 32
 * samples, the last at 496 ms.
 */
const sampled = (until: number, place: (time: number) => Partial<CursorPoint>): CursorPoint[] =>
  Array.from({ length: until / 16 + 1 }, (_, index) => ({
    x: 0.2,
    y: 0.5,
    timestamp: index * 16,
    ...place(index * 16),
  }));
const smoothedXAt = (positions: CursorPoint[], time: number, cuts: number[] = []) =>
  getCursorAtTime({ positions, discontinuityTimestamps: cuts }, time, settings).x;

// With stiffness 200 and mass 2, critical damping is 2 * sqrt(200 * 2) = 40, so the three values
// lie below, on and above it.
test.each([
  ['under-damped', 20],
  ['critical', 40],
  ['over-damped', 90],
])('one long step of an %s spring is many short ones', (_, damping) => {
  const spring = { stiffness: 200, damping, mass: 2 };
  let state = { pos: 3, vel: -20 };
  for (let step = 0; step < 100; step++) state = analyticalSpringStep(state.pos, state.vel, 1, spring, 0.001);
  const once = analyticalSpringStep(3, -20, 1, spring, 0.1);
  expect(once).toEqual({ pos: expect.closeTo(state.pos, 9), vel: expect.closeTo(state.vel, 9) });
  // The acceleration at the start is the spring's force divided by its mass.
  const { vel } = analyticalSpringStep(3, -20, 1, spring, 1e-6);
  // The spring starts 2 away from its target at speed -20, which gives 0, 200 and 700 for dampings
  // 20, 40 and 90.
  expect((vel + 20) / 1e-6).toBeCloseTo((-200 * 2 + damping * 20) / 2, 1);
});

test('a spring that makes no sense stays where it is', () => {
  expect(analyticalSpringStep(3, 4, 1, { stiffness: 0, damping: 1, mass: 1 }, 0.1)).toEqual({ pos: 3, vel: 4 });
  expect(analyticalSpringStep(3, 4, 1, { stiffness: 1, damping: 1, mass: 1 }, -1)).toEqual({ pos: 3, vel: 4 });
});

describe('a smoothed track', () => {
  test('lags behind a sudden move and arrives without it', () => {
    const positions = sampled(4000, (time) => ({ x: time < 1000 ? 0.2 : 0.8 }));
    expect(smoothedXAt(positions, 1050)).toBeLessThan(0.5);
    expect(smoothedXAt(positions, 3990)).toBeCloseTo(0.8, 4);
  });

  test('is on the spot when the button goes down', () => {
    // Moves from 0.2 at 1000 ms to 0.8 at 1300 ms, so the cursor already rests when the button
    // goes down at 1408 ms.
    const move = (time: number) => Math.min(0.8, Math.max(0.2, 0.2 + (time - 1000) / 500));
    const click = (time: number) => ({ x: move(time), pressed: time >= 1408 && time < 1500 });
    const [clicked, passed] = [sampled(3000, click), sampled(3000, (time) => ({ x: move(time) }))];
    expect(Math.abs(smoothedXAt(clicked, 1410) - 0.8)).toBeLessThan(Math.abs(smoothedXAt(passed, 1410) - 0.8) / 2);
  });

  test('ignores a tremor', () => {
    // One sample strays by 0.01, less than the tremor limit of 0.015, and is dropped. The spring
    // then never leaves its target, so the result is exact.
    const positions = sampled(2000, (time) => ({ x: time === 1008 ? 0.21 : 0.2 }));
    expect(smoothedXAt(positions, 1020)).toBe(0.2);
  });

  test('jumps where the track does, without a picture in between', () => {
    const positions = sampled(2000, (time) => ({ x: time < 1000 ? 0.2 : 0.8 }));
    // Steps of 1.7 ms read between the smoothed samples too, where interpolating across the cut
    // would show.
    for (let time = 900; time < 1100; time += 1.7) {
      expect(smoothedXAt(positions, time, [1000])).toBeCloseTo(time < 1000 ? 0.2 : 0.8, 9);
    }
  });
});

test('the smoothed record keeps the rest of its track, and is the same one each time', () => {
  const cursorData = { positions: sampled(500, (time) => ({ x: time / 1000 })), screenWidth: 800 };
  const smoothed = buildSpringSmoothedCursorData(cursorData, settings);
  expect(buildSpringSmoothedCursorData(cursorData, { ...settings })).toBe(smoothed);
  expect(smoothed.screenWidth).toBe(800);
  // Cloning reads the lazy `positions` getter. The last smoothed step would fall at 500.1 ms and
  // is limited to the last raw sample at 496 ms.
  expect(structuredClone(smoothed).positions.at(-1)).toEqual({
    x: expect.any(Number),
    y: 0.5,
    timestamp: cursorData.positions.at(-1)!.timestamp,
  });
  expect(buildSpringSmoothedCursorData(cursorData, { ...settings, smoothing: 0 })).toBe(cursorData);
  // An unknown preset falls back to 'smooth', so this needs default settings that use the same
  // preset.
  expect(buildSpringSmoothedCursorData(cursorData, { ...settings, springPreset: 'unheard of' })).toBe(smoothed);
});

test('dragging the slider through many values keeps only the last few tracks', () => {
  const cursorData = { positions: sampled(500, (time) => ({ x: time / 1000 })) };
  const smoothedBy = (smoothing: number) => buildSpringSmoothedCursorData(cursorData, { ...settings, smoothing });
  const tracks = Array.from({ length: 50 }, (_, index) => smoothedBy((index + 1) / 50));
  expect(smoothedBy(1)).toBe(tracks.at(-1));
  // The first track also had smoothing 1 / 50 = 0.02, but only three tracks are remembered, so it
  // is calculated again.
  expect(smoothedBy(0.02)).not.toBe(tracks[0]);
});

test('a track whose cuts change one after the other is smoothed as if it had had them from the start', () => {
  const wander = (time: number) => ({ x: 0.5 + 0.4 * Math.sin(time / 700), pressed: time % 3000 < 100 });
  // Leaves a gap of seven seconds, in which the cut at 33,000 changes the interpolation far from
  // the cut itself.
  const positions = sampled(60_000, wander).filter(({ timestamp }) => timestamp < 30_000 || timestamp > 37_000);
  for (const discontinuityTimestamps of [[], [14_800], [14_800, 15_050, 33_000], [0, 33_000, 59_990], []]) {
    // The shared array hands its path from one list of cuts to the next, which recalculates only
    // the steps near changed cuts. The copied array forces a full simulation.
    const [changed, fresh] = [positions, [...positions]].map(
      (samples) => buildSpringSmoothedCursorData({ positions: samples, discontinuityTimestamps }, settings).positions,
    );
    expect(Math.max(...changed!.map(({ x }, index) => Math.abs(x - fresh![index]!.x)))).toBeLessThan(1e-6);
  }
});

test('two cuts of one track that are read in turn keep their own paths', () => {
  const positions = sampled(4000, (time) => ({ x: time < 1000 ? 0.2 : 0.8 }));
  const tracks = [[], [1000]].map((discontinuityTimestamps) => ({ positions, discontinuityTimestamps }));
  const expected = tracks.map(({ discontinuityTimestamps }) =>
    smoothedXAt([...positions], 1050, discontinuityTimestamps),
  );
  // In the first turn the second track takes over the first one's path. Later turns ask for the
  // first again, which must get a copy instead of overwriting the second.
  for (let turn = 0; turn < 3; turn++) {
    expect(tracks.map((track) => getCursorAtTime(track, 1050, settings).x)).toEqual(
      expected.map((x) => expect.closeTo(x, 6)),
    );
  }
});
