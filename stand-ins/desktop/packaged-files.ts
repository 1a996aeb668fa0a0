import fs from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import os from 'node:os';
import path from 'node:path';

/** Prefix of the folders with unpacked copies. */
export const UNPACKED_COPY = 'unpacked-';

/**
 * Lets `fs` open files of the packaged archive, by copies in the temporary folder. Each copy is made once, and not
 * again if somebody deletes it.
 */
export function openPackagedFilesAsCopies(applicationFolder: string): void {
  const copies = new Map<string, string>();
  const place = <Name>(name: Name) => {
    if (typeof name !== 'string' || !path.resolve(name).startsWith(applicationFolder + path.sep)) return name;
    let copy = copies.get(name);
    if (!copy) {
      copy = path.join(fs.mkdtempSync(path.join(os.tmpdir(), UNPACKED_COPY)), path.basename(name));
      fs.copyFileSync(name, copy);
      copies.set(name, copy);
    }
    return copy;
  };
  for (const module of [fs, fs.promises] as { open: (name: unknown, ...rest: unknown[]) => unknown }[]) {
    const { open } = module;
    module.open = (name, ...rest) => open(place(name), ...rest);
  }
  // Makes the patched functions of `fs` available to named imports, too.
  syncBuiltinESMExports();
}
