import path from 'node:path';
import type { EditorKind, InitialFrameStyle } from '#contracts/editing/editor-launch';
import { appWindows } from '../app-state';
import { TOO_SLOW_MESSAGE, untilEditorShows } from './editor-windows';
import { openRecording } from './open-recording';
import { openScreenshot } from './open-screenshot';
import { registerProjectRoots } from './project-paths';
import { showEditorOf } from './recording-editor';

/** An exported picture already contains its frame. */
const initialFrameStyle: InitialFrameStyle = { padding: 0, borderRadius: 0 };

/** Resolves once the editor shows. False when the user keeps the capture editor that is open. */
export async function showProjectInEditor(projectDir: string, kind: EditorKind): Promise<boolean> {
  await registerProjectRoots(projectDir);
  if (kind === 'capture' && !(await openScreenshot(path.join(projectDir, 'screenshot.png')))) return false;
  const window = kind === 'capture' ? appWindows.captureEditor : await openRecording(JSON.stringify({ projectDir }));
  if (!window || (await untilEditorShows(window)) !== 'shown') throw new Error(TOO_SLOW_MESSAGE);
  return true;
}

/** Opens a finished picture or video, or shows the editor of that video. False when the user keeps the open screenshot. */
export async function editFinishedFile(filePath: string, kind: EditorKind): Promise<boolean> {
  if (kind === 'capture') return openScreenshot(filePath, undefined, { initialFrameStyle });
  const launchData = {
    videoPath: filePath,
    isImported: true,
    hasMicAudio: false,
    cameraFilePath: null,
    // The video's own size says how large it can be exported, not the resolution that the dock records in.
    recordingResolution: null,
    initialFrameStyle,
  };
  if (!(await showEditorOf(filePath))) await openRecording(JSON.stringify(launchData));
  return true;
}
