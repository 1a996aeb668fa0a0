/**
 * The desktop's wallpaper behind a screenshot. The editor shows the temporary file of its import. Stored edits name a
 * copy beside them, which outlasts that file and goes with a project to another machine.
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

/** One wallpaper has one name, or each screenshot on it would need a copy of its own. */
const storedName = /^[0-9a-f]{32}-desktop-wallpaper\.png$/;

/** By the path of a temporary file, whose content never changes. */
const namesByPath = new Map<string, string>();

async function nameByContent(picturePath: string): Promise<string> {
  const hash = createHash('sha256');
  await pipeline(createReadStream(picturePath), hash);
  return `${hash.digest('hex').slice(0, 32)}-desktop-wallpaper.png`;
}

/** A file may hold anything in the place of settings. */
const getPictureUrl = (manifest: CaptureManifest): unknown => manifest.settings?.background?.wallpaperUploadUrl;

function withPictureUrl(manifest: CaptureManifest, wallpaperUploadUrl: string): CaptureManifest {
  const { settings } = manifest;
  return { ...manifest, settings: { ...settings, background: { ...settings.background, wallpaperUploadUrl } } };
}

/** The file in the manifest's folder that it shows; null when it shows none. */
export function getStoredWallpaper(manifest: CaptureManifest | null): string | null {
  const url = manifest && getPictureUrl(manifest);
  return typeof url === 'string' && storedName.test(url) ? url : null;
}

/** Copies the wallpaper into the folder, and gives the manifest that belongs there. */
export async function storeWallpaper(manifest: CaptureManifest, folder: string): Promise<CaptureManifest> {
  const [picturePath] = listTemporaryPictures(getPictureUrl(manifest));
  if (!picturePath) return manifest;
  try {
    const name = namesByPath.get(picturePath) ?? (await nameByContent(picturePath));
    namesByPath.set(picturePath, name);
    const storedPath = path.join(folder, name);
    if (!(await isFile(storedPath))) await copyFileAtomic(picturePath, storedPath);
    // It is as old as the newest edits that show it, and not deleted before them.
    const now = new Date();
    await utimes(storedPath, now, now);
    return withPictureUrl(manifest, name);
  } catch (error) {
    // Without the picture, the edits can still be saved.
    if (await isFile(picturePath)) throw error;
    return manifest;
  }
}

/** Gives the manifest as an editor opens it: with a picture that stays when the project is saved again or moved. */
export async function openStoredWallpaper(manifest: CaptureManifest, folder: string): Promise<CaptureManifest> {
  const name = getStoredWallpaper(manifest);
  if (!name) return manifest;
  try {
    // In a project from someone else it may be a link.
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

/** For the folder of a project, in which no other manifest shows one. What can't be deleted waits for the next save. */
export async function deleteOtherWallpapers(folder: string, manifest: CaptureManifest): Promise<void> {
  const shown = getStoredWallpaper(manifest);
  await deleteFiles(folder, (name) => storedName.test(name) && name !== shown).catch(() => {});
}
