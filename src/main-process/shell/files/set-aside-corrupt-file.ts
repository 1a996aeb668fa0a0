import { renameSync } from 'node:fs';

/** Renames a damaged file, so that its content can be recovered by hand. Returns the new path. */
export function setAsideCorruptFile(filePath: string): string | null {
  const keptPath = `${filePath}.corrupt-${Date.now()}`;
  try {
    renameSync(filePath, keptPath);
    return keptPath;
  } catch {
    // Returns null if the damaged file is missing or can't be moved. A new file replaces it in both cases.
    return null;
  }
}
