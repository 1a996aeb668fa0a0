import type { Point } from '#contracts/base/geometry';
import type { RecordingTimeMs } from '#contracts/base/time-axes';
import type { CursorData, CursorPoint } from '#contracts/capture/cursor-data';
import type { CursorSettings, CursorSpringPreset } from '#contracts/project/cursor-settings';
import { clamp } from '../base/numbers';
import { rememberFor } from '../base/remember';
import { planSpringStep, type SpringConfig, type SpringStep } from '../base/spring';
import { alignment, difference, distanceBetween, lengthOf } from '../base/vectors';
import { getPressIndex } from './cursor-presses';
import { SPRING_PRESETS } from './cursor-settings';
import {
  type CursorPath,
  CursorPathReader,
  cacheForSamples,
  findCutBetween,
  findLastAtOrBefore,
  flattenSamples,
  getCursorPath,
  getCursorPositions,
  getDiscontinuityTimestamps,
  setCursorPath,
} from './cursor-track';

const STEP_MS = 16.67;
const PRESSED_SPRING: SpringConfig = { stiffness: 1000, damping: 40, mass: 1 };
const SNAP_SPRING: SpringConfig = { stiffness: 530, damping: 40, mass: 1 };

/** Longest time between two samples of the cursor track that count as a tremor, if the cursor moves back and forth. */
const JITTER_GAP_MS = 100;
const JITTER_DISTANCE = 0.015;
const THIN_GAP_MS = 16;
const THIN_DISTANCE = 1 / 1920;

/** Time after the release of the mouse button during which the cursor follows a fast movement more directly. */
const RELEASE_MS = 180;
const RELEASE_START_SHARE = 0.18;
const RELEASE_LOOK_AHEAD_MS = 140;
const RELEASE_DISTANCE = 0.035;
/** Time before a click during which the cursor already approaches the clicked point. */
const PRESS_LOOK_AHEAD_MS = 500;
const PRESS_HURRY_MS = 175;

/** Time after which a spring's earlier state no longer matters: less than a billionth of it is left. */
const FORGETTING_MS = 4500;

/**
 * Limit for smoothed cursor tracks in memory. Each has megabytes for a long recording, and dragging a slider creates
 * dozens.
 */
const MAX_REMEMBERED_TRACKS = 3;

const removeJitter = (positions: readonly CursorPoint[]): readonly CursorPoint[] =>
  positions.filter((sample, index) => {
    const before = positions[index - 1];
    const after = positions[index + 1];
    if (!before || !after) return true;
    if (sample.timestamp - before.timestamp > JITTER_GAP_MS || after.timestamp - sample.timestamp > JITTER_GAP_MS) {
      return true;
    }
    const [way, wayOn] = [difference(sample, before), difference(after, sample)];
    const reversesDirection = alignment(way, wayOn) < 0;
    return !reversesDirection || lengthOf(way) >= JITTER_DISTANCE || lengthOf(wayOn) >= JITTER_DISTANCE;
  });

const removeRepeatedSamples = (positions: readonly CursorPoint[]): CursorPoint[] => {
  const kept: CursorPoint[] = [];
  for (const sample of positions) {
    const last = kept.at(-1);
    const repeats =
      last && sample.timestamp - last.timestamp < THIN_GAP_MS && distanceBetween(sample, last) < THIN_DISTANCE;
    if (!repeats) kept.push(sample);
  }
  return kept;
};

/** The cursor track without tremors and repeated samples. The smoothed cursor follows it on a spring. */
const getSteadySamples = cacheForSamples((positions) => flattenSamples(removeRepeatedSamples(removeJitter(positions))));

/** Makes the preset's spring faster for less smoothing, without changing how much it overshoots. */
const scaleSpring = ({ stiffness, damping, mass }: SpringConfig, smoothing: number): SpringConfig => {
  const factor = 1 + (1 - smoothing) * 19;
  return { stiffness: stiffness * factor, damping: damping * Math.sqrt(factor), mass };
};

/**
 * Creates a function that writes the cursor's target at a time into `target` and returns the spring to use. Times must
 * be ascending.
 */
const planAims = (cursorData: CursorData, steady: CursorPath, defaultSpring: SpringStep) => {
  const positions = getCursorPositions(cursorData);
  const rawTimes = getCursorPath(cursorData).times;
  const { starts, ends, lastPressedTimes } = getPressIndex(cursorData);
  const { cuts } = steady;
  const lastTime = steady.times.at(-1)!;
  const pressedSpring = planSpringStep(PRESSED_SPRING, STEP_MS / 1000);
  const snapSpring = planSpringStep(SNAP_SPRING, STEP_MS / 1000);
  const currentReader = new CursorPathReader(steady);
  const lookAheadReader = new CursorPathReader(steady);
  let rawIndex = 0;
  let cutIndex = 0;
  let startIndex = 0;
  let endIndex = 0;

  const isHeld = (time: number): boolean => {
    rawIndex = Math.max(0, findLastAtOrBefore(rawTimes, time, rawIndex));
    const isPressed = Boolean(positions[rawIndex]!.pressed);
    // Ignores a jump of the cursor track between two samples unless the button changes there, too.
    if (Boolean(positions[rawIndex + 1]?.pressed) === isPressed) return isPressed;
    const cut = findCutBetween(cuts, rawTimes[rawIndex]!, rawTimes[rawIndex + 1] ?? 0);
    return cut !== undefined && time >= cut ? !isPressed : isPressed;
  };

  const findRelease = (time: number, windowStart: number): number | undefined => {
    endIndex = findLastAtOrBefore(ends, time, Math.max(0, endIndex));
    for (let index = endIndex; index >= 0 && ends[index]! >= windowStart; index--) {
      if (findCutBetween(cuts, lastPressedTimes[index]!, ends[index]!) === undefined) return ends[index];
    }
    return undefined;
  };

  return (time: number, target: Point): SpringStep => {
    if (isHeld(time)) {
      currentReader.writePositionTo(target, time);
      return pressedSpring;
    }
    cutIndex = findLastAtOrBefore(cuts, time, Math.max(0, cutIndex));
    const windowEnd = cuts[cutIndex + 1] ?? Number.POSITIVE_INFINITY;

    const release = findRelease(time, cuts[cutIndex] ?? 0);
    if (release !== undefined && time - release <= RELEASE_MS && time - release >= RELEASE_MS * RELEASE_START_SHARE) {
      const from = lookAheadReader.read(release);
      lookAheadReader.writePositionTo(
        target,
        Math.min(lastTime, windowEnd, release + RELEASE_LOOK_AHEAD_MS),
        'backward',
      );
      if (distanceBetween(from, target) >= RELEASE_DISTANCE) return snapSpring;
    }

    startIndex = findLastAtOrBefore(starts, time, Math.max(0, startIndex));
    const press = starts[startIndex + 1];
    if (press !== undefined && press < windowEnd && press <= time + PRESS_LOOK_AHEAD_MS) {
      lookAheadReader.writePositionTo(target, press);
      return press - time <= PRESS_HURRY_MS ? snapSpring : defaultSpring;
    }
    currentReader.writePositionTo(target, time);
    return defaultSpring;
  };
};

/** One coordinate of the smoothed cursor. */
class SpringAxis {
  // Initialised as numbers, so that the JavaScript engine stores them in the object itself instead of allocating an
  // object for each new value.
  position = 0;
  private velocity = 0;

  constructor(position: number) {
    this.position = position;
  }

  jump(position: number): void {
    this.position = position;
    this.velocity = 0;
  }

  step(target: number, spring: SpringStep): void {
    const distance = this.position - target;
    const next = spring.distanceFromDistance * distance + spring.distanceFromVelocity * this.velocity;
    this.velocity = spring.velocityFromDistance * distance + spring.velocityFromVelocity * this.velocity;
    this.position = target + next;
    if (Math.abs(next) < 1e-5 && Math.abs(this.velocity) < 1e-4) this.jump(target);
  }
}

/**
 * Calculates the smoothed cursor's positions from `first` up to `end`. The simulation starts earlier, so that the
 * spring has the right speed.
 */
const simulateSteps = (
  cursorData: CursorData,
  steady: CursorPath,
  defaultSpring: SpringConfig,
  { xs, ys, cuts }: CursorPath,
  [first, end]: readonly [number, number],
): void => {
  const firstTime = steady.times[0]!;
  const aimAt = planAims(cursorData, steady, planSpringStep(defaultSpring, STEP_MS / 1000));
  const cutReader = new CursorPathReader(steady);
  const target: Point = { x: 0, y: 0 };
  const start = Math.max(0, first - Math.ceil(FORGETTING_MS / STEP_MS));
  const x = new SpringAxis(start === 0 ? steady.xs[0]! : xs[start - 1]!);
  const y = new SpringAxis(start === 0 ? steady.ys[0]! : ys[start - 1]!);
  let nextCut = 0;
  for (let step = start; step < end; step++) {
    const time = firstTime + step * STEP_MS;
    while (cuts[nextCut]! <= time - STEP_MS) nextCut++;
    const cut = cuts[nextCut];
    if (cut !== undefined && cut <= time) {
      const landing = cutReader.read(cut);
      x.jump(landing.x);
      y.jump(landing.y);
    }
    const spring = aimAt(time, target);
    x.step(target.x, spring);
    y.step(target.y, spring);
    if (step < first) continue;
    xs[step] = x.position;
    ys[step] = y.position;
  }
};

/**
 * Smooths a cursor track. If `earlier` is the path of the same samples with other jumps (at pauses or cuts), it is
 * reused and overwritten near the differing jumps.
 */
const simulate = (cursorData: CursorData, spring: SpringConfig, earlier: CursorPath | undefined): CursorPath | null => {
  const cuts = getDiscontinuityTimestamps(cursorData);
  const steady = { ...getSteadySamples(cursorData), cuts };
  const firstTime = steady.times[0];
  const lastTime = steady.times.at(-1);
  if (firstTime === undefined || lastTime === undefined) return null;
  const count = Math.floor((lastTime - firstTime) / STEP_MS) + 2;

  if (!earlier) {
    const times = new Float64Array(count).map((_, step) => Math.min(firstTime + step * STEP_MS, lastTime));
    const path = { times, xs: new Float64Array(count), ys: new Float64Array(count), cuts };
    simulateSteps(cursorData, steady, spring, path, [0, count]);
    return path;
  }

  const path = { ...earlier, cuts };
  const stepAt = (time: number) => clamp(Math.round((time - firstTime) / STEP_MS), 0, count);
  const removed = earlier.cuts.filter((cut) => !cuts.includes(cut));
  const added = cuts.filter((cut) => !earlier.cuts.includes(cut));
  for (const cut of [...removed, ...added]) {
    // Calculates the smoothed positions around a jump again, because it changes how the cursor track is interpolated
    // between the neighbouring samples.
    const index = findLastAtOrBefore(steady.times, cut);
    const [from, to] = [steady.times[index - 1] ?? firstTime, steady.times[index + 1] ?? lastTime];
    const steps = [stepAt(from - 2 * PRESS_LOOK_AHEAD_MS), stepAt(to + FORGETTING_MS)] as const;
    simulateSteps(cursorData, steady, spring, path, steps);
  }
  return path;
};

/**
 * Returns the cursor track with smoothed samples. They are created on the first access, since drawing uses the path.
 */
const replacePositions = (cursorData: CursorData, path: CursorPath): CursorData => {
  let positions: CursorPoint[] | undefined;
  const smoothed: CursorData = {
    ...cursorData,
    get positions() {
      positions ??= Array.from(path.times, (timestamp, index) => ({
        x: path.xs[index]!,
        y: path.ys[index]!,
        timestamp: timestamp as RecordingTimeMs,
      }));
      return positions;
    },
  };
  setCursorPath(smoothed, path);
  return smoothed;
};

interface SmoothedTrack {
  path: CursorPath;
  cursorData: CursorData;
}

const smoothedTracks = rememberFor((_: CursorData) => new Map<string, SmoothedTrack | null>());
const lastSimulations = cacheForSamples(() => ({
  last: null as { key: string; path: CursorPath; owner: CursorData } | null,
  formerOwners: new WeakSet<CursorData>(),
}));

/**
 * Smooths a cursor track. Copying the path of an hour takes longer than a frame, so a track that differs from the last
 * one only in its jumps takes over that track's path, which an editor no longer needs. If the earlier track is
 * requested again, as by an export, it gets a copy of its own.
 */
function simulateFromLast(cursorData: CursorData, key: string, spring: SpringConfig): CursorPath | null {
  const simulations = lastSimulations(cursorData);
  const last = simulations.last?.key === key ? simulations.last : null;
  if (last && simulations.formerOwners.has(cursorData)) {
    return simulate(cursorData, spring, { ...last.path, xs: last.path.xs.slice(), ys: last.path.ys.slice() });
  }
  if (last) {
    smoothedTracks(last.owner).delete(key);
    simulations.formerOwners.add(last.owner);
  }
  const path = simulate(cursorData, spring, last?.path);
  simulations.last = path && { key, path, owner: cursorData };
  return path;
}

/**
 * Returns the smoothed cursor track, or null if there is nothing to smooth. Call this for each frame, since the result
 * may be reused for another track.
 */
export const getSmoothedTrack = (
  cursorData: CursorData,
  { springPreset, smoothing }: Pick<CursorSettings, 'springPreset' | 'smoothing'>,
): SmoothedTrack | null => {
  const preset = Object.hasOwn(SPRING_PRESETS, springPreset) ? (springPreset as CursorSpringPreset) : 'smooth';
  const key = `${preset} ${smoothing}`;
  const remembered = smoothedTracks(cursorData);
  let track = remembered.get(key);
  if (track === undefined) {
    const path = simulateFromLast(cursorData, key, scaleSpring(SPRING_PRESETS[preset], smoothing));
    track = path && { path, cursorData: replacePositions(cursorData, path) };
  }
  // Adds the key again at the end, so that the least recently used track is dropped first.
  remembered.delete(key);
  remembered.set(key, track);
  if (remembered.size > MAX_REMEMBERED_TRACKS) remembered.delete(remembered.keys().next().value!);
  return track;
};

/** Returns the cursor track with smoothed positions, or the track itself without smoothing. */
export const buildSpringSmoothedCursorData = (
  cursorData: CursorData,
  settings: Pick<CursorSettings, 'mode' | 'smoothing' | 'springPreset'>,
): CursorData => {
  if (!(settings.smoothing > 0) || settings.mode === 'disable') return cursorData;
  return getSmoothedTrack(cursorData, settings)?.cursorData ?? cursorData;
};
