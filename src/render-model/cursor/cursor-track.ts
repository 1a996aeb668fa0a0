import type { CropRegion, Point } from '#contracts/base/geometry';
import type { CursorData, CursorPoint } from '#contracts/capture/cursor-data';
import { clamp, isFiniteNumber } from '../base/numbers';
import { rememberFor } from '../base/remember';

/**
 * Cursor positions over time in typed arrays: a track of one hour has more than 200,000 samples and is read constantly.
 */
export interface CursorPath {
  readonly times: Float64Array;
  readonly xs: Float64Array;
  readonly ys: Float64Array;
  /** Times at which the cursor track jumps, as after a pause, in ascending order. */
  readonly cuts: Float64Array;
}

/**
 * Duration of the longest valid cursor track. Simulations run over the whole track, so a damaged timestamp would make
 * them endless.
 */
const LONGEST_TRACK_MS = 24 * 60 * 60 * 1000;

const isUsable = ({ x, y, timestamp }: CursorPoint): boolean =>
  isFiniteNumber(x) && isFiniteNumber(y) && isFiniteNumber(timestamp) && Math.abs(timestamp) <= LONGEST_TRACK_MS;

const NO_SAMPLES: readonly CursorPoint[] = [];

const sanitizeSamples = rememberFor((samples: readonly CursorPoint[]): readonly CursorPoint[] => {
  const isSound = samples.every(
    (sample, index) => isUsable(sample) && !(index > 0 && sample.timestamp < samples[index - 1]!.timestamp),
  );
  return isSound ? samples : samples.filter(isUsable).sort((a, b) => a.timestamp - b.timestamp);
});

/** Returns the samples of a cursor track sorted by time, without damaged ones. */
export const getCursorPositions = ({ positions }: CursorData): readonly CursorPoint[] =>
  sanitizeSamples(positions ?? NO_SAMPLES);

/**
 * Caches results that depend only on the samples of a cursor track. Each cut in an editor creates a new track with the
 * same samples.
 */
export function cacheForSamples<Result>(
  build: (positions: readonly CursorPoint[]) => Result,
): (cursorData: CursorData) => Result {
  const remembered = rememberFor(build);
  return (cursorData) => remembered(getCursorPositions(cursorData));
}

/** Returns the times at which the cursor track jumps: at resumed pauses and joined recordings. */
export const getDiscontinuityTimestamps = rememberFor(
  ({ discontinuityTimestamps }: CursorData): Float64Array =>
    new Float64Array([...new Set(discontinuityTimestamps)].filter((time) => isFiniteNumber(time) && time >= 0)).sort(),
);

export const flattenSamples = (positions: readonly CursorPoint[]): Omit<CursorPath, 'cuts'> => {
  const count = positions.length;
  const path = { times: new Float64Array(count), xs: new Float64Array(count), ys: new Float64Array(count) };
  for (let index = 0; index < count; index++) {
    const sample = positions[index]!;
    path.times[index] = sample.timestamp;
    path.xs[index] = sample.x;
    path.ys[index] = sample.y;
  }
  return path;
};

const getFlatSamples = cacheForSamples(flattenSamples);
const builtPaths = new WeakMap<CursorData, CursorPath>();

/** Stores the path from which a cursor track was made, so that it needn't be calculated from the samples. */
export const setCursorPath = (cursorData: CursorData, path: CursorPath): void => {
  builtPaths.set(cursorData, path);
};

export const getCursorPath = (cursorData: CursorData): CursorPath => {
  let path = builtPaths.get(cursorData);
  if (!path) {
    path = { ...getFlatSamples(cursorData), cuts: getDiscontinuityTimestamps(cursorData) };
    builtPaths.set(cursorData, path);
  }
  return path;
};

/**
 * Returns the index of the last time up to the given one, or -1. The search starts at `near`, the index found before,
 * since requested times are close together. Only pass typed arrays: with ordinary arrays, the JavaScript engine
 * allocates an object for each number that is read.
 */
export const findLastAtOrBefore = (times: Float64Array, time: number, near = 0): number => {
  let lowest = 0;
  let highest = times.length;
  if (near >= 0 && near < highest && times[near]! <= time) {
    if (near + 1 === highest || times[near + 1]! > time) return near;
    if (near + 2 === highest || times[near + 2]! > time) return near + 1;
    lowest = near + 2;
  }
  while (lowest < highest) {
    const middle = (lowest + highest) >>> 1;
    if (times[middle]! <= time) lowest = middle + 1;
    else highest = middle;
  }
  return lowest - 1;
};

/** Returns the first jump of a cursor track after one time and up to another. */
export const findCutBetween = (cuts: Float64Array, after: number, upTo: number): number | undefined => {
  if (cuts.length === 0 || upTo <= after) return undefined;
  const cut = cuts[findLastAtOrBefore(cuts, after) + 1];
  return cut !== undefined && cut <= upTo ? cut : undefined;
};

/** Side of a jump of the cursor track from which to read the position at its exact time. */
type ReadingDirection = 'forward' | 'backward';

/** Converts a point of the recording into fractions of its crop. A point outside gives the nearest one inside. */
export const placeInCrop = ({ x, y }: Point, crop: CropRegion): Point => ({
  x: clamp((x - crop.x) / crop.width, 0, 1),
  y: clamp((y - crop.y) / crop.height, 0, 1),
});

/** Whether a recorded cursor position is visible in the video. It may be outside the recorded area or cropped away. */
export const isInVideo = (
  { x, y, outsideBounds }: Pick<CursorPoint, 'x' | 'y' | 'outsideBounds'>,
  crop: CropRegion | null,
): boolean =>
  outsideBounds !== true &&
  (!crop || (x >= crop.x && x <= crop.x + crop.width && y >= crop.y && y <= crop.y + crop.height));

/** Reads cursor positions at times that are close together. With a crop, the positions are in fractions of the crop. */
export class CursorPathReader {
  private index = 0;

  constructor(
    private readonly path: CursorPath,
    private readonly crop: CropRegion | null = null,
  ) {}

  /** Returns the cursor's position at a time, interpolated between samples unless the cursor track jumps there. */
  read(time: number, direction: ReadingDirection = 'forward'): Point {
    const point = this.writePositionTo({ x: 0.5, y: 0.5 }, time, direction);
    return this.crop ? placeInCrop(point, this.crop) : point;
  }

  /**
   * Writes the cursor's position, without applying the crop, into an existing point. This saves an allocation for each
   * step of a simulation.
   */
  writePositionTo(point: Point, time: number, direction: ReadingDirection = 'forward'): Point {
    const { times, xs, ys, cuts } = this.path;
    if (times.length === 0) return point;
    const found = findLastAtOrBefore(times, time, this.index);
    const before = Math.max(0, found);
    this.index = before;
    const after = before + 1;
    const atJump = direction === 'backward' && before > 0 && times[before] === time;
    if (atJump && findCutBetween(cuts, times[before - 1]!, time) === time) return this.copyTo(point, before - 1);
    if (found < 0 || after >= times.length) return this.copyTo(point, before);

    const start = times[before]!;
    const end = times[after]!;
    const cut = findCutBetween(cuts, start, end);
    if (cut !== undefined) {
      return this.copyTo(point, time > cut || (time === cut && direction === 'forward') ? after : before);
    }
    const share = (time - start) / (end - start);
    point.x = xs[before]! + (xs[after]! - xs[before]!) * share;
    point.y = ys[before]! + (ys[after]! - ys[before]!) * share;
    return point;
  }

  private copyTo(point: Point, index: number): Point {
    point.x = this.path.xs[index]!;
    point.y = this.path.ys[index]!;
    return point;
  }
}

/** Returns the cursor's position at a single time. */
export const readCursorPath = (path: CursorPath, time: number): Point => new CursorPathReader(path).read(time);
