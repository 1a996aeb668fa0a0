/*
 * Opens a project folder in the screenshot or the recording editor, depending on the files it
 * holds. Pages get access to the folder before the editor opens, and errors in these awaited steps
 * are logged instead of reaching the caller.
 */
import path from 'node:path';
import { services } from '../services';
import { showMessageBox } from '../shell/windows/show-message-box';
import { editRecording } from './open-recording';
import { openScreenshot } from './open-screenshot';
import { classifyBundle, isLumarekProjectPath, registerProjectRoots } from './project-paths';

const warnProjectIsEmpty = (projectDir: string) =>
  showMessageBox({
    type: 'warning',
    message: `"${path.basename(projectDir)}" holds no project.`,
    detail: 'If it is still being copied or synced, open it again when that has finished.',
  });

async function openBundle(projectDir: string): Promise<void> {
  const kind = await classifyBundle(projectDir);
  if (kind === null) {
    // Not awaited, so opening ends while the message is still shown. Folders without the extension
    // are dropped silently.
    if (isLumarekProjectPath(projectDir)) void warnProjectIsEmpty(projectDir);
    return;
  }
  await registerProjectRoots(projectDir);
  if (kind === 'capture') await openScreenshot(path.join(projectDir, 'screenshot.png'));
  else await editRecording(JSON.stringify({ projectDir }));
  // Comes last, so a project isn't recorded if its editor throws while opening.
  services.savedProjects.record(projectDir);
}

/** Opens a `.lumarek` folder in the matching editor. Ignores any other folder. */
export async function openProjectBundle(projectDir: string): Promise<void> {
  try {
    await openBundle(projectDir);
  } catch (error) {
    console.error('[project] failed to open bundle:', error);
  }
}
