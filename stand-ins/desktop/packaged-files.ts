import fs from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import os from 'node:os';
import path from 'node:path';

/** The name of each copy's folder begins with it. */
export const UNPACKED_COPY = 'unpacked-';

/**
 * The files of a package lie in an archive. They can be read there, but whoever opens one gets a copy in the temporary
 * folder. It is made once, and missed when somebody else has deleted it.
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
  // For imports by name.
  syncBuiltinESMExports();
}
