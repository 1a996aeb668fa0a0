// Drives the built application end to end: `npm run road [NAME ...]`, all of them without a name.
import { availableParallelism } from 'node:os';
import { build } from './build.mjs';
import { namesIn, runFile } from './run-files.mjs';
import { setUp } from './set-up.mjs';

const LIMIT_MS = 180_000;
const AT_ONCE = Math.max(1, Math.floor(availableParallelism() / 2));

setUp();
await build();

const waiting = namesIn('roads', process.argv.slice(2));
let failures = 0;

async function runNext() {
  for (let name = waiting.shift(); name; name = waiting.shift()) {
    const { result, errors } = await runFile(`roads/${name}.ts`, LIMIT_MS);
    if (!result?.ok) {
      failures += 1;
      console.error(errors);
    }
    console.log(JSON.stringify(result ?? { road: name, ok: false }));
  }
}

const total = waiting.length;
await Promise.all(Array.from({ length: AT_ONCE }, runNext));
console.log(`${total - failures} passed, ${failures} failed`);
process.exitCode = failures > 0 ? 1 : 0;
