import { existsSync } from 'node:fs';
import path from 'node:path';

/** The folder of the whole project: the same for the sources and for what the build makes of them. */
export function projectFolder(): string {
  let folder = import.meta.dirname;
  while (!existsSync(path.join(folder, 'package-lock.json'))) {
    if (folder === path.dirname(folder)) throw new Error(`No folder above "${import.meta.dirname}" has a lock file.`);
    folder = path.dirname(folder);
  }
  return folder;
}
