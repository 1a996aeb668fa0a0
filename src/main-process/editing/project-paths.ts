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

/** Tells two names of one file or folder. */
export const resolvePlace = (anyPath: string): Promise<string> => realpath(anyPath).catch(() => anyPath);

/**
 * Which editor opens a folder. One that holds the files of both is a capture; null for anything that is no bundle, and
 * for a link that is named like a bundle but leads to another folder.
 */
export async function classifyBundle(folderPath: string): Promise<EditorKind | null> {
  if (!isLumarekProjectPath(folderPath) || !isLumarekProjectPath(await resolvePlace(folderPath))) return null;
  if (await isFile(path.join(folderPath, BUNDLE_PNG_NAME))) return 'capture';
  return (await isFile(path.join(folderPath, PROJECT_FILE_NAME))) ? 'recording' : null;
}

export const isRecordingProjectBundle = async (folderPath: string): Promise<boolean> =>
  (await classifyBundle(folderPath)) === 'recording';

/**
 * Opens a project to pages with everything in it, and never the other folder that a link of its name may lead to. Its
 * assets folder gets no root of its own: in a bundle from someone else it may be a link too.
 */
export async function registerProjectRoots(projectDir: string): Promise<void> {
  const realDir = await resolvePathForWrite(projectDir);
  if (!isLumarekProjectPath(realDir)) throw new Error('Project path must end in .lumarek.');
  await registerManagedRoot(realDir);
}

/** The text of a file in a folder. In a bundle from someone else it may be a link, or a pipe that never ends. */
export const readTextInFolder = async (folder: string, name: string): Promise<string> =>
  readRegularTextFile(await assertPathWithinRoot(path.join(folder, name), folder, name));

/** The files of the older project would stay, and one of the two projects would hide the other. */
export async function assertNoOtherBundleKind(folderPath: string, kind: EditorKind): Promise<void> {
  const found = await classifyBundle(folderPath);
  if (found === null || found === kind) return;
  const content = found === 'capture' ? 'screenshot' : 'recording';
  throw new Error(`"${path.basename(folderPath)}" holds a ${content} project. Save under another name.`);
}
