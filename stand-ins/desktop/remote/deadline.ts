import { availableParallelism, loadavg } from 'node:os';

const POLL_MS = 20;

/** Default time limit for everything that a test waits for. */
export const USUAL_LIMIT_MS = 10_000;

/** Extends a time limit by the machine's load, since limits are only meant to catch what hangs. */
export const stretchedForLoad = (limitMs: number) =>
  Math.round(limitMs * Math.max(1, loadavg()[0]! / availableParallelism()));

/**
 * Repeats the probe until it returns something other than undefined. An error counts as undefined, and the last error
 * is included in the timeout's message.
 */
export async function until<Result>(
  what: string,
  probe: () => Result | undefined | Promise<Result | undefined>,
  limitMs = USUAL_LIMIT_MS,
): Promise<Result> {
  const startMs = Date.now();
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
    const waitedMs = Date.now() - startMs;
    if (waitedMs >= stretchedForLoad(limitMs)) throw new Error(`Waited ${waitedMs} ms for ${what}.${reason}`);
    await new Promise((resolve) => setTimeout(resolve, POLL_MS));
  }
}

/** An error after which a test stops waiting at once, because waiting longer can't help. */
export class FatalError extends Error {}
