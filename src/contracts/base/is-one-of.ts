/** For a value from outside, which may be anything. */
export const isOneOf = <Value>(allowed: readonly Value[], value: unknown): value is Value =>
  (allowed as readonly unknown[]).includes(value);
