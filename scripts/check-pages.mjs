// Checks that no page imports another. The type-checker separates all other layers, but the pages share one project.
import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';

const pagesFolder = path.resolve(import.meta.dirname, '../src/pages');
/**
 * Matches only paths that start with a dot, as in `from '../x'`, `import './x.css'` or
 * `import('./x')`. Package names and "#shared/…" therefore pass.
 */
const importedPath = /(?:from|import)\s*\(?\s*['"](\.[^'"]+)['"]/g;
const failures = [];

for (const page of readdirSync(pagesFolder, { withFileTypes: true })) {
  if (!page.isDirectory()) continue;
  // The separator at the end keeps a page "edit" from counting a neighbour "editor" as its own
  // folder.
  const pageFolder = path.join(pagesFolder, page.name) + path.sep;
  for (const file of readdirSync(pageFolder, { recursive: true })) {
    if (!/\.tsx?$/.test(file)) continue;
    const filePath = path.join(pageFolder, file);
    for (const [, imported] of readFileSync(filePath, 'utf8').matchAll(importedPath)) {
      const target = path.resolve(path.dirname(filePath), imported);
      // From src/pages/a/x.ts, '../b/y' resolves to src/pages/b/y and is reported, while
      // '../../ui-kit/z' leaves the pages folder and passes.
      if (target.startsWith(pagesFolder + path.sep) && !target.startsWith(pageFolder)) {
        failures.push(
          `${path.relative('', filePath)}: imports "${imported}" of another page; move what both need to src/pages/shared and import it as "#shared/…"`,
        );
      }
    }
  }
}

if (failures.length > 0) {
  console.error(failures.join('\n'));
  process.exit(1);
}
