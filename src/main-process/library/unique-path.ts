import { existsSync } from 'node:fs';
import path from 'node:path';

/** Paths that must not be given to other files, because their own files don't exist yet. */
const reservedPaths = new Set<string>();

/**
 * Returns a free path for this file name. If the name is taken, "-2", "-3" and so on are added before the extension.
 */
export function buildUniquePath(folder: string, fileName: string): string {
  const { name, ext } = path.parse(fileName);
  let candidate = path.join(folder, fileName);
  for (let number = 2; reservedPaths.has(candidate) || existsSync(candidate); number += 1) {
    candidate = path.join(folder, `${name}-${number}${ext}`);
  }
  return candidate;
}

/** Returns a free path for this file name, and reserves the path until it is released. */
export function reserveUniquePath(folder: string, fileName: string): { filePath: string; release: () => void } {
  const filePath = buildUniquePath(folder, fileName);
  reservedPaths.add(filePath);
  return { filePath, release: () => void reservedPaths.delete(filePath) };
}
