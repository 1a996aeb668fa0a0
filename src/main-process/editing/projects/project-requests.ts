import { mkdir, readFile, realpath } from 'node:fs/promises';
import path from 'node:path';
import type { WebContents } from 'electron';
import type { ChosenProject } from '#contracts/editing/project-bundle';
import { buildDefaultProjectPath, getHomeProjectFolder } from '../../library/default-paths';
import { registerProjectRoots } from '../../shell/files/managed-folders';
import { assertPathWithinRoot } from '../../shell/files/managed-paths';
import { assertAbsolutePath } from '../../shell/ipc/argument-validators';
import { registerIpc } from '../../shell/ipc/register-ipc';
import { isDockWindowSender } from '../../shell/ipc/sender-windows';
import { isFile, isLumarekProjectPath, isRecordingProjectBundle, PROJECT_FILE_NAME } from '../project-paths';
import { showEditorOfProject } from '../recording-editor';
import { showOpenProjectDialog, showSaveProjectDialog } from './project-dialogs';
import { abortProjectSave, saveProject, saveProjectAsset } from './save-project';

async function chooseRecordingProject(sender: WebContents, defaultPath?: string): Promise<ChosenProject> {
  const { canceled, projectDir } = await showOpenProjectDialog(sender, defaultPath ? { defaultPath } : {});
  return { canceled, projectDir: projectDir && (await isRecordingProjectBundle(projectDir)) ? projectDir : null };
}

/** A project that another editor has open comes forward there. */
async function chooseProjectToOpen(sender: WebContents): Promise<ChosenProject> {
  const chosen = await chooseRecordingProject(sender);
  // The dock asks for an editor of its own, which looks for an open one too.
  if (chosen.projectDir === null || isDockWindowSender(sender)) return chosen;
  const editor = await showEditorOfProject(chosen.projectDir);
  return editor && editor.webContents !== sender ? { canceled: true, projectDir: null } : chosen;
}

async function openProject(value: unknown): Promise<{ projectJson: string; projectDir: string }> {
  const namedPath = assertAbsolutePath(value, 'projectDir');
  // A link that is named like a bundle must not open the folder that it leads to.
  const projectDir = await realpath(namedPath).catch(() => namedPath);
  if (!isLumarekProjectPath(projectDir)) throw new Error('Invalid project: path must end in .lumarek');
  const documentPath = path.join(projectDir, PROJECT_FILE_NAME);
  if (!(await isFile(documentPath))) throw new Error('Invalid project: project.json not found');
  const projectJson = await readFile(await assertPathWithinRoot(documentPath, projectDir, PROJECT_FILE_NAME), 'utf8');
  await registerProjectRoots(projectDir);
  return { projectJson, projectDir };
}

export function registerProjectRequests(): void {
  registerIpc('save-project-dialog', async () =>
    showSaveProjectDialog({ defaultPath: await buildDefaultProjectPath('Recording') }),
  );
  registerIpc('save-project-asset', ({ sender }, request) => saveProjectAsset(sender.id, request));
  registerIpc('save-project', ({ sender }, request) => saveProject(sender.id, request));
  registerIpc('project-save:abort', ({ sender }, projectDir) => abortProjectSave(sender.id, projectDir));
  registerIpc('open-project-dialog', ({ sender }) => chooseProjectToOpen(sender));
  registerIpc('open-project-clip-dialog', async ({ sender }) => {
    const folder = getHomeProjectFolder();
    await mkdir(folder, { recursive: true });
    return chooseRecordingProject(sender, folder);
  });
  registerIpc('open-project', (_event, projectDir) => openProject(projectDir));
}
