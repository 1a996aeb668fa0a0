import { lstat, readdir, realpath, rm } from 'node:fs/promises';
import path from 'node:path';
import { services } from './services';

const STALE_AFTER_MS = 24 * 60 * 60 * 1000;

/**
 * Deletes entries of a temporary folder that are older than a day. Keeps the given names and the files of recovery
 * sessions. Entries that can't be deleted are left for the next time.
 */
export async function deleteStaleEntries(temporaryFolder: string, keptNames: readonly string[] = []): Promise<void> {
  const folder = await realpath(temporaryFolder).catch(() => null);
  if (folder === null) return;
  const leasedPaths = [...services.editorRecovery.getLeasedPaths()];
  const holdsLeasedPath = (entryPath: string) =>
    leasedPaths.some((leased) => leased === entryPath || leased.startsWith(entryPath + path.sep));

  const deleteIfStale = async (entryPath: string) => {
    const { mtimeMs } = await lstat(entryPath);
    if (Date.now() - mtimeMs < STALE_AFTER_MS || holdsLeasedPath(entryPath)) return;
    await rm(entryPath, { recursive: true, force: true });
  };
  const names = (await readdir(folder)).filter((name) => !keptNames.includes(name));
  await Promise.allSettled(names.map((name) => deleteIfStale(path.join(folder, name))));
}
