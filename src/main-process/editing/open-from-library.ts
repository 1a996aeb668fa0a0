import path from 'node:path';
import type { EditorKind, InitialFrameStyle } from '#contracts/editing/editor-launch';
import { appWindows } from '../app-state';
import { TOO_SLOW_MESSAGE, untilEditorShows } from './editor-windows';
import { openRecording } from './open-recording';
import { openScreenshot } from './open-screenshot';
import { registerProjectRoots } from './project-paths';
import { showEditorOf } from './recording-editor';

/** Adds no frame, since an exported picture already contains one. */
const initialFrameStyle: InitialFrameStyle = { padding: 0, borderRadius: 0 };

/** Opens a project and resolves once its editor is visible. Returns false if the user keeps another screenshot open. */
export async function showProjectInEditor(projectDir: string, kind: EditorKind): Promise<boolean> {
  await registerProjectRoots(projectDir);
  if (kind === 'capture' && !(await openScreenshot(path.join(projectDir, 'screenshot.png')))) return false;
  const window = kind === 'capture' ? appWindows.captureEditor : await openRecording(JSON.stringify({ projectDir }));
  if (!window || (await untilEditorShows(window)) !== 'shown') throw new Error(TOO_SLOW_MESSAGE);
  return true;
}

/**
 * Opens an exported picture or video, or shows its editor if it is already open. Returns false if the user keeps
 * another screenshot open.
 */
export async function editFinishedFile(filePath: string, kind: EditorKind): Promise<boolean> {
  if (kind === 'capture') return openScreenshot(filePath, undefined, { initialFrameStyle });
  const launchData = {
    videoPath: filePath,
    isImported: true,
    hasMicAudio: false,
    cameraFilePath: null,
    // Sets no limit, because exports are limited by the video's own size, not by the dock's recording resolution.
    recordingResolution: null,
    initialFrameStyle,
  };
  if (!(await showEditorOf(filePath))) await openRecording(JSON.stringify(launchData));
  return true;
}
