import { stat } from 'node:fs/promises';
import path from 'node:path';
import { isJsonObject } from '#contracts/base/json';
import type { DashboardProjectEntry } from '#contracts/library/dashboard';
import { classifyBundle, PROJECT_FILE_NAME, readTextInFolder } from '../../editing/project-paths';

export async function readProjectFile(projectDir: string): Promise<Record<string, unknown>> {
  const project: unknown = JSON.parse(await readTextInFolder(projectDir, PROJECT_FILE_NAME));
  if (!isJsonObject(project)) throw new Error(`${PROJECT_FILE_NAME} holds no project.`);
  return project;
}

/** Null for anything that no editor opens. A project is called what its folder is called: a copy stores the old name. */
export async function readDashboardProject(projectDir: string): Promise<DashboardProjectEntry | null> {
  const kind = await classifyBundle(projectDir);
  if (kind === null) return null;
  const fileNames = kind === 'recording' ? [PROJECT_FILE_NAME] : ['screenshot.png', 'manifest.json'];
  const files = [];
  // One after the other: a network drive that hangs holds a thread for each.
  for (const name of fileNames) files.push(await stat(path.join(projectDir, name)).catch(() => null));
  const changedAtMs = Math.max(...files.map((file) => file?.mtimeMs ?? 0));
  return {
    path: projectDir,
    title: path.parse(projectDir).name.normalize(),
    kind,
    updatedAtIso: new Date(changedAtMs).toISOString(),
  };
}
