// Makes the one font file that pages and workers load. Run it again when the font's package changes.
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import subsetFont from 'subset-font';

const root = path.resolve(import.meta.dirname, '..');
const target = path.join(root, 'src/pages/public/fonts/InterVariable.woff2');

/** Everything up to symbols and arrows, then the ligatures. */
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
// With an optical size, letters change their width with the text's size: a preview would wrap lines elsewhere than the
// export.
const font = await subsetFont(source, text, { targetFormat: 'woff2', variationAxes: { opsz: 14 } });
mkdirSync(path.dirname(target), { recursive: true });
writeFileSync(target, font);
console.log(`${path.relative(root, target)}: ${Math.round(font.length / 1024)} KB`);
