import { readdir, stat } from 'node:fs/promises';
import path from 'node:path';

/**
 * Returns the size of all files in a folder and its subfolders. Files that are missing or disappear in the meantime
 * count as zero.
 */
export async function directoryBytes(folder: string): Promise<number> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  const sizes = entries.map(async (entry) => {
    const entryPath = path.join(folder, entry.name);
    if (entry.isDirectory()) return directoryBytes(entryPath);
    return entry.isFile() ? ((await stat(entryPath).catch(() => null))?.size ?? 0) : 0;
  });
  return (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0);
}
