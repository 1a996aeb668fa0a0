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

/**
 * Reads a project's name and kind from its folder, or returns null if no editor can open it. The folder's name is used,
 * because a copied project still contains the old one.
 */
export async function readDashboardProject(projectDir: string): Promise<DashboardProjectEntry | null> {
  const kind = await classifyBundle(projectDir);
  if (kind === null) return null;
  const fileNames = kind === 'recording' ? [PROJECT_FILE_NAME] : ['screenshot.png', 'manifest.json'];
  const files = [];
  // Reads the files one after another, because a network drive that doesn't answer blocks a thread for each.
  for (const name of fileNames) files.push(await stat(path.join(projectDir, name)).catch(() => null));
  const changedAtMs = Math.max(...files.map((file) => file?.mtimeMs ?? 0));
  return {
    path: projectDir,
    title: path.parse(projectDir).name.normalize(),
    kind,
    updatedAtIso: new Date(changedAtMs).toISOString(),
  };
}
