const POLL_MS = 20;

/** How long a test waits for anything, unless it says otherwise. */
export const USUAL_LIMIT_MS = 10_000;

/**
 * Tries until the probe gives something else than undefined. A probe that throws is tried again; the last error then
 * says why the time ran out.
 */
export async function until<Result>(
  what: string,
  probe: () => Result | undefined | Promise<Result | undefined>,
  limitMs = USUAL_LIMIT_MS,
): Promise<Result> {
  const end = Date.now() + limitMs;
  let reason = '';
  while (true) {
    try {
      const result = await probe();
      if (result !== undefined) return result;
      reason = '';
    } catch (error) {
      if (error instanceof FatalError) throw error;
      reason = ` ${(error as Error).message}`;
    }
    if (Date.now() >= end) throw new Error(`Waited ${limitMs} ms for ${what}.${reason}`);
    await new Promise((resolve) => setTimeout(resolve, POLL_MS));
  }
}

/** Waiting longer can't help. */
export class FatalError extends Error {}
