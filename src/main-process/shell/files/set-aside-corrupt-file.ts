import { readdirSync, renameSync } from 'node:fs';
import path from 'node:path';

const getCopyPrefix = (filePath: string) => `${filePath}.corrupt-`;

/** Renames a damaged file, so that its content can be recovered by hand. Returns the new path. */
export function setAsideCorruptFile(filePath: string): string | null {
  const keptPath = `${getCopyPrefix(filePath)}${Date.now()}`;
  try {
    renameSync(filePath, keptPath);
    return keptPath;
  } catch {
    // Returns null if the damaged file is missing or can't be moved. A new file replaces it in both cases.
    return null;
  }
}

/** Whether a damaged file was set aside and is still there. */
export function hasCorruptCopy(filePath: string): boolean {
  const prefix = path.basename(getCopyPrefix(filePath));
  return readdirSync(path.dirname(filePath)).some((name) => name.startsWith(prefix));
}
