/*
 * Answers the requests of pages that choose, open or save projects. A choice for opening or saving
 * may pass checks for other editors and lost work after the dialog, and a refused one comes back
 * like a cancelled dialog. Opening checks the folder, reads its main file and registers the
 * project's roots. The saving requests go straight to the save module, together with the id of the
 * sending page.
 */
import { mkdir, realpath } from 'node:fs/promises';
import path from 'node:path';
import { BrowserWindow, type WebContents } from 'electron';
import type { ChosenProject } from '#contracts/editing/project-bundle';
import { buildDefaultProjectPath, getHomeProjectFolder } from '../../library/default-paths';
import { services } from '../../services';
import { assertAbsolutePath } from '../../shell/ipc/argument-validators';
import { registerIpc } from '../../shell/ipc/register-ipc';
import { isDockWindowSender } from '../../shell/ipc/sender-windows';
import { showMessageBox } from '../../shell/windows/show-message-box';
import { resumeRecording } from '../open-recording';
import {
  classifyBundle,
  isFile,
  isLumarekProjectPath,
  isRecordingProjectBundle,
  PROJECT_FILE_NAME,
  readTextInFolder,
  registerProjectRoots,
} from '../project-paths';
import { listEditorsOf } from '../recording-editor';
import { warnOfLostWork } from '../recovery/reopen-editor';
import { showOpenProjectDialog, showSaveProjectDialog, warnProjectIsOpen } from './project-dialogs';
import { separateFromOriginal } from './project-places';
import { abortProjectSave, saveProject, saveProjectAsset } from './save-project';

/**
 * Keeps the dialog's canceled value, so a chosen bundle that holds no recording comes back as
 * canceled false with a null projectDir, which the page can tell from a cancelled dialog.
 */
async function chooseRecordingProject(sender: WebContents, defaultPath?: string): Promise<ChosenProject> {
  const { canceled, projectDir } = await showOpenProjectDialog(sender, defaultPath ? { defaultPath } : {});
  return { canceled, projectDir: projectDir && (await isRecordingProjectBundle(projectDir)) ? projectDir : null };
}

/**
 * Also stands for choices that the main process refuses or handles itself, so that the page has
 * nothing more to do.
 */
const NOTHING_CHOSEN: ChosenProject = { canceled: true, projectDir: null };

/**
 * Lets the user choose a project and returns it to the page, unless another editor has it open or continues lost work
 * on it. A screenshot project opens in its own editor.
 */
async function chooseProjectToOpen(sender: WebContents): Promise<ChosenProject> {
  const chosen = await showOpenProjectDialog(sender);
  if (chosen.projectDir === null) return chosen;
  const kind = await classifyBundle(chosen.projectDir);
  if (kind !== 'recording') {
    // Doesn't wait for the editor, because the user may first be asked about the open screenshot.
    if (kind === 'capture') void services.editorWindows.openProjectBundle(chosen.projectDir);
    else void showMessageBox({ type: 'warning', message: 'The selected file is not a valid Lumarek project.' });
    return NOTHING_CHOSEN;
  }
  // Returns the chosen project to the dock without further checks, which follow when the dock opens an editor.
  if (isDockWindowSender(sender)) return chosen;
  const editor = await resumeRecording(chosen.projectDir);
  return editor && editor.webContents !== sender ? NOTHING_CHOSEN : chosen;
}

/**
 * Settles only the place and writes nothing. The checks follow the dialog, because only the chosen
 * path tells which editors or lost work a save there would affect.
 */
async function chooseWhereToSave(sender: WebContents): Promise<ChosenProject> {
  const chosen = await showSaveProjectDialog(
    { defaultPath: await buildDefaultProjectPath('Recording') },
    BrowserWindow.fromWebContents(sender),
  );
  const { projectDir } = chosen;
  if (projectDir === null) return chosen;
  const editors = await listEditorsOf(projectDir);
  // The sender's own editor doesn't count, so a window may save over the project that it has open.
  if (editors.some(({ webContents }) => webContents !== sender)) {
    await warnProjectIsOpen(projectDir, 'Close that window first, or save under another name.');
    return NOTHING_CHOSEN;
  }
  return (await warnOfLostWork('recording', projectDir)) ? NOTHING_CHOSEN : chosen;
}

async function openProject(value: unknown): Promise<{ projectJson: string; projectDir: string }> {
  const namedPath = assertAbsolutePath(value, 'projectDir');
  // Resolves symbolic links, because a link named like a project must not give access to another folder.
  const projectDir = await realpath(namedPath).catch(() => namedPath);
  // Tests the resolved path: a link Walk.lumarek that leads to a folder named documents has become
  // documents by now and is refused.
  if (!isLumarekProjectPath(projectDir)) throw new Error('Invalid project: path must end in .lumarek');
  if (!(await isFile(path.join(projectDir, PROJECT_FILE_NAME)))) {
    throw new Error('Invalid project: project.json not found');
  }
  const projectJson = await readTextInFolder(projectDir, PROJECT_FILE_NAME);
  // Follows the checks and the reading, so that an opening that fails there registers nothing.
  await registerProjectRoots(projectDir);
  return { projectJson: await separateFromOriginal(projectDir, projectJson), projectDir };
}

export function registerProjectRequests(): void {
  registerIpc('save-project-dialog', ({ sender }) => chooseWhereToSave(sender));
  // The id comes from the sender and not from the request, so a page can't name the staged files
  // of another page.
  registerIpc('save-project-asset', ({ sender }, request) => saveProjectAsset(sender.id, request));
  registerIpc('save-project', ({ sender }, request) => saveProject(sender.id, request));
  registerIpc('project-save:abort', ({ sender }, projectDir) => abortProjectSave(sender.id, projectDir));
  registerIpc('open-project-dialog', ({ sender }) => chooseProjectToOpen(sender));
  registerIpc('open-project-clip-dialog', async ({ sender }) => {
    const folder = getHomeProjectFolder();
    // The dialog starts in this folder, which may not exist yet. With recursive set, an existing
    // folder is no error.
    await mkdir(folder, { recursive: true });
    return chooseRecordingProject(sender, folder);
  });
  registerIpc('open-project', (_event, projectDir) => openProject(projectDir));
}
