// Runs the benchmarks: `npm run bench [NAME ...]`. They measure ratios within one run, which mean the same on every
// machine.
import './check-node.mjs';
import { build } from './build.mjs';
import { programsIn, runFile } from './run-files.mjs';
import { setUp } from './set-up.mjs';

/** Time limit for a benchmark that hangs. The longest ones take some minutes. */
const LIMIT_MS = 600_000;

setUp();
await build();

const table = [];
// Runs the benchmarks one after another, because they would affect each other.
for (const { name, file } of programsIn(['e2e/bench'], process.argv.slice(2))) {
  const { result, errors } = await runFile(file, LIMIT_MS);
  if (!result) console.error(errors);
  for (const { name: what, ratio, limit } of result?.rows ?? [{ name, ratio: Number.NaN, limit: 0 }]) {
    table.push({ bench: what, ratio: Number(ratio.toFixed(3)), limit, ok: ratio <= limit });
  }
}
console.table(table);
process.exitCode = table.every(({ ok }) => ok) ? 0 : 1;
