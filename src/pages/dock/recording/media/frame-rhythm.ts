/** Number of intervals between frames that must be similar. */
const STEADY_INTERVALS = 8;
/** Maximum deviation of an interval, as a fraction of the median. */
const LARGEST_DEVIATION = 0.3;

export function medianOf(values: readonly number[]): number | null {
  const sorted = values.toSorted((a, b) => a - b);
  const middle = sorted.length >> 1;
  if (sorted.length === 0) return null;
  return sorted.length % 2 === 1 ? sorted[middle]! : (sorted[middle - 1]! + sorted[middle]!) / 2;
}

/** Whether the last intervals between frames are similar. */
export function isSteady(intervals: readonly number[]): boolean {
  const last = intervals.slice(-STEADY_INTERVALS);
  const median = medianOf(last) ?? 0;
  return (
    last.length === STEADY_INTERVALS &&
    median > 0 &&
    last.every((interval) => Math.abs(interval - median) <= LARGEST_DEVIATION * median)
  );
}
