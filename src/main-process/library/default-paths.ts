/** Default folders and names of exports and projects. */
import { mkdir } from 'node:fs/promises';
import path from 'node:path';
import { app } from 'electron';
import { appState } from '../app-state';
import { registerProjectRoots } from '../editing/project-paths';
import { registerOutputPath } from '../shell/files/managed-folders';
import { registerIpc } from '../shell/ipc/register-ipc';
import { chooseFolder } from './choose-folder';
import { formatLumarekFileStem, type NamedFileKind } from './file-stem';
import { buildUniquePath } from './unique-path';

const MAX_HINT_LENGTH = 120;
const namedExtensions = /\.(png|jpe?g|mp4|gif|lumarek)$/i;
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what it looks for.
const unsafeInNames = /[/\\\u0000-\u001f]/;

export const getHomeProjectFolder = () => path.join(app.getPath('home'), 'Lumarek');

export const getDefaultRecordingRoot = () => appState.preferences.recordingProjectFolder ?? getHomeProjectFolder();

async function ensureDefaultRecordingRoot(): Promise<string> {
  const folder = chooseFolder(appState.preferences.recordingProjectFolder, getHomeProjectFolder());
  await mkdir(folder, { recursive: true });
  return folder;
}

/**
 * Returns a name for the project beside an exported file, from the name that the user gave that file. Null if it can't
 * be a file name.
 */
function sanitizeProjectStemHint(value: unknown): string | null {
  if (typeof value !== 'string') return null;
  const name = path.basename(value.trim()).replace(namedExtensions, '').trim();
  if (!name || name.startsWith('.') || unsafeInNames.test(name)) return null;
  return [...name].slice(0, MAX_HINT_LENGTH).join('');
}

export async function buildDefaultExportPath(extension: unknown): Promise<string> {
  if (typeof extension !== 'string') throw new Error('The extension of an export must be a text.');
  const suffix = extension.replace(/^\.+/, '') || 'mp4';
  // Checks the extension, because it becomes part of a path to which pages may then write.
  if (!/^\w+$/.test(suffix)) throw new Error(`"${extension}" is no file extension.`);
  return buildUniquePath(await ensureDefaultRecordingRoot(), `${formatLumarekFileStem('Recording')}.${suffix}`);
}

/** Returns the default path of a new project. The project of an exported file has the file's name. */
export async function buildDefaultProjectPath(kind: NamedFileKind, exportedFilePath?: unknown): Promise<string> {
  const stem = sanitizeProjectStemHint(exportedFilePath) ?? formatLumarekFileStem(kind);
  return buildUniquePath(await ensureDefaultRecordingRoot(), `${stem}.lumarek`);
}

export function registerDefaultPaths(): void {
  registerIpc('get-default-export-path', async (_event, extension) => {
    const exportPath = await buildDefaultExportPath(extension);
    await registerOutputPath(exportPath);
    return exportPath;
  });
  registerIpc('get-default-project-path', async (_event, kind, exportedFilePath) => {
    const projectDir = await buildDefaultProjectPath(
      kind === 'Screenshot' ? 'Screenshot' : 'Recording',
      exportedFilePath,
    );
    await registerProjectRoots(projectDir);
    return projectDir;
  });
}
