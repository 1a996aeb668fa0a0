import { readdir, stat } from 'node:fs/promises';
import path from 'node:path';

/** The size of all files in a folder and below it. What is missing, or goes while it is measured, counts nothing. */
export async function directoryBytes(folder: string): Promise<number> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  const sizes = entries.map(async (entry) => {
    const entryPath = path.join(folder, entry.name);
    if (entry.isDirectory()) return directoryBytes(entryPath);
    return entry.isFile() ? ((await stat(entryPath).catch(() => null))?.size ?? 0) : 0;
  });
  return (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0);
}
