import path from 'node:path';
import { services } from '../services';
import { registerProjectRoots } from '../shell/files/managed-folders';
import { createCaptureEditorWindow } from './capture-editor';
import { closeEditorWindow } from './editor-windows';
import { isFile, isLumarekProjectPath, isRecordingProjectBundle } from './project-paths';
import { editRecording } from './recording-editor';

async function openBundle(projectDir: string): Promise<void> {
  if (!isLumarekProjectPath(projectDir)) return;
  const pngPath = path.join(projectDir, 'screenshot.png');
  if (await isFile(pngPath)) {
    await registerProjectRoots(projectDir);
    await createCaptureEditorWindow(pngPath);
    services.savedProjects.record(projectDir);
    return;
  }
  if (!(await isRecordingProjectBundle(projectDir)) || !(await closeEditorWindow('recording'))) return;
  await registerProjectRoots(projectDir);
  editRecording(JSON.stringify({ projectDir }));
  services.savedProjects.record(projectDir);
}

/** Opens a `.lumarek` folder in the editor for what it holds, and ignores anything else. */
export async function openProjectBundle(projectDir: string): Promise<void> {
  try {
    await openBundle(projectDir);
  } catch (error) {
    console.error('[project] failed to open bundle:', error);
  }
}
