import { mkdir, rm, utimes, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { cloneOrCopy } from './copy-to-disk';
import { getTempAssetRoot } from './managed-folders';

/** Maximum length of a file's name, which leaves room for a prefix: file systems allow 255 bytes. */
const MAX_NAME_LENGTH = 200;

/** Returns a unique prefix for a temporary file's name. */
export const timedRandomPrefix = () => `${Date.now()}-${Math.random().toString(36).slice(2, 10)}`;

const sanitizeFilename = (name: string) =>
  path
    .basename(name)
    .trim()
    .replace(/[^A-Za-z0-9._-]/g, '-')
    .slice(-MAX_NAME_LENGTH) || 'asset.bin';

/** Returns a new path in the folder for temporary assets, which is created if necessary. */
export async function createTempAssetPath(suggestedName: string): Promise<string> {
  const folder = getTempAssetRoot();
  await mkdir(folder, { recursive: true });
  return path.join(folder, `${timedRandomPrefix()}-${sanitizeFilename(suggestedName)}`);
}

/**
 * Writes a temporary file, and deletes it if writing fails, because an incomplete one would waste space on a full disk.
 */
async function writeWhole(assetPath: string, write: () => Promise<void>): Promise<string> {
  try {
    await write();
    return assetPath;
  } catch (error) {
    await rm(assetPath, { force: true }).catch(() => {});
    throw error;
  }
}

export async function copyPathToTempAsset(
  sourcePath: string,
  suggestedName = path.basename(sourcePath),
): Promise<string> {
  const assetPath = await createTempAssetPath(suggestedName);
  return writeWhole(assetPath, async () => {
    await cloneOrCopy(sourcePath, assetPath);
    // Updates the temporary file's date, since some systems copy the original's date, and old files here are deleted.
    const now = new Date();
    await utimes(assetPath, now, now);
  });
}

/** Saves data from a page as a file, for an export or a project. */
export async function persistTempAsset(suggestedName: string, content: Uint8Array): Promise<string> {
  const assetPath = await createTempAssetPath(suggestedName);
  return writeWhole(assetPath, () => writeFile(assetPath, content));
}
