// Drives the built application end to end: `npm run road [NAME ...]`, all of them without a name.
import { availableParallelism } from 'node:os';
import { build } from './build.mjs';
import { namesIn, runFile } from './run-files.mjs';
import { setUp } from './set-up.mjs';

const LIMIT_MS = 180_000;
const AT_ONCE = Math.max(1, Math.floor(availableParallelism() / 2));

setUp();
await build();

const names = namesIn('roads', process.argv.slice(2));

/** Drives these roads, some at once, and gives the names of those that failed. */
async function drive(waiting, atOnce) {
  const failed = [];
  async function driveNext() {
    for (let name = waiting.shift(); name; name = waiting.shift()) {
      const { result, errors } = await runFile(`roads/${name}.ts`, LIMIT_MS);
      if (!result?.ok) {
        failed.push(name);
        console.error(errors);
      }
      console.log(JSON.stringify(result ?? { road: name, ok: false }));
    }
  }
  await Promise.all(Array.from({ length: atOnce }, driveNext));
  return failed;
}

let failed = await drive([...names], AT_ONCE);
if (failed.length > 0 && names.length > 1) {
  // A crowded machine misses deadlines that hold for a person, who runs one application.
  console.log(`Once more, alone: ${failed.join(', ')}`);
  failed = await drive(failed, 1);
}
console.log(`${names.length - failed.length} passed, ${failed.length} failed`);
process.exitCode = failed.length > 0 ? 1 : 0;
