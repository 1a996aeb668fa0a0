import type { BrowserWindow } from 'electron';
import { appState } from '../app-state';
import { services } from '../services';
import { assertNonEmptyString } from '../shell/ipc/argument-validators';
import { registerIpc } from '../shell/ipc/register-ipc';
import { showMessageBox } from '../shell/windows/show-message-box';
import { TOO_SLOW_MESSAGE, untilEditorShows } from './editor-windows';
import { isRecordingProjectBundle } from './project-paths';
import {
  closeEmptyEditors,
  createEditorWindow,
  readOpenedPlace,
  readProjectDir,
  showEditorOf,
} from './recording-editor';
import { findLostWork, resumeLostWork } from './recovery/reopen-editor';

/** Continued later, lost work on a project or video would replace whatever is done there now. Null when there is none. */
async function resumeLostRecording(place: string): Promise<BrowserWindow | null> {
  const lostWork = await findLostWork('recording', place);
  return lostWork && resumeLostWork(lostWork);
}

/** The editor that has this project or video open, or that now goes on with lost work on it. Null when there is neither. */
export const resumeRecording = async (place: string): Promise<BrowserWindow | null> =>
  (await showEditorOf(place)) ?? (await resumeLostRecording(place));

/**
 * Opens a recording or a project beside the editors that are open. A project has only one editor: a second one would save
 * over its work.
 */
export async function openRecording(payload: string): Promise<BrowserWindow> {
  await closeEmptyEditors();
  const place = readOpenedPlace(payload);
  const resume = readProjectDir(payload) === null ? resumeLostRecording : resumeRecording;
  return (place === null ? null : await resume(place)) ?? createEditorWindow(payload);
}

/** Says nothing when the page has crashed: the offer to recover its work tells the user. */
async function tellIfGivenUp(editor: BrowserWindow): Promise<void> {
  const isGivenUp = (await untilEditorShows(editor)) === 'agreed' && !appState.isAppQuitting;
  if (isGivenUp) await showMessageBox({ type: 'warning', message: TOO_SLOW_MESSAGE });
}

/** Opens a recording or a project in place of all that capturing has left on the screen. */
export async function editRecording(payload: string): Promise<void> {
  const editor = await openRecording(payload);
  if (readProjectDir(payload) !== null) void tellIfGivenUp(editor);
  services.captureDock.clearScreenForEditor();
  services.shell.ensureDockIcon('recording-editor-opened');
}

export function registerOpenRecording(): void {
  registerIpc('open-editor-window', async (_event, value) => {
    const payload = assertNonEmptyString(value, 'recordingDataPath');
    const projectDir = readProjectDir(payload);
    if (projectDir !== null && !(await isRecordingProjectBundle(projectDir))) {
      console.warn('[project] ignored open request for an invalid Lumarek project path');
      return;
    }
    // Anything else opens an editor, which tells the user what is wrong with it.
    await editRecording(payload);
  });
}
