import { createHash, randomUUID } from 'node:crypto';
import { mkdir, readdir, rm, stat } from 'node:fs/promises';
import path from 'node:path';
import type { DashboardProjectEntry } from '#contracts/library/dashboard';
import { loadCaptureManifest } from '../../editing/capture-manifests';
import { ASSETS_FOLDER_NAME, BUNDLE_PNG_NAME, isFile, PROJECT_FILE_NAME } from '../../editing/project-paths';
import { extractShareThumbnail } from '../../export/video-thumbnail';
import { getProjectThumbnailDir } from '../../shell/files/managed-folders';
import { assertPathWithinRoot, registerManagedReadableRoot } from '../../shell/files/managed-paths';
import { writeFileAtomic } from '../../shell/files/write-file-atomic';
import { canDrawEdits, drawEditedPicture, readHidingEdits } from './edited-picture';
import { readProjectFile } from './read-project';

const leadsOutOfFolder = (name: string) => /\.\.|[/\\]|^[a-z]:/i.test(name);

const keyOf = (projectDir: string) => createHash('sha1').update(projectDir).digest('hex');

/** Returns the thumbnail's path, and that of older versions, whose pictures show hidden parts of the project. */
function getThumbnailPaths(projectDir: string): { path: string; oldPath: string } {
  const key = keyOf(projectDir);
  const folder = getProjectThumbnailDir();
  return { path: path.join(folder, `${key}-edited.jpg`), oldPath: path.join(folder, `${key}.jpg`) };
}

/** Deletes a project's thumbnail. Call this when the project was deleted or moved. */
export async function forgetProjectThumbnail(projectDir: string): Promise<void> {
  const paths = Object.values(getThumbnailPaths(projectDir));
  await Promise.all(paths.map((each) => rm(each, { force: true }).catch(() => {})));
}

/** Deletes the thumbnails of all other projects, including incomplete ones. */
export async function keepProjectThumbnails(projectDirs: readonly string[]): Promise<void> {
  const kept = new Set(projectDirs.map(keyOf));
  const folder = getProjectThumbnailDir();
  const names = await readdir(folder).catch(() => []);
  const others = names.filter((name) => !kept.has(/[0-9a-f]{40}/.exec(name)?.[0] ?? ''));
  await Promise.all(others.map((name) => rm(path.join(folder, name), { force: true }).catch(() => {})));
}

/** Creates a thumbnail once for each version of the project. Returns null if there is no picture to use. */
async function makeOnce(
  projectDir: string,
  savedFile: string,
  make: (thumbnailPath: string) => Promise<boolean>,
): Promise<string | null> {
  const { path: thumbnailPath, oldPath } = getThumbnailPaths(projectDir);
  const { mtimeMs: savedAtMs } = await stat(savedFile);
  const thumbnail = await stat(thumbnailPath).catch(() => null);
  if (thumbnail && thumbnail.mtimeMs >= savedAtMs) return thumbnailPath;
  await rm(oldPath, { force: true });
  await mkdir(path.dirname(thumbnailPath), { recursive: true });
  return (await make(thumbnailPath)) ? thumbnailPath : null;
}

/**
 * Finds the project's first existing video, since the videos of deleted clips are missing. It must be inside the
 * project's folder, because a project can come from anybody.
 */
async function findFirstVideo(
  projectDir: string,
  { videoSourceFilenames }: Record<string, unknown>,
): Promise<string | null> {
  for (const name of Array.isArray(videoSourceFilenames) ? videoSourceFilenames : []) {
    if (typeof name !== 'string' || !name || leadsOutOfFolder(name) || leadsOutOfFolder(decodeURIComponent(name)))
      return null;
    const videoPath = path.join(projectDir, ASSETS_FOLDER_NAME, name);
    // Accepts only regular files, since a pipe could be read forever.
    if (await isFile(videoPath)) return assertPathWithinRoot(videoPath, projectDir, 'video');
  }
  return null;
}

async function makeStill(videoPath: string, thumbnailPath: string): Promise<void> {
  const result = await extractShareThumbnail(videoPath, thumbnailPath);
  if (!result.succeeded) throw new Error(result.errorMessage);
}

async function makeRecordingThumbnail(projectDir: string, thumbnailPath: string): Promise<boolean> {
  const project = await readProjectFile(projectDir);
  const videoPath = await findFirstVideo(projectDir, project);
  if (!videoPath) return false;
  const edits = readHidingEdits(project);
  if (edits && !canDrawEdits(edits)) return false;
  const stillPath = edits ? `${thumbnailPath}.${randomUUID()}.jpg` : thumbnailPath;
  await makeStill(videoPath, stillPath);
  if (!edits) return true;
  try {
    await writeFileAtomic(thumbnailPath, await drawEditedPicture(stillPath, 'recording', edits));
  } finally {
    await rm(stillPath, { force: true });
  }
  return true;
}

async function getOrCreateRecordingProjectThumbnail(projectDir: string): Promise<string | null> {
  try {
    return await makeOnce(projectDir, path.join(projectDir, PROJECT_FILE_NAME), (to) =>
      makeRecordingThumbnail(projectDir, to),
    );
  } catch (error) {
    console.error('[dashboard] recording project thumbnail generation failed:', error);
    return null;
  }
}

async function getCaptureProjectThumbnail(projectDir: string): Promise<string | null> {
  const picturePath = path.join(projectDir, BUNDLE_PNG_NAME);
  const { manifest, manifestPath, isDamaged } = await loadCaptureManifest(picturePath);
  // Creates no thumbnail without readable edits, because it is unknown what the project hides.
  if (isDamaged) return null;
  const edits = manifest && readHidingEdits(manifest);
  if (edits && !canDrawEdits(edits)) return null;
  if (edits) {
    const ownPath = await assertPathWithinRoot(picturePath, projectDir, 'screenshot');
    return makeOnce(projectDir, manifestPath, async (to) => {
      await writeFileAtomic(to, await drawEditedPicture(ownPath, 'capture', edits));
      return true;
    });
  }
  await registerManagedReadableRoot(projectDir);
  return picturePath;
}

/**
 * Returns the path of a project's thumbnail, which pages may read. Crops and blurs are applied. Parts of the video that
 * were cut out, or are covered by shapes and pictures, may be visible.
 */
export const getProjectThumbnail = ({ path: projectDir, kind }: DashboardProjectEntry): Promise<string | null> =>
  kind === 'recording' ? getOrCreateRecordingProjectThumbnail(projectDir) : getCaptureProjectThumbnail(projectDir);
