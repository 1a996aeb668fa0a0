import { stat } from 'node:fs/promises';
import path from 'node:path';
import { isJsonObject } from '#contracts/base/json';
import type { DashboardProjectEntry } from '#contracts/library/dashboard';
import { classifyBundle, PROJECT_FILE_NAME, readTextInFolder } from '../../editing/project-paths';

/** By the path of `project.json`. It holds transcripts and captions, too much to parse at every window focus. */
const storedNames = new Map<string, { version: string; name: string }>();

export async function readProjectFile(projectDir: string): Promise<Record<string, unknown>> {
  const project: unknown = JSON.parse(await readTextInFolder(projectDir, PROJECT_FILE_NAME));
  if (!isJsonObject(project)) throw new Error(`${PROJECT_FILE_NAME} holds no project.`);
  return project;
}

/** Empty for a project without a name, and for one that can't be read. */
async function readStoredName(projectDir: string, version: string): Promise<string> {
  const known = storedNames.get(projectDir);
  if (known?.version === version) return known.name;
  const { projectName } = await readProjectFile(projectDir).catch(() => ({ projectName: '' }));
  const name = typeof projectName === 'string' ? projectName.trim() : '';
  storedNames.set(projectDir, { version, name });
  return name;
}

/** Null for anything that no editor opens. */
export async function readDashboardProject(projectDir: string): Promise<DashboardProjectEntry | null> {
  const kind = await classifyBundle(projectDir);
  if (kind === null) return null;
  const fileNames = kind === 'recording' ? [PROJECT_FILE_NAME] : ['screenshot.png', 'manifest.json'];
  const files = [];
  // One after the other: a network drive that hangs holds a thread for each.
  for (const name of fileNames) files.push(await stat(path.join(projectDir, name)).catch(() => null));
  const changedAtMs = Math.max(...files.map((file) => file?.mtimeMs ?? 0));
  const storedName = kind === 'recording' && (await readStoredName(projectDir, `${changedAtMs} ${files[0]?.size}`));
  const title = storedName || path.parse(projectDir).name;
  return { path: projectDir, title, kind, updatedAtIso: new Date(changedAtMs).toISOString() };
}
