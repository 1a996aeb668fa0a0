import { existsSync } from 'node:fs';
import path from 'node:path';

/** The project's root folder, for both the sources and the built programs. */
export function projectFolder(): string {
  let folder = import.meta.dirname;
  while (!existsSync(path.join(folder, 'package-lock.json'))) {
    if (folder === path.dirname(folder)) throw new Error(`No folder above "${import.meta.dirname}" has a lock file.`);
    folder = path.dirname(folder);
  }
  return folder;
}
