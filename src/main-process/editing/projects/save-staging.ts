/** Keeps a list of unfinished saves on disk, so that the next start can clean up after a crash. */
import { lstat, rm, rmdir } from 'node:fs/promises';
import path from 'node:path';
import { app } from 'electron';
import { isJsonObject } from '#contracts/base/json';
import { createSerialQueue } from '#contracts/base/serial-queue';
import { writeFileAtomic } from '../../shell/files/write-file-atomic';
import { ASSETS_FOLDER_NAME, isLumarekProjectPath, PROJECT_FILE_NAME, readTextInFolder } from '../project-paths';
import { collectTexts, deleteFiles, isGeneratedAssetName } from './asset-names';

const stagingName = /^(\.save-staging-\d+|\.screenshot\.png\.tmp|manifest\.json\.tmp)$/;

const projectSaveStagingPaths = new Set<string>();
const enqueueWrite = createSerialQueue();

const getRegistryPath = () => path.join(app.getPath('userData'), 'project-save-staging.json');

const readJson = (filePath: string): Promise<unknown> =>
  readTextInFolder(path.dirname(filePath), path.basename(filePath))
    .then(JSON.parse)
    .catch(() => null);

const persistProjectSaveStagingRegistry = () =>
  enqueueWrite(() => writeFileAtomic(getRegistryPath(), JSON.stringify([...projectSaveStagingPaths]))).catch((error) =>
    console.warn('[project-save] Failed to persist staging registry:', error),
  );

export async function trackProjectSaveStaging(stagingPath: string): Promise<void> {
  if (projectSaveStagingPaths.has(path.resolve(stagingPath))) return;
  projectSaveStagingPaths.add(path.resolve(stagingPath));
  await persistProjectSaveStagingRegistry();
}

export async function untrackProjectSaveStaging(stagingPath: string): Promise<void> {
  if (projectSaveStagingPaths.delete(path.resolve(stagingPath))) await persistProjectSaveStagingRegistry();
}

/** Deletes the empty folders of a project whose first save has failed. A folder with files is kept. */
export async function removeEmptyBundle(projectDir: string): Promise<void> {
  for (const folder of [path.join(projectDir, ASSETS_FOLDER_NAME), projectDir]) await rmdir(folder).catch(() => {});
}

/** Deletes the new files of an interrupted save, which the project doesn't use. */
async function cleanUnreferencedGeneratedProjectAssets(projectDir: string): Promise<void> {
  const document = await readJson(path.join(projectDir, PROJECT_FILE_NAME));
  const assets = path.join(projectDir, ASSETS_FOLDER_NAME);
  if (!isJsonObject(document) || !(await lstat(assets)).isDirectory()) return;
  const referenced = new Set([...collectTexts(document)].map((text) => path.basename(text)));
  await deleteFiles(assets, (name) => isGeneratedAssetName(name) && !referenced.has(name));
}

/**
 * Whether an entry in the list of unfinished saves is one of our temporary folders. A damaged list must not delete
 * other files.
 */
const isStagingPath = (entry: unknown): entry is string =>
  typeof entry === 'string' &&
  path.isAbsolute(entry) &&
  isLumarekProjectPath(path.dirname(entry)) &&
  stagingName.test(path.basename(entry));

export async function sweepProjectSaveStaging(): Promise<void> {
  const registry = await readJson(getRegistryPath());
  if (Array.isArray(registry) && registry.length === 0) return;
  const leftovers = Array.isArray(registry) ? registry.filter(isStagingPath) : [];
  await Promise.allSettled(leftovers.map((leftover) => rm(leftover, { recursive: true, force: true })));
  const bundles = new Set(leftovers.map((leftover) => path.dirname(leftover)));
  await Promise.allSettled([...bundles].map(cleanUnreferencedGeneratedProjectAssets));
  // Removes project folders that an interrupted first save has left empty, because they would look like saved projects.
  await Promise.all([...bundles].map(removeEmptyBundle));
  projectSaveStagingPaths.clear();
  await persistProjectSaveStagingRegistry();
}
