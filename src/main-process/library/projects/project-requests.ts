/*
 * Answers the library pages' requests to list, choose, open, rename and delete projects and to
 * show their thumbnails. Apart from listing and choosing, a request names its project by path, and
 * that path must lead to a project the library already knows before anything is done with it.
 * Renaming and deleting then check that the project isn't in use, change the disk first, and bring
 * the saved list and the thumbnails into line afterwards. Failures reach the page as an answer
 * with an error, or as a null path for a thumbnail.
 */
import { rm, stat, utimes } from 'node:fs/promises';
import path from 'node:path';
import type { WebContents } from 'electron';
import type { DialogResult } from '#contracts/base/action-result';
import type { DashboardProjectEntry } from '#contracts/library/dashboard';
import { LUMAREK_PROJECT_EXTENSION, PROJECT_FILE_NAME } from '../../editing/project-paths';
import { showOpenProjectDialog } from '../../editing/projects/project-dialogs';
import { moveProjectPlace } from '../../editing/projects/project-places';
import { services } from '../../services';
import { writeFileAtomic } from '../../shell/files/write-file-atomic';
import { assertAbsolutePath, assertProjectFileTitle } from '../../shell/ipc/argument-validators';
import { registerIpc } from '../../shell/ipc/register-ipc';
import { answerAction } from '../answer-action';
import { assertNotInUse } from '../assert-not-in-use';
import { renameWithoutReplacing } from '../rename-without-replacing';
import { savedProjects } from '../saved-projects';
import { findKnownProject, listDashboardProjects } from './project-list';
import { forgetProjectThumbnail, getProjectThumbnail } from './project-thumbnail';
import { readDashboardProject, readProjectFile } from './read-project';

const CANCELLED = { ok: false, cancelled: true } as const;

/**
 * `Object` turns a missing payload into an empty object, so that the path check rejects it instead
 * of the property access.
 */
const findProject = (payload: unknown) =>
  findKnownProject(assertAbsolutePath(Object(payload).projectPath, 'projectPath'));

async function requireProject(payload: unknown): Promise<DashboardProjectEntry> {
  const project = await findProject(payload);
  if (!project) throw new Error('Project bundle is invalid or unavailable.');
  return project;
}

/**
 * Reads the chosen bundle directly, because the library may not know it yet. Recording it makes
 * later requests for its path succeed, so this happens only once the bundle has proved readable.
 */
async function chooseProject(sender: WebContents): Promise<DialogResult<{ project: DashboardProjectEntry }>> {
  const { projectDir } = await showOpenProjectDialog(sender);
  if (!projectDir) return CANCELLED;
  const project = await readDashboardProject(projectDir);
  if (!project) return { ok: false, error: 'The selected file is not a valid Lumarek project.' };
  savedProjects.record(projectDir);
  return { ok: true, project };
}

async function openProject(payload: unknown): Promise<DialogResult> {
  const { path: projectDir, kind } = await requireProject(payload);
  savedProjects.record(projectDir);
  return (await services.editorWindows.showProjectInEditor(projectDir, kind)) ? { ok: true } : CANCELLED;
}

/** Writes the new name into the project's file. Errors are only logged, because the folder has already been renamed. */
async function storeProjectName(projectDir: string, projectName: string): Promise<void> {
  try {
    const filePath = path.join(projectDir, PROJECT_FILE_NAME);
    // Must come before the write, which gives the file new dates.
    const { atime, mtime } = await stat(filePath);
    const project = { ...(await readProjectFile(projectDir)), projectName };
    await writeFileAtomic(filePath, JSON.stringify(project, null, 2));
    // Restores the file's date, since projects are sorted by their last edit.
    await utimes(filePath, atime, mtime);
  } catch (error) {
    console.error('[dashboard] failed to update project name in project.json:', error);
  }
}

/**
 * Expects a checked title, since `path.join` would follow a "../" out of the folder. With the
 * title "Keynote", Far/Pitch.lumarek becomes Far/Keynote.lumarek. From the move on, the bundle
 * exists only under `newDir`, and a later error doesn't move it back.
 */
async function renameProject({ path: oldDir, kind }: DashboardProjectEntry, title: string) {
  await assertNotInUse(oldDir, 'project');
  const newDir = path.join(path.dirname(oldDir), title + LUMAREK_PROJECT_EXTENSION);
  if (!(await renameWithoutReplacing(oldDir, newDir, () => savedProjects.rename(oldDir, newDir)))) {
    throw new Error('A project with that name already exists.');
  }
  if (kind === 'recording') await storeProjectName(newDir, title);
  moveProjectPlace(oldDir, newDir);
  await forgetProjectThumbnail(oldDir);
  const project = await readDashboardProject(newDir);
  if (!project) throw new Error('Renamed project could not be read.');
  return project;
}

export function registerProjectRequests(): void {
  /** The project that is being opened. The library stays visible until then, and further clicks must not open more. */
  let pendingOpen: Promise<DialogResult> | null = null;

  // Even a forced request joins a scan that is still running; it only skips a finished list.
  registerIpc('dashboard:projects-list', (_event, force) => listDashboardProjects(force === true));
  registerIpc('dashboard:choose-project', ({ sender }) => answerAction('choose project', () => chooseProject(sender)));
  registerIpc('dashboard:open-project', (_event, payload) => {
    // While project A is being opened, a request for project B gets A's answer. `finally` clears
    // the field after a failure, too, or no project could be opened again.
    pendingOpen ??= answerAction('open project', () => openProject(payload)).finally(() => {
      pendingOpen = null;
    });
    return pendingOpen;
  });
  registerIpc('dashboard:rename-project', (_event, payload) =>
    answerAction('rename project', async () => {
      const project = await requireProject(payload);
      // Both " Keynote " and "Keynote.lumarek" result in "Keynote".
      const title = assertProjectFileTitle(Object(payload).title, project.title, LUMAREK_PROJECT_EXTENSION);
      return { ok: true, project: await renameProject(project, title) } as const;
    }),
  );
  registerIpc('dashboard:delete-project', (_event, payload) =>
    answerAction('delete project', async () => {
      const { path: projectDir } = await requireProject(payload);
      await assertNotInUse(projectDir, 'project');
      // Deletes the folder for good, not into the Trash. Without `force`, a failure throws here,
      // so that the project stays in the saved list and keeps its thumbnail.
      await rm(projectDir, { recursive: true });
      savedProjects.remove(projectDir);
      await forgetProjectThumbnail(projectDir);
      return { ok: true } as const;
    }),
  );
  registerIpc('dashboard:project-thumbnail', async (_event, payload) => {
    const answer = await answerAction('project thumbnail', async () => {
      // Doesn't use `requireProject`, because an unknown project simply has no picture.
      const project = await findProject(payload);
      return { path: project && (await getProjectThumbnail(project)) };
    });
    // An answer without a path is a failure, which the page sees as a missing thumbnail.
    return 'path' in answer ? answer : { path: null };
  });
}
