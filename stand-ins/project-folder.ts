import { existsSync } from 'node:fs';
import path from 'node:path';

/** The folder with package.json: the same for the sources and for what the build makes of them. */
export function projectFolder(): string {
  let folder = import.meta.dirname;
  while (!existsSync(path.join(folder, 'package.json'))) folder = path.dirname(folder);
  return folder;
}
