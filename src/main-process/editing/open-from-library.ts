import path from 'node:path';
import type { BrowserWindow } from 'electron';
import type { EditorKind, InitialFrameStyle } from '#contracts/editing/editor-launch';
import { appWindows, isLiveWindow } from '../app-state';
import { createCaptureEditorWindow } from './capture-editor';
import { closeEditorWindow } from './editor-windows';
import { registerProjectRoots } from './project-paths';
import { createEditorWindow, showEditorOfProject } from './recording-editor';

const SHOW_TIMEOUT_MS = 15_000;

/** What was exported has its frame in its pixels already. */
const initialFrameStyle: InitialFrameStyle = { padding: 0, borderRadius: 0 };

/** False when the window closes first, or takes too long. */
function waitForEditorWindowToShow(window: BrowserWindow | null): Promise<boolean> {
  if (!isLiveWindow(window)) return Promise.resolve(false);
  if (window.isVisible()) return Promise.resolve(true);
  return new Promise((resolve) => {
    const settle = () => {
      clearTimeout(timer);
      window.off('show', settle);
      window.off('closed', settle);
      resolve(isLiveWindow(window) && window.isVisible());
    };
    const timer = setTimeout(settle, SHOW_TIMEOUT_MS);
    window.on('show', settle);
    window.on('closed', settle);
  });
}

/** Resolves once the editor shows. False when the user keeps the capture editor that is open. */
export async function showProjectInEditor(projectDir: string, kind: EditorKind): Promise<boolean> {
  await registerProjectRoots(projectDir);
  if (kind === 'capture' && !(await createCaptureEditorWindow(path.join(projectDir, 'screenshot.png')))) return false;
  const window =
    kind === 'capture'
      ? appWindows.captureEditor
      : ((await showEditorOfProject(projectDir)) ?? createEditorWindow(JSON.stringify({ projectDir })));
  if (!(await waitForEditorWindowToShow(window)))
    throw new Error('The editor took too long to open. Please try again.');
  return true;
}

/** Opens a finished picture or video in place of what its editor holds. False when the user keeps that. */
export async function editFinishedFile(filePath: string, kind: EditorKind): Promise<boolean> {
  if (kind === 'capture') return createCaptureEditorWindow(filePath, undefined, { initialFrameStyle });
  if (!(await closeEditorWindow('recording'))) return false;
  createEditorWindow(
    JSON.stringify({ videoPath: filePath, hasMicAudio: false, cameraFilePath: null, initialFrameStyle }),
  );
  return true;
}
