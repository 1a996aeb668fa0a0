/** Limits a value to a range. Returns the lower limit for NaN, or if the limits are swapped. */
export const clamp = (value: number, lowest: number, highest: number): number =>
  Math.max(lowest, value >= lowest ? Math.min(highest, value) : lowest);

export const lerp = (from: number, to: number, share: number): number => from + (to - from) * share;

export const isFiniteNumber = (value: unknown): value is number => Number.isFinite(value);
