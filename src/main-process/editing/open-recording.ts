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
  findOpenedPlace,
  readProjectDir,
  showEditorOf,
} from './recording-editor';
import { findLostWork, resumeLostWork } from './recovery/reopen-editor';

/**
 * Opens an editor with the lost work on a project or video, or returns null. If continued later, that work would
 * overwrite newer changes.
 */
async function resumeLostRecording(place: string): Promise<BrowserWindow | null> {
  const lostWork = await findLostWork('recording', place);
  return lostWork && resumeLostWork(lostWork);
}

/**
 * Shows the editor that has this project or video open, or continues lost work on it. Returns null if there is neither.
 */
export const resumeRecording = async (place: string): Promise<BrowserWindow | null> =>
  (await showEditorOf(place)) ?? (await resumeLostRecording(place));

/**
 * Opens a recording or project in an additional editor. A project that is already open only comes to the front, since
 * two editors would overwrite each other's changes.
 */
export async function openRecording(payload: string): Promise<BrowserWindow> {
  await closeEmptyEditors();
  const place = await findOpenedPlace(payload);
  const resume = readProjectDir(payload) === null ? resumeLostRecording : resumeRecording;
  return (place === null ? null : await resume(place)) ?? createEditorWindow(payload);
}

/** Tells the user if an editor was closed because it took too long to open. */
async function warnIfOpeningTookTooLong(editor: BrowserWindow): Promise<void> {
  const isGivenUp = (await untilEditorShows(editor)) === 'agreed' && !appState.isAppQuitting;
  if (isGivenUp) await showMessageBox({ type: 'warning', message: TOO_SLOW_MESSAGE });
}

/** Opens a recording or project, and removes the dock and the capture overlays from the screen. */
export async function editRecording(payload: string): Promise<void> {
  const editor = await openRecording(payload);
  if (readProjectDir(payload) !== null) void warnIfOpeningTookTooLong(editor);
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
    // Opens an editor even if the data is invalid, because the editor shows the error.
    await editRecording(payload);
  });
}
