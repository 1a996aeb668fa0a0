/*
 * Writes a screenshot project as a folder that holds a picture and a manifest. The folder is
 * checked and created first, then the wallpaper is stored, because the manifest text is made from
 * what that step returns. Both files are staged under temporary names inside the project and
 * renamed once they are complete. Wallpapers that are no longer used go last.
 */
import { mkdir, rename, rm, writeFile } from 'node:fs/promises';
import path from 'node:path';
import type { CaptureManifest } from '#contracts/project/capture-manifest';
import { describeWrite, type EditsWrite, withoutOwnersPath } from '../capture-manifests';
import { assertNoOtherBundleKind, BUNDLE_MANIFEST_NAME, BUNDLE_PNG_NAME } from '../project-paths';
import { markDirectoryAsPackage } from '../projects/mark-package';
import { trackProjectSaveStaging, untrackProjectSaveStaging } from '../projects/save-staging';
import { deleteOtherWallpapers, storeWallpaper } from './stored-wallpaper';

/**
 * Saves a screenshot's picture and edits in its project. Writes both new files completely before replacing the old
 * ones.
 */
async function replacePictureAndManifest(projectDir: string, png: Buffer, manifestJson: string): Promise<void> {
  const files = [
    { name: BUNDLE_PNG_NAME, stagedPath: path.join(projectDir, `.${BUNDLE_PNG_NAME}.tmp`), content: png },
    {
      name: BUNDLE_MANIFEST_NAME,
      stagedPath: path.join(projectDir, `${BUNDLE_MANIFEST_NAME}.tmp`),
      content: manifestJson,
    },
  ];
  try {
    // Stages both files before the first rename, so a failure here leaves the previous picture and
    // manifest untouched.
    for (const { stagedPath, content } of files) {
      await trackProjectSaveStaging(stagedPath);
      // Deletes an existing file first. In a project from elsewhere, it may be a symbolic link, which `writeFile` would
      // follow.
      await rm(stagedPath, { force: true });
      await writeFile(stagedPath, content, { flag: 'wx', flush: true });
    }
    for (const { name, stagedPath } of files) await rename(stagedPath, path.join(projectDir, name));
  } catch (error) {
    await Promise.allSettled(files.map(({ stagedPath }) => rm(stagedPath, { force: true })));
    throw error;
  } finally {
    for (const { stagedPath } of files) await untrackProjectSaveStaging(stagedPath);
  }
}

export async function writeCaptureBundle(
  projectDir: string,
  png: Buffer,
  manifest: CaptureManifest,
  beforeWriting: (write: EditsWrite) => Promise<void> = async () => {},
): Promise<void> {
  await assertNoOtherBundleKind(projectDir, 'capture');
  // `mkdir` returns undefined if the folder existed already. Only a folder that was created here
  // may be deleted after a failure.
  const isNew = (await mkdir(projectDir, { recursive: true })) !== undefined;
  try {
    const stored = await storeWallpaper(manifest, projectDir);
    const text = JSON.stringify(withoutOwnersPath(stored));
    // Runs before anything is replaced. If the callback throws, the old picture and manifest stay.
    await beforeWriting(await describeWrite(projectDir, text));
    await replacePictureAndManifest(projectDir, png, text);
    // Must follow the renames, since the old manifest may still need its wallpaper until then.
    await deleteOtherWallpapers(projectDir, stored);
  } catch (error) {
    if (isNew) await rm(projectDir, { recursive: true, force: true }).catch(() => {});
    throw error;
  }
  await markDirectoryAsPackage(projectDir);
}
