import { readdirSync, readFileSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
import type { BenchRow } from '../../src/render-model/bench/measure';
import type { Machine } from './machine';

export type { BenchRow };

export const median = (values: number[]): number => [...values].sort((one, other) => one - other)[values.length >> 1]!;

export async function timeMs(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/** Node.js and Chromium tidy up for so long after a start. */
export const SETTLE_MS = 60_000;

/** The nanoseconds that each thread of the application, and of everything that it has started, has run. */
function readThreadTimes(machine: Machine): Map<string, number> {
  const times = new Map<string, number>();
  for (const { pid } of machine.processes()) {
    try {
      for (const thread of readdirSync(`/proc/${pid}/task`)) {
        times.set(thread, Number.parseInt(readFileSync(`/proc/${pid}/task/${thread}/schedstat`, 'utf8'), 10));
      }
    } catch {
      // It has ended meanwhile.
    }
  }
  return times;
}

/** The share of one core that the application takes from now on. */
export async function measureProcessorShare(machine: Machine, measuredMs: number): Promise<number> {
  const before = readThreadTimes(machine);
  await wait(measuredMs);
  let usedNs = 0;
  for (const [thread, ns] of readThreadTimes(machine)) usedNs += ns - (before.get(thread) ?? 0);
  return usedNs / 1e6 / measuredMs;
}

/** Prints the rows for the table and ends the process, whatever is still open. */
export function report(rows: BenchRow[]): never {
  console.log(JSON.stringify({ rows }));
  process.exit();
}
