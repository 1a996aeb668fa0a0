import { stat } from 'node:fs/promises';
import path from 'node:path';
import { appWindows, isLiveWindow } from '../app-state';
import { services } from '../services';
import { registerProjectRoots } from '../shell/managed-folders';
import { closeEditorWindow, openEditorWindow } from './editor-windows';

const isFile = (filePath: string) =>
  stat(filePath).then(
    (facts) => facts.isFile(),
    () => false,
  );

async function openBundle(projectDir: string): Promise<void> {
  if (!projectDir.toLowerCase().endsWith('.lumarek')) return;
  const screenshot = path.join(projectDir, 'screenshot.png');
  const isCapture = await isFile(screenshot);
  if (!isCapture && !(await isFile(path.join(projectDir, 'project.json')))) return;
  const kind = isCapture ? 'capture' : 'recording';
  if (!(await closeEditorWindow(kind))) return;

  await registerProjectRoots(projectDir);
  if (isCapture) {
    openEditorWindow('capture', {
      pngPath: screenshot,
      pngDimensions: null,
      manifest: null,
      startWithSystemWallpaper: false,
    });
  } else {
    openEditorWindow('recording', JSON.stringify({ projectDir }));
  }
  if (isLiveWindow(appWindows.dock)) appWindows.dock.hide();
  services.shell.ensureDockIcon('project-opened');
}

/** Opens a `.lumarek` folder in the editor for what it holds, and ignores anything else. */
export async function openProjectBundle(projectDir: string): Promise<void> {
  try {
    await openBundle(projectDir);
  } catch (error) {
    console.error('[project] failed to open bundle:', error);
  }
}
