import { execFileSync } from 'node:child_process';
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

/** Runs a benchmark several times and returns the median of each row in its table. */
export async function medianRows(runs: number, measure: () => Promise<BenchRow[]>): Promise<BenchRow[]> {
  const tables: BenchRow[][] = [];
  for (let run = 0; run < runs; run++) tables.push(await measure());
  return tables[0]!.map(
    (_, index) => tables.map((rows) => rows[index]!).sort((one, other) => one.ratio - other.ratio)[runs >> 1]!,
  );
}

/**
 * Uses this much memory for a moment. A virtual machine gets memory from its host at the first use, and the next
 * program then doesn't have to wait.
 */
export const takeMemory = (bytes: number) => execFileSync(process.execPath, ['-e', `Buffer.alloc(${bytes}, 1)`]);

/** Time in which Node.js and Chromium do background work after a start. */
export const SETTLE_MS = 60_000;

/** Returns the running time of each thread of the application and its child processes, in nanoseconds. */
function readThreadTimes(machine: Machine): Map<string, number> {
  const times = new Map<string, number>();
  for (const { pid } of machine.processes()) {
    try {
      for (const thread of readdirSync(`/proc/${pid}/task`)) {
        times.set(thread, Number.parseInt(readFileSync(`/proc/${pid}/task/${thread}/schedstat`, 'utf8'), 10));
      }
    } catch {
      // The process has ended, so it has no threads.
    }
  }
  return times;
}

/** Measures the share of one processor core that the application uses. */
export async function measureProcessorShare(machine: Machine, measuredMs: number): Promise<number> {
  const before = readThreadTimes(machine);
  await wait(measuredMs);
  let usedNs = 0;
  for (const [thread, ns] of readThreadTimes(machine)) usedNs += ns - (before.get(thread) ?? 0);
  return usedNs / 1e6 / measuredMs;
}

/** Prints the benchmark's results and ends the process, even if something is still open. */
export function report(rows: BenchRow[]): never {
  console.log(JSON.stringify({ rows }));
  process.exit();
}
