import { createHash } from 'node:crypto';
import { mkdir, stat } from 'node:fs/promises';
import path from 'node:path';
import type { DashboardProjectEntry } from '#contracts/library/dashboard';
import { ASSETS_FOLDER_NAME, PROJECT_FILE_NAME } from '../../editing/project-paths';
import { extractShareThumbnail } from '../../export/video-thumbnail';
import { getProjectThumbnailDir } from '../../shell/files/managed-folders';
import { assertPathWithinRoot, registerManagedReadableRoot } from '../../shell/files/managed-paths';
import { readProjectFile } from './read-project';

const leadsOutOfFolder = (name: string) => /\.\.|[/\\]|^[a-z]:/i.test(name);

const projectThumbnailCacheKey = (projectDir: string) => createHash('sha1').update(projectDir).digest('hex');

/** A bundle may come from anybody, so the video must be one of its own assets. */
async function resolvePrimaryVideoAssetPath(projectDir: string): Promise<string | null> {
  const { videoSourceFilenames } = await readProjectFile(projectDir);
  const name: unknown = Array.isArray(videoSourceFilenames) && videoSourceFilenames[0];
  if (typeof name !== 'string' || !name || leadsOutOfFolder(name) || leadsOutOfFolder(decodeURIComponent(name)))
    return null;
  return assertPathWithinRoot(path.join(projectDir, ASSETS_FOLDER_NAME, name), projectDir, 'video');
}

async function getOrCreateRecordingProjectThumbnail(projectDir: string): Promise<string | null> {
  const thumbnailPath = path.join(getProjectThumbnailDir(), `${projectThumbnailCacheKey(projectDir)}.jpg`);
  try {
    const { mtimeMs: savedAtMs } = await stat(path.join(projectDir, PROJECT_FILE_NAME));
    const thumbnail = await stat(thumbnailPath).catch(() => null);
    if (thumbnail && thumbnail.mtimeMs >= savedAtMs) return thumbnailPath;
    const videoPath = await resolvePrimaryVideoAssetPath(projectDir);
    if (!videoPath) return null;
    await mkdir(path.dirname(thumbnailPath), { recursive: true });
    const result = await extractShareThumbnail(videoPath, thumbnailPath);
    if (result.succeeded) return thumbnailPath;
    throw new Error(result.errorMessage);
  } catch (error) {
    console.error('[dashboard] recording project thumbnail generation failed:', error);
    return null;
  }
}

/** The path of a picture of the project that pages may read. */
export async function getProjectThumbnail({ path: projectDir, kind }: DashboardProjectEntry): Promise<string | null> {
  if (kind === 'recording') return getOrCreateRecordingProjectThumbnail(projectDir);
  await registerManagedReadableRoot(projectDir);
  return path.join(projectDir, 'screenshot.png');
}
