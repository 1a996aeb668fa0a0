// Compares the classes that components use with those that their CSS modules define. The type-checker doesn't notice a
// misspelt class.
import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';

const files = readdirSync('src', { recursive: true }).map((file) => path.join('src', file));
const importedStyles = /import (\w+) from '(\.[^']+\.module\.css)'/g;
const failures = [];
/** Classes that components use, by the CSS module that defines them. */
const usedClasses = new Map();

for (const file of files.filter((name) => name.endsWith('.tsx'))) {
  const source = readFileSync(file, 'utf8');
  for (const [, name, importedPath] of source.matchAll(importedStyles)) {
    const module = path.join(path.dirname(file), importedPath);
    const used = usedClasses.get(module) ?? usedClasses.set(module, new Map()).get(module);
    for (const [, className] of source.matchAll(new RegExp(`\\b${name}\\.(\\w+)`, 'g'))) used.set(className, file);
  }
}

for (const module of files.filter((name) => name.endsWith('.module.css'))) {
  const rules = readFileSync(module, 'utf8').replaceAll(/\/\*.*?\*\/|"[^"]*"/gs, '');
  const defined = new Set([...rules.matchAll(/\.([a-zA-Z_][\w-]*)/g)].map(([, className]) => className));
  const used = usedClasses.get(module) ?? new Map();
  for (const [className, file] of used) {
    if (!defined.has(className)) failures.push(`${file}: "${className}" is not defined in ${module}`);
  }
  for (const className of defined) {
    if (!used.has(className)) failures.push(`${module}: nothing uses ".${className}"`);
  }
}

if (failures.length > 0) {
  console.error(failures.join('\n'));
  process.exit(1);
}
