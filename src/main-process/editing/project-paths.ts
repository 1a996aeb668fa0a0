import { realpath, stat } from 'node:fs/promises';
import path from 'node:path';
import type { EditorKind } from '#contracts/editing/editor-launch';
import { assertPathWithinRoot, registerManagedRoot, resolvePathForWrite } from '../shell/files/managed-paths';
import { readRegularTextFile } from '../shell/files/regular-files';

export const LUMAREK_PROJECT_EXTENSION = '.lumarek';
export const PROJECT_FILE_NAME = 'project.json';
export const BUNDLE_PNG_NAME = 'screenshot.png';
export const BUNDLE_MANIFEST_NAME = 'manifest.json';
export const ASSETS_FOLDER_NAME = 'assets';

export const isLumarekProjectPath = (folderPath: string): boolean =>
  path.basename(folderPath).toLowerCase().endsWith(LUMAREK_PROJECT_EXTENSION);

export const isFile = (filePath: string): Promise<boolean> =>
  stat(filePath).then(
    (facts) => facts.isFile(),
    () => false,
  );

/** Returns the real path, so that different names of the same file or folder can be compared. */
export const resolveRealPath = (anyPath: string): Promise<string> => realpath(anyPath).catch(() => anyPath);

/**
 * Returns which editor opens a folder; the capture editor if it contains the files of both. Returns null if the folder
 * is no bundle, or is a symbolic link to a folder that isn't one.
 */
export async function classifyBundle(folderPath: string): Promise<EditorKind | null> {
  if (!isLumarekProjectPath(folderPath) || !isLumarekProjectPath(await resolveRealPath(folderPath))) return null;
  if (await isFile(path.join(folderPath, BUNDLE_PNG_NAME))) return 'capture';
  return (await isFile(path.join(folderPath, PROJECT_FILE_NAME))) ? 'recording' : null;
}

export const isRecordingProjectBundle = async (folderPath: string): Promise<boolean> =>
  (await classifyBundle(folderPath)) === 'recording';

/** Gives pages access to a project's folder, but not if the path is a symbolic link to another kind of folder. */
export async function registerProjectRoots(projectDir: string): Promise<void> {
  const realDir = await resolvePathForWrite(projectDir);
  if (!isLumarekProjectPath(realDir)) throw new Error('Project path must end in .lumarek.');
  await registerManagedRoot(realDir);
}

/**
 * Reads a text file in a project's folder. Refuses links that lead outside and pipes, which a project from elsewhere
 * may contain.
 */
export const readTextInFolder = async (folder: string, name: string): Promise<string> =>
  readRegularTextFile(await assertPathWithinRoot(path.join(folder, name), folder, name));

/**
 * Prevents saving a recording's project over that of a screenshot, or the reverse. One project would hide the other.
 */
export async function assertNoOtherBundleKind(folderPath: string, kind: EditorKind): Promise<void> {
  const found = await classifyBundle(folderPath);
  if (found === null || found === kind) return;
  const content = found === 'capture' ? 'screenshot' : 'recording';
  throw new Error(`"${path.basename(folderPath)}" holds a ${content} project. Save under another name.`);
}
