/**
 * Stores the desktop wallpaper that is shown behind a screenshot. Editors use the temporary file of the import. Saved
 * edits refer to a copy next to them, which is permanent and moves with the project.
 */
import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { utimes } from 'node:fs/promises';
import path from 'node:path';
import { pipeline } from 'node:stream/promises';
import type { CaptureManifest } from '#contracts/project/capture-manifest';
import { getLocalFileUrl } from '../../local-file-url';
import { copyFileAtomic } from '../../shell/files/copy-to-disk';
import { assertPathWithinRoot } from '../../shell/files/managed-paths';
import { copyPathToTempAsset } from '../../shell/files/temporary-assets';
import { isFile } from '../project-paths';
import { deleteFiles } from '../projects/asset-names';
import { listTemporaryPictures, resolveEntry } from '../recovery/owned-paths';

/**
 * Matches the name of a stored wallpaper. The name is a hash of the content, so that all screenshots share one copy.
 */
const storedName = /^[0-9a-f]{32}-desktop-wallpaper\.png$/;

/** Names of stored wallpapers by the path of the temporary file, whose content never changes. */
const namesByPath = new Map<string, string>();

async function nameByContent(picturePath: string): Promise<string> {
  const hash = createHash('sha256');
  await pipeline(createReadStream(picturePath), hash);
  return `${hash.digest('hex').slice(0, 32)}-desktop-wallpaper.png`;
}

/** Returns the address of the wallpaper behind a screenshot, if there is one. A damaged file may have no settings. */
const getPictureUrl = (manifest: CaptureManifest): unknown => manifest.settings?.background?.wallpaperUploadUrl;

function withPictureUrl(manifest: CaptureManifest, wallpaperUploadUrl: string): CaptureManifest {
  const { settings } = manifest;
  return { ...manifest, settings: { ...settings, background: { ...settings.background, wallpaperUploadUrl } } };
}

/** Returns the file name of the wallpaper that is stored with a screenshot's edits, or null if there is none. */
export function getStoredWallpaper(manifest: CaptureManifest | null): string | null {
  const url = manifest && getPictureUrl(manifest);
  return typeof url === 'string' && storedName.test(url) ? url : null;
}

/** Copies the wallpaper behind a screenshot into the folder, and returns edits that refer to the copy. */
export async function storeWallpaper(manifest: CaptureManifest, folder: string): Promise<CaptureManifest> {
  const [picturePath] = listTemporaryPictures(getPictureUrl(manifest));
  if (!picturePath) return manifest;
  try {
    const name = namesByPath.get(picturePath) ?? (await nameByContent(picturePath));
    namesByPath.set(picturePath, name);
    const storedPath = path.join(folder, name);
    if (!(await isFile(storedPath))) await copyFileAtomic(picturePath, storedPath);
    // Updates the wallpaper's date, so that the clean-up doesn't delete it before the edits.
    const now = new Date();
    await utimes(storedPath, now, now);
    return withPictureUrl(manifest, name);
  } catch (error) {
    // Saves the edits without the wallpaper if the wallpaper's temporary file is gone.
    if (await isFile(picturePath)) throw error;
    return manifest;
  }
}

/**
 * Copies the wallpaper that is stored with a screenshot's edits to a temporary file, and returns edits that refer to
 * the copy.
 */
export async function openStoredWallpaper(manifest: CaptureManifest, folder: string): Promise<CaptureManifest> {
  const name = getStoredWallpaper(manifest);
  if (!name) return manifest;
  try {
    // Refuses a symbolic link that leads out of the folder, which a project from elsewhere may contain.
    const storedPath = await assertPathWithinRoot(path.join(folder, name), folder, 'wallpaper');
    if (!(await isFile(storedPath))) return manifest;
    const picturePath = await copyPathToTempAsset(storedPath, name);
    namesByPath.set(resolveEntry(picturePath), name);
    return withPictureUrl(manifest, getLocalFileUrl(picturePath));
  } catch (error) {
    console.warn('[capture-editor] the wallpaper of the stored edits could not be opened:', error);
    return manifest;
  }
}

/**
 * Deletes wallpapers that a project's manifest no longer shows. Files that can't be deleted are left for the next save.
 */
export async function deleteOtherWallpapers(folder: string, manifest: CaptureManifest): Promise<void> {
  const shown = getStoredWallpaper(manifest);
  await deleteFiles(folder, (name) => storedName.test(name) && name !== shown).catch(() => {});
}
