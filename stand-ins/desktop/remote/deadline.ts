import { availableParallelism, loadavg } from 'node:os';

const POLL_MS = 20;

/** How long a test waits for anything, unless it says otherwise. */
export const USUAL_LIMIT_MS = 10_000;

/** A limit is there to catch what hangs. On a machine with more work than processors, everything takes that much longer. */
export const stretchedForLoad = (limitMs: number) =>
  Math.round(limitMs * Math.max(1, loadavg()[0]! / availableParallelism()));

/**
 * Tries until the probe gives something else than undefined. A probe that throws is tried again; the last error then
 * says why the time ran out.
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

/** Waiting longer can't help. */
export class FatalError extends Error {}
