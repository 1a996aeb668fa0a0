/** This many intervals between pictures must be alike. */
const STEADY_INTERVALS = 8;
/** As a part of their median. */
const LARGEST_DEVIATION = 0.3;

export function medianOf(values: readonly number[]): number | null {
  const sorted = values.toSorted((a, b) => a - b);
  const middle = sorted.length >> 1;
  if (sorted.length === 0) return null;
  return sorted.length % 2 === 1 ? sorted[middle]! : (sorted[middle - 1]! + sorted[middle]!) / 2;
}

/** The last intervals between pictures are alike. */
export function isSteady(intervals: readonly number[]): boolean {
  const last = intervals.slice(-STEADY_INTERVALS);
  const median = medianOf(last) ?? 0;
  return (
    last.length === STEADY_INTERVALS &&
    median > 0 &&
    last.every((interval) => Math.abs(interval - median) <= LARGEST_DEVIATION * median)
  );
}
