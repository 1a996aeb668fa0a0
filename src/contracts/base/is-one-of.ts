/** Whether an unknown value is one of the allowed ones. */
export const isOneOf = <Value>(allowed: readonly Value[], value: unknown): value is Value =>
  (allowed as readonly unknown[]).includes(value);
