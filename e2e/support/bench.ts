import type { BenchRow } from '../../src/render-model/bench/measure';

export type { BenchRow };

export const median = (values: number[]): number => [...values].sort((one, other) => one - other)[values.length >> 1]!;

export async function timeMs(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/** Prints the rows for the table and ends the process, whatever is still open. */
export function report(rows: BenchRow[]): never {
  console.log(JSON.stringify({ rows }));
  process.exit();
}
