/**
 * Reads and writes the edits of screenshots. In a saved project, they are next to the picture. For any other picture,
 * they are in an application folder, so that no additional files appear among the user's.
 */
import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { rename, rm } from 'node:fs/promises';
import path from 'node:path';
import { isJsonObject } from '#contracts/base/json';
import type { CaptureManifest } from '#contracts/project/capture-manifest';
import { services } from '../services';
import { getCaptureManifestStore } from '../shell/files/managed-folders';
import { writeFileAtomic } from '../shell/files/write-file-atomic';
import { deleteStaleEntries } from '../stale-files';
import { deleteOtherWallpapers, getStoredWallpaper, storeWallpaper } from './capture-files/stored-wallpaper';
import {
  BUNDLE_MANIFEST_NAME,
  BUNDLE_PNG_NAME,
  classifyBundle,
  isFile,
  isLumarekProjectPath,
  readTextInFolder,
} from './project-paths';

const getBundleManifestPath = (pngPath: string) => path.join(path.dirname(pngPath), BUNDLE_MANIFEST_NAME);

/** Returns the path of the file with the edits of a screenshot that isn't in a project. */
export function getSidecarPath(pngPath: string): string {
  const key = createHash('sha256').update(path.resolve(pngPath)).digest('hex').slice(0, 32);
  return path.join(getCaptureManifestStore(), `${key}.json`);
}

export const getBundleOfPng = (pngPath: string): string | null =>
  path.basename(pngPath) === BUNDLE_PNG_NAME && isLumarekProjectPath(path.dirname(pngPath))
    ? path.dirname(pngPath)
    : null;

/** Whether a picture can be opened as a screenshot. A picture in a project only counts if the project is valid. */
export async function isScreenshot(pngPath: string): Promise<boolean> {
  const bundle = getBundleOfPng(pngPath);
  return bundle ? (await classifyBundle(bundle)) === 'capture' : isFile(pngPath);
}

/** Reads the edits of a screenshot from a file. Returns null if the file is missing or damaged. */
const readManifest = (manifestPath: string): Promise<CaptureManifest | null> =>
  readTextInFolder(path.dirname(manifestPath), path.basename(manifestPath))
    .then(JSON.parse)
    .catch(() => null);

/** Whether a "manifest.json" contains the edits of this picture. The file may also come from another program. */
const isManifestOf = (pngPath: string, manifest: unknown) =>
  isJsonObject(manifest) &&
  isJsonObject(manifest.settings) &&
  typeof manifest.pngPath === 'string' &&
  path.basename(manifest.pngPath) === path.basename(pngPath);

interface StoredEdits {
  /** The screenshot's edits; null if there are none or they are damaged. */
  manifest: CaptureManifest | null;
  /** File in which an editor must store new edits. */
  manifestPath: string;
  /** True if the project's file with the edits is damaged. Only an explicit save may replace it. */
  isDamaged: boolean;
}

/**
 * Reads the edits of a screenshot. A "manifest.json" next to a picture outside a project may be a foreign file, which
 * is ignored and never overwritten.
 */
export async function loadCaptureManifest(pngPath: string): Promise<StoredEdits> {
  const besidePath = getBundleManifestPath(pngPath);
  const beside = await readManifest(besidePath);
  const isInBundle = getBundleOfPng(pngPath) !== null;
  if (beside && (isInBundle || isManifestOf(pngPath, beside))) {
    return { manifest: beside, manifestPath: besidePath, isDamaged: false };
  }
  const manifestPath = getSidecarPath(pngPath);
  return {
    manifest: await readManifest(manifestPath),
    manifestPath,
    isDamaged: isInBundle && (await isFile(besidePath)),
  };
}

/**
 * Throws if the folder of a screenshot's edits is missing. Writing would create a moved or renamed project again under
 * its old name.
 */
export function assertFolderIsThere(folder: string): void {
  if (!existsSync(folder)) throw new Error(`"${folder}" can't be found on the disk any more.`);
}

/**
 * Replaces the picture's absolute path in the edits, which would tell a project's recipient about its owner's folders.
 */
export const withoutOwnersPath = (manifest: CaptureManifest): CaptureManifest =>
  manifest.pngPath ? { ...manifest, pngPath: BUNDLE_PNG_NAME } : manifest;

const hashEdits = (text: string): string => createHash('sha256').update(text).digest('hex');

/** Returns the hash of the edits in a project, or null if they are missing or unreadable. */
export const hashEditsIn = (projectDir: string): Promise<string | null> =>
  readTextInFolder(projectDir, BUNDLE_MANIFEST_NAME).then(hashEdits, () => null);

/** Hashes of a project's edits before and after a write. A crash may leave either. */
export interface EditsWrite {
  replaced: string | null;
  written: string;
}

export const describeWrite = async (projectDir: string, text: string): Promise<EditsWrite> => ({
  replaced: await hashEditsIn(projectDir),
  written: hashEdits(text),
});

/** Saves a screenshot's edits. A symbolic link in a project from elsewhere is replaced, not followed. */
export async function writeStoredEdits(
  manifestPath: string,
  manifest: CaptureManifest,
  beforeWriting?: (write: EditsWrite) => Promise<void>,
): Promise<void> {
  const folder = path.dirname(manifestPath);
  const isInStore = folder === getCaptureManifestStore();
  if (!isInStore) assertFolderIsThere(folder);
  // Saves the edits without the wallpaper if that can't be stored, because they may still fit on a nearly full disk.
  const stored = await storeWallpaper(manifest, folder).catch(() => manifest);
  const text = JSON.stringify(isLumarekProjectPath(folder) ? withoutOwnersPath(stored) : stored);
  if (!isInStore) {
    const write = await describeWrite(folder, text);
    await beforeWriting?.(write);
    // Writes nothing if the text hasn't changed, because a synced folder would treat the write as a change.
    if (write.replaced === write.written) return;
  }
  await writeFileAtomic(manifestPath, text);
  if (!isInStore) await deleteOtherWallpapers(folder, stored);
}

/** Deletes the edits of a screenshot outside a project. The edits in a project are never deleted. */
export async function forgetStoredEdits(pngPath: string): Promise<void> {
  await rm(getSidecarPath(pngPath), { force: true }).catch(() => {});
}

/** The edits of a screenshot and their file. `storedManifest` is null if there were none. */
export interface SavedEdits {
  manifestPath: string;
  storedManifest: CaptureManifest | null;
}

/** Restores earlier edits of a screenshot over those of an editor. Skips newer edits that were saved elsewhere. */
export async function restoreSavedEdits(
  { manifestPath, storedManifest }: SavedEdits,
  ownEdits: readonly string[] | null,
): Promise<void> {
  const folder = path.dirname(manifestPath);
  if (folder !== getCaptureManifestStore()) {
    if (path.basename(manifestPath) !== BUNDLE_MANIFEST_NAME) return;
    const found = await hashEditsIn(folder);
    if (found && ownEdits && !ownEdits.includes(found)) return;
  }
  await (storedManifest ? writeStoredEdits(manifestPath, storedManifest) : rm(manifestPath, { force: true }));
}

/**
 * Moves the edits of a renamed screenshot. If there are none, deletes what an earlier screenshot has left under the new
 * name.
 */
export async function moveStoredEdits(oldPath: string, newPath: string): Promise<void> {
  await rename(getSidecarPath(oldPath), getSidecarPath(newPath)).catch(() => forgetStoredEdits(newPath));
}

/** Deletes the edits of a closed screenshot, unless it may be in the library's list and can be opened again there. */
export async function forgetUnlistedEdits(pngPath: string): Promise<void> {
  const { receipts } = services;
  if (!receipts.ownsFile(path.resolve(pngPath)) && !receipts.hasLostItems()) await forgetStoredEdits(pngPath);
}

/**
 * Deletes old edits, except those of screenshots in the library's list, which can still be opened. Deletes nothing if
 * that list was damaged, because the edits may belong to screenshots that it has lost.
 */
export async function sweepCaptureManifestStore(): Promise<void> {
  if (services.receipts.hasLostItems()) return;
  const kept: string[] = [];
  for (const { filePath } of services.receipts.listAll()) {
    const manifestPath = getSidecarPath(filePath);
    const wallpaper = getStoredWallpaper(await readManifest(manifestPath));
    kept.push(path.basename(manifestPath), ...(wallpaper ? [wallpaper] : []));
  }
  await deleteStaleEntries(getCaptureManifestStore(), kept);
}
