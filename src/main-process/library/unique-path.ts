import { existsSync } from 'node:fs';
import path from 'node:path';

/** Paths that were given out for files that don't exist yet. */
const reservedPaths = new Set<string>();

/** The path of this file name in the folder, with "-2", "-3" and so on before the extension while it is taken. */
export function buildUniquePath(folder: string, fileName: string): string {
  const { name, ext } = path.parse(fileName);
  let candidate = path.join(folder, fileName);
  for (let number = 2; reservedPaths.has(candidate) || existsSync(candidate); number += 1) {
    candidate = path.join(folder, `${name}-${number}${ext}`);
  }
  return candidate;
}

/** The same for a file that is written later: nobody else gets the path until it is released. */
export function reserveUniquePath(folder: string, fileName: string): { filePath: string; release: () => void } {
  const filePath = buildUniquePath(folder, fileName);
  reservedPaths.add(filePath);
  return { filePath, release: () => void reservedPaths.delete(filePath) };
}
