/** The value between two bounds; the lower one wins when they are crossed, and for what is no number. */
export const clamp = (value: number, lowest: number, highest: number): number =>
  Math.max(lowest, value >= lowest ? Math.min(highest, value) : lowest);

export const lerp = (from: number, to: number, share: number): number => from + (to - from) * share;

export const isFiniteNumber = (value: unknown): value is number => Number.isFinite(value);
