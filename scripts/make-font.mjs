// Creates the font file for pages and workers. Run this again after an update of the font's package.
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import subsetFont from 'subset-font';

const root = path.resolve(import.meta.dirname, '..');
const target = path.join(root, 'src/pages/public/fonts/InterVariable.woff2');

/** Characters to include: everything up to symbols and arrows, and the ligatures. */
const ranges = [
  [0x20, 0x2bff],
  [0xa640, 0xabff],
  [0xfb00, 0xfb06],
];
const text = ranges
  .flatMap(([first, last]) =>
    Array.from({ length: last - first + 1 }, (_, index) => String.fromCodePoint(first + index)),
  )
  .join('');

const source = readFileSync(path.join(root, 'node_modules/inter-ui/variable/InterVariable.woff2'));
// Fixes the optical size. Otherwise, letters would have other proportions at other sizes, and a preview would wrap
// lines differently from the export.
const font = await subsetFont(source, text, { targetFormat: 'woff2', variationAxes: { opsz: 14 } });
mkdirSync(path.dirname(target), { recursive: true });
writeFileSync(target, font);
console.log(`${path.relative(root, target)}: ${Math.round(font.length / 1024)} KB`);
