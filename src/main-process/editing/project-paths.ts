import { realpath, stat } from 'node:fs/promises';
import path from 'node:path';
import type { EditorKind } from '#contracts/editing/editor-launch';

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

/** Which editor opens a folder. One that holds the files of both is a capture; null for anything that is no bundle. */
export async function classifyBundle(folderPath: string): Promise<EditorKind | null> {
  if (!isLumarekProjectPath(folderPath)) return null;
  if (await isFile(path.join(folderPath, BUNDLE_PNG_NAME))) return 'capture';
  return (await isFile(path.join(folderPath, PROJECT_FILE_NAME))) ? 'recording' : null;
}

export const isRecordingProjectBundle = async (folderPath: string): Promise<boolean> =>
  (await classifyBundle(folderPath)) === 'recording';

/** The files of the older project would stay, and one of the two projects would hide the other. */
export async function assertNoOtherBundleKind(folderPath: string, kind: EditorKind): Promise<void> {
  const found = await classifyBundle(folderPath);
  if (found === null || found === kind) return;
  const content = found === 'capture' ? 'screenshot' : 'recording';
  throw new Error(`"${path.basename(folderPath)}" holds a ${content} project. Save under another name.`);
}
