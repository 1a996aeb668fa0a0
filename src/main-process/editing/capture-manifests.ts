/**
 * Where the edits of a screenshot are kept: beside the picture in a saved project, and for a loose picture in a folder
 * of the application, so that nothing appears among the user's files.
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

/** The file with the edits of a loose screenshot. */
export function getSidecarPath(pngPath: string): string {
  const key = createHash('sha256').update(path.resolve(pngPath)).digest('hex').slice(0, 32);
  return path.join(getCaptureManifestStore(), `${key}.json`);
}

export const getBundleOfPng = (pngPath: string): string | null =>
  path.basename(pngPath) === BUNDLE_PNG_NAME && isLumarekProjectPath(path.dirname(pngPath))
    ? path.dirname(pngPath)
    : null;

/** Whether there is a picture to open. One in a bundle counts only as long as that is one. */
export async function isScreenshot(pngPath: string): Promise<boolean> {
  const bundle = getBundleOfPng(pngPath);
  return bundle ? (await classifyBundle(bundle)) === 'capture' : isFile(pngPath);
}

/** Null for a file that is missing or can't be read. */
const readManifest = (manifestPath: string): Promise<CaptureManifest | null> =>
  readTextInFolder(path.dirname(manifestPath), path.basename(manifestPath))
    .then(JSON.parse)
    .catch(() => null);

/** Older versions kept a screenshot in a plain folder beside its manifest. */
const isManifestOf = (pngPath: string, manifest: unknown) =>
  isJsonObject(manifest) &&
  isJsonObject(manifest.settings) &&
  typeof manifest.pngPath === 'string' &&
  path.basename(manifest.pngPath) === path.basename(pngPath);

interface StoredEdits {
  /** The edits of an earlier time; null when there are none, or none that can be read. */
  manifest: CaptureManifest | null;
  /** Where the editor that opens the screenshot now will keep its edits. */
  manifestPath: string;
  /** The project has a manifest that can't be read. Only an explicit save replaces it. */
  isDamaged: boolean;
}

/** Any other "manifest.json" in a screenshot's folder is somebody else's file: it is neither used nor written. */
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

/** A project that was moved or renamed would come into being again under its old name, with nothing but this file. */
export function assertFolderIsThere(folder: string): void {
  if (!existsSync(folder)) throw new Error(`"${folder}" can't be found on the disk any more.`);
}

/** Whoever gets a project must not learn where its owner keeps things. An editor knows the picture's place by itself. */
export const withoutOwnersPath = (manifest: CaptureManifest): CaptureManifest =>
  manifest.pngPath ? { ...manifest, pngPath: BUNDLE_PNG_NAME } : manifest;

const hashEdits = (text: string): string => createHash('sha256').update(text).digest('hex');

/** Tells the edits in a project from any others. Null when there are none, or none that can be read. */
export const hashEditsIn = (projectDir: string): Promise<string | null> =>
  readTextInFolder(projectDir, BUNDLE_MANIFEST_NAME).then(hashEdits, () => null);

/** A write of edits to a project, by their hashes. If the application dies during it, either may be there. */
export interface EditsWrite {
  replaced: string | null;
  written: string;
}

export const describeWrite = async (projectDir: string, text: string): Promise<EditsWrite> => ({
  replaced: await hashEditsIn(projectDir),
  written: hashEdits(text),
});

/** Writes under the name itself: a link in a bundle from someone else is replaced, not followed. */
export async function writeStoredEdits(
  manifestPath: string,
  manifest: CaptureManifest,
  beforeWriting?: (write: EditsWrite) => Promise<void>,
): Promise<void> {
  const folder = path.dirname(manifestPath);
  const isInStore = folder === getCaptureManifestStore();
  if (!isInStore) assertFolderIsThere(folder);
  // On a full disk there may still be room for the edits themselves.
  const stored = await storeWallpaper(manifest, folder).catch(() => manifest);
  const text = JSON.stringify(isLumarekProjectPath(folder) ? withoutOwnersPath(stored) : stored);
  if (!isInStore) {
    const write = await describeWrite(folder, text);
    await beforeWriting?.(write);
    // In a folder that is shared, the same text written again would still count as a change.
    if (write.replaced === write.written) return;
  }
  await writeFileAtomic(manifestPath, text);
  if (!isInStore) await deleteOtherWallpapers(folder, stored);
}

/** Forgets the edits of a loose screenshot. Those of a project are never deleted. */
export async function forgetStoredEdits(pngPath: string): Promise<void> {
  await rm(getSidecarPath(pngPath), { force: true }).catch(() => {});
}

/** Edits of a screenshot with their place; null when there were none. */
export interface SavedEdits {
  manifestPath: string;
  storedManifest: CaptureManifest | null;
}

/**
 * Puts edits back over those of one editor. What somebody else has saved in the project since is left alone, and so is a
 * path that leads to any other file. Earlier versions didn't note which edits are an editor's own.
 */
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

/** To be called when a screenshot has got another name. One without edits must not take over what that name has left. */
export async function moveStoredEdits(oldPath: string, newPath: string): Promise<void> {
  await rename(getSidecarPath(oldPath), getSidecarPath(newPath)).catch(() => forgetStoredEdits(newPath));
}

/** Deletes old edits to which nothing leads any more: those of the listed screenshots are opened again from there. */
export async function sweepCaptureManifestStore(): Promise<void> {
  const kept: string[] = [];
  for (const { filePath } of services.receipts.listAll()) {
    const manifestPath = getSidecarPath(filePath);
    const wallpaper = getStoredWallpaper(await readManifest(manifestPath));
    kept.push(path.basename(manifestPath), ...(wallpaper ? [wallpaper] : []));
  }
  await deleteStaleEntries(getCaptureManifestStore(), kept);
}
