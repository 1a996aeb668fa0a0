// Runs scenarios on the built application: `npm run e2e [NAME or SUBJECT ...]`, or all of them. Options after `--` are
// passed to the scenarios.
import './check-node.mjs';
import { readdirSync } from 'node:fs';
import { availableParallelism } from 'node:os';
import { build } from './build.mjs';
import { programsIn, runFile } from './run-files.mjs';
import { setUp } from './set-up.mjs';

/**
 * Time limit for a scenario that hangs. The longest takes four minutes on an idle machine, and several times that on a
 * busy one.
 */
const LIMIT_MS = 900_000;
/** Time limit for scenarios with options, which can make them run for hours. */
const CHOSEN_LIMIT_MS = 24 * 3_600_000;
const AT_ONCE = Math.max(1, Math.floor(availableParallelism() / 2));

const options = process.argv.slice(2).filter((word) => word.startsWith('-'));
const names = process.argv.slice(2).filter((word) => !options.includes(word));
const limitMs = options.length > 0 ? CHOSEN_LIMIT_MS : LIMIT_MS;

setUp();
await build();

const subjects = readdirSync('e2e', { withFileTypes: true })
  .filter((entry) => entry.isDirectory() && !['bench', 'support'].includes(entry.name))
  .map(({ name }) => `e2e/${name}`);
// Long scenarios start first. Otherwise, the last one would run alone while other processors are idle.
const isLong = ({ name }) => /survives|walk|^(whole-day|inspector|export-video|transcript|packaged)$/.test(name);
const scenarios = programsIn(subjects, names).sort((a, b) => isLong(b) - isLong(a));
const namesOf = (list) => list.map(({ name }) => name).join(', ');

/** Runs scenarios, several at a time, and returns those that failed. */
async function drive([...waiting], atOnce) {
  const failed = [];
  async function driveNext() {
    for (let scenario = waiting.shift(); scenario; scenario = waiting.shift()) {
      const { result, errors } = await runFile(scenario.file, limitMs, options);
      if (!result?.ok) {
        failed.push(scenario);
        console.error(errors);
      }
      console.log(JSON.stringify(result ?? { scenario: scenario.name, ok: false }));
    }
  }
  await Promise.all(Array.from({ length: atOnce }, driveNext));
  return failed;
}

const failedAtFirst = await drive(scenarios, AT_ONCE);
let failed = failedAtFirst;
if (failed.length > 0 && scenarios.length > 1) {
  // Failed scenarios are repeated alone, since a crowded machine can exceed time limits that are right for a single
  // application.
  console.log(`Once more, alone: ${namesOf(failed)}`);
  failed = await drive(failed, 1);
}
const flaky = failedAtFirst.filter((scenario) => !failed.includes(scenario));
console.log(`${scenarios.length - failed.length} passed, ${failed.length} failed`);
if (flaky.length > 0) console.log(`Flaky, passed only at the second try: ${namesOf(flaky)}`);
process.exitCode = failed.length > 0 ? 1 : 0;
