// Ends a script if Node.js is too old. Scripts import this module first, because other imports may fail.
import { readFileSync } from 'node:fs';

const { engines } = JSON.parse(readFileSync(new URL('../package.json', import.meta.url), 'utf8'));
const numbersOf = (version) => version.match(/\d+/g).map(Number);

/** Whether a Node.js version is within a range of package.json's `engines`, such as "^20.19.0" or ">=22.12.0". */
function isWithin(range, version) {
  const [wanted, present] = [numbersOf(range), numbersOf(version)];
  if (range.startsWith('^') && wanted[0] !== present[0]) return false;
  const different = wanted.findIndex((number, index) => number !== present[index]);
  return different < 0 || present[different] > wanted[different];
}

const ranges = engines.node.split(' || ');
if (!ranges.some((range) => isWithin(range, process.version))) {
  const wanted = ranges.map((range) =>
    range.replace(/^\^(\d+)(.*)/, '$1$2 or a later $1').replace(/^>=(.*)/, '$1 or later'),
  );
  console.error(`Lumarek needs Node.js ${wanted.join(', or ')}. This is ${process.version}.`);
  process.exit(1);
}
