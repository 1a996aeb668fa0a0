export interface LatestWins {
  /**
   * Starts an action and makes all earlier ones outdated. The returned function tells whether this action is still the
   * latest.
   */
  begin(): () => boolean;
  /** Makes the running action outdated. */
  cancel(): void;
}

/**
 * Lets a newer action stop an older one that still waits for something:
 * `const isCurrent = openings.begin(); const stream = await open(); if (!isCurrent()) return stop(stream);`
 */
export function createLatestWins(): LatestWins {
  let latest = 0;
  return {
    begin() {
      latest += 1;
      const own = latest;
      return () => own === latest;
    },
    cancel() {
      latest += 1;
    },
  };
}
