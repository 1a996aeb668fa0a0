import type { BrowserWindow } from 'electron';
import { appState } from '../app-state';
import { services } from '../services';
import { assertNonEmptyString } from '../shell/ipc/argument-validators';
import { registerIpc } from '../shell/ipc/register-ipc';
import { showMessageBox } from '../shell/windows/show-message-box';
import { TOO_SLOW_MESSAGE, untilEditorShows } from './editor-windows';
import { isRecordingProjectBundle } from './project-paths';
import { createEditorWindow, readPathIn, showEditorOfProject } from './recording-editor';
import { findLostWork, resumeLostWork } from './recovery/reopen-editor';

/**
 * The editor that has this project open, or that now goes on with lost work on this project or video: continued later,
 * that would replace whatever is done now. Null when there is neither.
 */
export async function resumeRecording(place: string): Promise<BrowserWindow | null> {
  const openEditor = await showEditorOfProject(place);
  const lostWork = openEditor ? null : await findLostWork('recording', place);
  return lostWork ? resumeLostWork(lostWork) : openEditor;
}

/** Says nothing when the page has crashed: the offer to recover its work tells the user. */
async function tellIfGivenUp(editor: BrowserWindow): Promise<void> {
  const isGivenUp = (await untilEditorShows(editor)) === 'agreed' && !appState.isAppQuitting;
  if (isGivenUp) await showMessageBox({ type: 'warning', message: TOO_SLOW_MESSAGE });
}

/** Opens a recording or a project in place of all that capturing has left on the screen. */
export async function editRecording(payload: string): Promise<void> {
  const projectDir = readPathIn(payload, 'projectDir');
  const place = projectDir ?? readPathIn(payload, 'videoPath');
  if (place === null || !(await resumeRecording(place))) {
    const editor = createEditorWindow(payload);
    if (projectDir !== null) void tellIfGivenUp(editor);
  }
  services.captureDock.clearScreenForEditor();
  services.shell.ensureDockIcon('recording-editor-opened');
}

export function registerOpenRecording(): void {
  registerIpc('open-editor-window', async (_event, value) => {
    const payload = assertNonEmptyString(value, 'recordingDataPath');
    const projectDir = readPathIn(payload, 'projectDir');
    if (projectDir !== null && !(await isRecordingProjectBundle(projectDir))) {
      console.warn('[project] ignored open request for an invalid Lumarek project path');
      return;
    }
    // Anything else opens an editor, which tells the user what is wrong with it.
    await editRecording(payload);
  });
}
