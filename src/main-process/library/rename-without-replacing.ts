import { randomUUID } from 'node:crypto';
import { lstat, rename } from 'node:fs/promises';
import path from 'node:path';

/**
 * Changes only the case or the accents of a name. Some volumes ignore such a rename, unless there is another name in
 * between.
 */
async function changeSpelling(oldPath: string, newPath: string): Promise<void> {
  const temporaryPath = path.join(path.dirname(oldPath), `.${path.basename(oldPath)}.${randomUUID()}.rename`);
  await rename(oldPath, temporaryPath);
  try {
    await rename(temporaryPath, newPath);
  } catch (error) {
    await rename(temporaryPath, oldPath).catch((failure) =>
      console.error('[dashboard] failed to restore project after case-only rename:', failure),
    );
    throw error;
  }
}

/** Normalises a path. macOS treats names as equal if they differ only in case or in the encoding of accents. */
const foldName = (entryPath: string) => entryPath.normalize().toLowerCase();

async function renameEntry(oldPath: string, newPath: string): Promise<boolean> {
  if (oldPath === newPath) return true;
  const [entry, occupant] = await Promise.all([lstat(oldPath), lstat(newPath).catch(() => null)]);
  const isItself = occupant?.ino === entry.ino && foldName(oldPath) === foldName(newPath);
  if (occupant && !isItself) return false;
  await (occupant ? changeSpelling(oldPath, newPath) : rename(oldPath, newPath));
  return true;
}

/**
 * Renames a file, folder or link, and then calls `note` to update the library's lists. If that fails, as on a full
 * disk, the old name is restored. Returns false if the new name is taken.
 */
export async function renameWithoutReplacing(oldPath: string, newPath: string, note: () => void): Promise<boolean> {
  if (!(await renameEntry(oldPath, newPath))) return false;
  try {
    note();
  } catch (error) {
    await renameEntry(newPath, oldPath);
    throw error;
  }
  return true;
}
