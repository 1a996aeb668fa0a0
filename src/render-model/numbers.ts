/** The value between two bounds; the lower one wins when they are crossed, and NaN gives the lower one. */
export const clamp = (value: number, lowest: number, highest: number): number =>
  Math.max(lowest, Math.min(highest, Number.isNaN(value) ? lowest : value));

export const lerp = (from: number, to: number, share: number): number => from + (to - from) * share;

export const isFiniteNumber = (value: unknown): value is number => Number.isFinite(value);
