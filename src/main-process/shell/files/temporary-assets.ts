import { mkdir, rm, utimes, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { cloneOrCopy } from './copy-to-disk';
import { getTempAssetRoot } from './managed-folders';

/** Leaves room for the prefix: file systems end a name at 255 bytes. */
const MAX_NAME_LENGTH = 200;

/** Begins the name of a temporary file, which nobody else then has. */
export const timedRandomPrefix = () => `${Date.now()}-${Math.random().toString(36).slice(2, 10)}`;

const sanitizeFilename = (name: string) =>
  path
    .basename(name)
    .trim()
    .replace(/[^A-Za-z0-9._-]/g, '-')
    .slice(-MAX_NAME_LENGTH) || 'asset.bin';

/** A new path in the temporary assets folder, which exists afterwards. */
export async function createTempAssetPath(suggestedName: string): Promise<string> {
  const folder = getTempAssetRoot();
  await mkdir(folder, { recursive: true });
  return path.join(folder, `${timedRandomPrefix()}-${sanitizeFilename(suggestedName)}`);
}

/** On a full disk, half a file would take what little space there is. */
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
    // On some systems the copy is as old as its source, and an old file here is deleted at the next start.
    const now = new Date();
    await utimes(assetPath, now, now);
  });
}

/** Keeps what a page has made, for an export or a project that needs it as a file. */
export async function persistTempAsset(suggestedName: string, content: Uint8Array): Promise<string> {
  const assetPath = await createTempAssetPath(suggestedName);
  return writeWhole(assetPath, () => writeFile(assetPath, content));
}
