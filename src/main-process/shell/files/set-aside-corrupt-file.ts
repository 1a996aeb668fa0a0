import { renameSync } from 'node:fs';

/** Moves a damaged file out of the way, so that what it held can still be rescued by hand. Returns its new path. */
export function setAsideCorruptFile(filePath: string): string | null {
  const keptPath = `${filePath}.corrupt-${Date.now()}`;
  try {
    renameSync(filePath, keptPath);
    return keptPath;
  } catch {
    // It has vanished or cannot be moved: a fresh file takes its place either way.
    return null;
  }
}
