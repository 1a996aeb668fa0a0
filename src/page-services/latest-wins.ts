export interface LatestWins {
  /** Starts an action and outdates all before it. The function it gives tells whether the action still is the latest. */
  begin(): () => boolean;
  /** Outdates whatever is under way. */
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
