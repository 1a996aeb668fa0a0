import { renameSync } from 'node:fs';

/** Moves a damaged file out of the way, so that what it held can still be rescued by hand. */
export function setAsideCorruptFile(filePath: string): void {
  try {
    renameSync(filePath, `${filePath}.corrupt-${Date.now()}`);
  } catch {
    // It has vanished or cannot be moved: a fresh file takes its place either way.
  }
}
