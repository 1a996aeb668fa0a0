import path from 'node:path';
import { BrowserWindow, type OpenDialogOptions, type SaveDialogOptions, type WebContents } from 'electron';
import type { ChosenProject } from '#contracts/editing/project-bundle';
import { isLiveWindow } from '../../app-state';
import { getDefaultRecordingRoot } from '../../library/default-paths';
import { buildUniquePath } from '../../library/unique-path';
import { isDockWindowSender } from '../../shell/ipc/sender-windows';
import { choosePathToOpen, choosePathToSave } from '../../shell/windows/file-panels';
import { showInFront } from '../../shell/windows/show-in-front';
import { showMessageBox } from '../../shell/windows/show-message-box';
import { isLumarekProjectPath, LUMAREK_PROJECT_EXTENSION, registerProjectRoots } from '../project-paths';

const filters = [{ name: 'Lumarek Project', extensions: ['lumarek'] }];

/** Bundles are packages, which the system offers as files. */
const PROJECT_OPEN_DIALOG_PROPERTIES: NonNullable<OpenDialogOptions['properties']> = ['openFile'];

/** The dock is a panel that never activates: a dialog attached to it makes the Dock icon bounce until it is closed. */
function getOpenProjectDialogParent(sender: WebContents): BrowserWindow | null {
  const window = BrowserWindow.fromWebContents(sender);
  return isLiveWindow(window) && !isDockWindowSender(sender) ? window : null;
}

/** Two editors of one project would overwrite each other's work. */
export const tellProjectIsOpen = (projectDir: string, detail: string) =>
  showMessageBox({ type: 'warning', message: `"${path.basename(projectDir)}" is open in another window.`, detail });

/** A project or a picture that was moved, renamed or deleted since, or whose disk was taken out. */
export const tellIsGone = (place: string, detail: string) =>
  showMessageBox({ type: 'warning', message: `"${place}" can't be found on the disk any more.`, detail });

/** True when the user wants to replace what somebody else has saved in the project, as on another Mac that shares it. */
export async function askToReplaceNewerWork(projectDir: string): Promise<boolean> {
  const { response } = await showMessageBox({
    type: 'warning',
    message: `"${path.basename(projectDir)}" was changed elsewhere while you had it open.`,
    detail:
      '"Save Anyway" replaces that version with yours. Otherwise your changes stay in this window until you save the project, which you can do under another name.',
    buttons: ['Save Anyway', 'Cancel'],
    defaultId: 1,
    cancelId: 1,
  });
  return response === 0;
}

/**
 * Asks where to save a project, and opens that place to pages. The panel belongs to the editor: as a window of its own,
 * it could lie behind the editor, which can't be saved or closed until somebody answers it.
 */
export async function showSaveProjectDialog(
  options: Pick<SaveDialogOptions, 'title' | 'defaultPath'>,
  parent: BrowserWindow | null,
): Promise<ChosenProject> {
  const filePath = await choosePathToSave(parent, { ...options, filters });
  if (filePath === null) return { canceled: true, projectDir: null };
  // Nobody was asked about replacing a project under the name with the extension.
  const projectDir = isLumarekProjectPath(filePath)
    ? filePath
    : buildUniquePath(path.dirname(filePath), path.basename(filePath) + LUMAREK_PROJECT_EXTENSION);
  await registerProjectRoots(projectDir);
  return { canceled: false, projectDir };
}

/** Gives whatever was chosen: the caller decides whether it can open it. */
export async function showOpenProjectDialog(
  sender: WebContents,
  extra: Pick<OpenDialogOptions, 'title' | 'defaultPath'> = {},
): Promise<ChosenProject> {
  // Without a place, the dialog would always begin with the downloads.
  const defaultPath = getDefaultRecordingRoot();
  const options = { properties: PROJECT_OPEN_DIALOG_PROPERTIES, filters, defaultPath, ...extra };
  const projectDir = await showInFront(() => choosePathToOpen(getOpenProjectDialogParent(sender), options), sender);
  return { canceled: projectDir === null, projectDir };
}
