import { mkdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { isJsonObject } from '#contracts/base/json';
import { assertManagedReadPath } from '../../shell/files/managed-paths';
import { assertNoOtherBundleKind, BUNDLE_MANIFEST_NAME, BUNDLE_PNG_NAME } from '../project-paths';
import { markDirectoryAsPackage } from '../projects/mark-package';
import { trackProjectSaveStaging, untrackProjectSaveStaging } from '../projects/save-staging';

/** The manifest as a bundle holds it. */
export function compactManifest(manifestJson: string): string {
  try {
    const manifest: unknown = JSON.parse(manifestJson);
    if (isJsonObject(manifest)) return JSON.stringify(manifest);
  } catch {
    // Refused like any other text that is no record.
  }
  throw new Error('Invalid capture manifest.');
}

/** Both files are whole on the disk before either replaces the one that the bundle had. */
export async function writeCaptureBundle(projectDir: string, pngPath: string, manifestJson: string): Promise<void> {
  await assertNoOtherBundleKind(projectDir, 'capture');
  const png = await readFile(await assertManagedReadPath(pngPath, 'capturePath'));
  const files = [
    { name: BUNDLE_PNG_NAME, stagedPath: path.join(projectDir, `.${BUNDLE_PNG_NAME}.tmp`), content: png },
    {
      name: BUNDLE_MANIFEST_NAME,
      stagedPath: path.join(projectDir, `${BUNDLE_MANIFEST_NAME}.tmp`),
      content: manifestJson,
    },
  ];
  const isNew = (await mkdir(projectDir, { recursive: true })) !== undefined;
  try {
    for (const { stagedPath, content } of files) {
      await trackProjectSaveStaging(stagedPath);
      // A bundle from someone else may hold a link of this name, which a plain write would follow.
      await rm(stagedPath, { force: true });
      await writeFile(stagedPath, content, { flag: 'wx', flush: true });
    }
    for (const { name, stagedPath } of files) await rename(stagedPath, path.join(projectDir, name));
  } catch (error) {
    const leftovers = isNew ? [projectDir] : files.map(({ stagedPath }) => stagedPath);
    await Promise.allSettled(leftovers.map((leftover) => rm(leftover, { recursive: isNew, force: true })));
    throw error;
  } finally {
    for (const { stagedPath } of files) await untrackProjectSaveStaging(stagedPath);
  }
  await markDirectoryAsPackage(projectDir);
}
