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

/** Lets the user choose projects as files, because macOS doesn't treat them as folders. */
const PROJECT_OPEN_DIALOG_PROPERTIES: NonNullable<OpenDialogOptions['properties']> = ['openFile'];

/**
 * Returns the window to which a dialog is attached. The dock isn't suitable: it never activates, so the macOS Dock icon
 * would bounce.
 */
function getOpenProjectDialogParent(sender: WebContents): BrowserWindow | null {
  const window = BrowserWindow.fromWebContents(sender);
  return isLiveWindow(window) && !isDockWindowSender(sender) ? window : null;
}

/** Warns that a project is open elsewhere. Two editors would overwrite each other's work. */
export const warnProjectIsOpen = (projectDir: string, detail: string) =>
  showMessageBox({ type: 'warning', message: `"${path.basename(projectDir)}" is open in another window.`, detail });

/**
 * Tells the user that a project or picture can't be found, for instance because it was moved or its disk was removed.
 */
export const warnItemIsMissing = (place: string, detail: string) =>
  showMessageBox({ type: 'warning', message: `"${place}" can't be found on the disk any more.`, detail });

/** Asks whether to overwrite newer changes from elsewhere, for instance from another Mac that shares the project. */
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
 * Asks where to save a project and gives pages access to that folder. The dialog is attached to the editor's window. A
 * separate dialog could end up behind the editor, which is blocked until the dialog is closed.
 */
export async function showSaveProjectDialog(
  options: Pick<SaveDialogOptions, 'title' | 'defaultPath'>,
  parent: BrowserWindow | null,
): Promise<ChosenProject> {
  const filePath = await choosePathToSave(parent, { ...options, filters });
  if (filePath === null) return { canceled: true, projectDir: null };
  // Chooses an unused name if the user typed no extension, because the dialog then hasn't asked about overwriting the
  // project.
  const projectDir = isLumarekProjectPath(filePath)
    ? filePath
    : buildUniquePath(path.dirname(filePath), path.basename(filePath) + LUMAREK_PROJECT_EXTENSION);
  await registerProjectRoots(projectDir);
  return { canceled: false, projectDir };
}

/** Asks for a project to open. Returns any chosen path; the caller checks whether it can be opened. */
export async function showOpenProjectDialog(
  sender: WebContents,
  extra: Pick<OpenDialogOptions, 'title' | 'defaultPath'> = {},
): Promise<ChosenProject> {
  // Always suggests a folder. Without one, the dialog would open the downloads folder.
  const defaultPath = getDefaultRecordingRoot();
  const options = { properties: PROJECT_OPEN_DIALOG_PROPERTIES, filters, defaultPath, ...extra };
  const projectDir = await showInFront(() => choosePathToOpen(getOpenProjectDialogParent(sender), options), sender);
  return { canceled: projectDir === null, projectDir };
}
