import { randomUUID } from 'node:crypto';
import { lstat, rename } from 'node:fs/promises';
import path from 'node:path';

/** A volume that takes both spellings for the same name keeps the old one, unless the entry has another in between. */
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

/** macOS takes names for the same that differ in case, or in whether accents stand by themselves. */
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
 * Renames the entry itself, also when it is a link, then notes its new path in the library's lists. If that fails, as on
 * a full disk, the entry gets its old name back: the library would look for it there. False when the new name belongs to
 * something else.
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
