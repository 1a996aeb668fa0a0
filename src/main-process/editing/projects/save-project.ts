import { readFile, rename, rm, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { isJsonObject } from '#contracts/base/json';
import { createSerialQueue } from '#contracts/base/serial-queue';
import type { ProjectFileOperation, SavedProject } from '#contracts/editing/project-bundle';
import { services } from '../../services';
import { flushToDisk } from '../../shell/files/copy-to-disk';
import { assertManagedReadPath } from '../../shell/files/managed-paths';
import { copyPathToTempAsset } from '../../shell/files/temporary-assets';
import {
  assertAbsolutePath,
  assertArrayBufferLike,
  assertNonEmptyString,
  assertSessionFileName,
} from '../../shell/ipc/argument-validators';
import { derivedMediaManager } from '../media/derived-media';
import {
  ASSETS_FOLDER_NAME,
  isFile,
  isLumarekProjectPath,
  PROJECT_FILE_NAME,
  readTextInFolder,
} from '../project-paths';
import { listEditorsOf } from '../recording-editor';
import { isLumarekTemporaryPath } from '../recovery/owned-paths';
import { getOwnEditsOfPage, keepOwnEditsOfPage } from '../recovery/page-sessions';
import { collectTexts, createGenerationPrefix, deleteFiles, listFileNames, replaceAssetNames } from './asset-names';
import { markDirectoryAsPackage } from './mark-package';
import { askToReplaceNewerWork } from './project-dialogs';
import { noteProjectPlace } from './project-places';
import { StagingArea } from './staging-area';

/**
 * Runs one save after another: if two pages save into one project, each would delete the other's new files as
 * unreferenced.
 */
const enqueueCommit = createSerialQueue();

/** Start time of the save that each project contains, by the project's path. */
const saveStartsMs = new Map<string, number>();

const fieldsOf = (value: unknown) => (isJsonObject(value) ? value : {});
const itemsOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

function parseDocument(projectJson: unknown): Record<string, unknown> {
  const document: unknown = JSON.parse(assertNonEmptyString(projectJson, 'projectJson'));
  if (!isJsonObject(document) || document.version !== 1) throw new Error('Invalid project manifest.');
  return document;
}

const readOperations = (operations: unknown, label: string): Promise<ProjectFileOperation[]> =>
  Promise.all(
    itemsOf(operations).map(async (operation) => {
      const { src, dest } = fieldsOf(operation);
      const name = assertSessionFileName(dest, `${label}.dest`);
      return { dest: name, src: await assertManagedReadPath(assertAbsolutePath(src, `${label}.src`), `${label}.src`) };
    }),
  );

/** Collects the files of a save in a hidden folder of the project. Returns their final names by the requested ones. */
async function stageFiles(staging: StagingArea, operations: ProjectFileOperation[], prefix: string) {
  const written = (await listFileNames(staging.folder)).filter((name) => !name.endsWith('.tmp'));
  const finalNames = new Map<string, string>();
  for (const name of written) {
    await rename(path.join(staging.folder, name), path.join(staging.folder, prefix + name));
    finalNames.set(name, prefix + name);
  }
  for (const { src, dest } of operations) {
    const isInBundle = path.dirname(src) === staging.assetsFolder;
    if (!isInBundle) await staging.copy(src, prefix + dest);
    finalNames.set(dest, isInBundle ? path.basename(src) : prefix + dest);
  }
  return finalNames;
}

/**
 * Copies assets that the page may still need, for instance for Undo, but that this save would delete or leave in
 * another project. `uncopiedNames` are files for which there is no room outside the bundle.
 */
async function copyRetainedAssets(
  staging: StagingArea,
  retainedPaths: unknown,
  operations: ProjectFileOperation[],
  referenced: Set<string>,
) {
  const savedPaths = new Set(operations.map(({ src }) => src));
  const movedPaths: Record<string, string> = {};
  const uncopiedNames = new Set<string>();
  for (const retained of itemsOf(retainedPaths)) {
    const retainedPath = assertAbsolutePath(retained, 'retainedPaths');
    const realPath = await assertManagedReadPath(retainedPath, 'retainedPaths').catch(() => '');
    const folder = path.dirname(realPath);
    const isAsset = path.basename(folder) === ASSETS_FOLDER_NAME && isLumarekProjectPath(path.dirname(folder));
    const isInBundle = folder === staging.assetsFolder;
    const isSaved = isInBundle ? referenced.has(path.basename(realPath)) : savedPaths.has(realPath);
    if (!isAsset || isSaved || !(await isFile(realPath))) continue;
    const copyPath = await copyPathToTempAsset(realPath).catch((error) => {
      // Continues without copying a file that Undo may need. If the system disk is full, the user may be saving to
      // another disk to rescue the work.
      console.warn(`[project-save] "${realPath}" stays in its project only:`, error);
      if (isInBundle) uncopiedNames.add(path.basename(realPath));
    });
    if (copyPath) movedPaths[retainedPath] = copyPath;
  }
  return { movedPaths, uncopiedNames };
}

/** Replaces the project's main file in the last step of a save. Until then, the project is completely the old one. */
async function replaceDocument(staging: StagingArea, document: unknown, prefix: string): Promise<void> {
  const documentPath = path.join(staging.projectDir, PROJECT_FILE_NAME);
  const temporaryPath = `${documentPath}.tmp`;
  const isNew = (name: string) => name.startsWith(prefix);
  try {
    for (const name of (await listFileNames(staging.folder)).filter(isNew)) {
      await rename(path.join(staging.folder, name), path.join(staging.assetsFolder, name));
    }
    // Ignores errors, because some file systems can't flush folders.
    await flushToDisk(staging.assetsFolder).catch(() => {});
    const text = JSON.stringify(document);
    await rm(temporaryPath, { force: true });
    await writeFile(temporaryPath, text, { flag: 'wx', flush: true });
    if ((await readFile(temporaryPath, 'utf8')) !== text) throw new Error(`"${temporaryPath}" was not written whole.`);
    await rename(temporaryPath, documentPath);
  } catch (error) {
    await Promise.allSettled([rm(temporaryPath, { force: true }), deleteFiles(staging.assetsFolder, isNew)]);
    throw error;
  }
}

/** Deletes temporary files that are now in the project, except those that an export or unsaved work needs. */
async function deleteTemporarySources(operations: ProjectFileOperation[]): Promise<void> {
  const leasedPaths = services.editorRecovery.getLeasedPaths();
  const unneeded = operations.filter(
    ({ src }) => isLumarekTemporaryPath(src) && !leasedPaths.has(src) && !services.exports.isBeingExported(src),
  );
  await Promise.allSettled(unneeded.map(({ src }) => rm(src)));
}

/**
 * Returns when the project was last saved, or an empty text if unknown. Returns null if the file can't be read, for
 * instance during a sync.
 */
async function readSavedAt(projectDir: string): Promise<string | null> {
  try {
    const { savedAt } = fieldsOf(JSON.parse(await readTextInFolder(projectDir, PROJECT_FILE_NAME)));
    return typeof savedAt === 'string' ? savedAt : '';
  } catch {
    return null;
  }
}

/** Whether the project was saved elsewhere since the page read it. The editor's own saves don't count. */
const isSavedElsewhere = (savedAt: string | null, knownSavedAt: unknown, pageId: number): boolean =>
  savedAt !== null &&
  typeof knownSavedAt === 'string' &&
  savedAt !== knownSavedAt &&
  !getOwnEditsOfPage(pageId).includes(savedAt);

/** Saves a project. Returns null if the user keeps newer changes from elsewhere. */
export async function saveProject(pageId: number, request: unknown): Promise<SavedProject | null> {
  const startMs = performance.now();
  const fields = fieldsOf(request);
  const staging = await StagingArea.locate(fields.projectDir, pageId);
  const requested = parseDocument(fields.projectJson);
  const replacedSavedAt = await readSavedAt(staging.projectDir);
  const isNewer = isSavedElsewhere(replacedSavedAt, fields.knownSavedAt, pageId);
  if (isNewer && !(await askToReplaceNewerWork(staging.projectDir))) return null;
  const videos = await readOperations(fields.videoSourceOps, 'videoSourceOps');
  const operations = [...videos, ...(await readOperations(fields.assetFileOps, 'assetFileOps'))];

  await staging.prepare();
  // Marks the folder for the Finder in parallel, because that takes as long as the rest of a small save.
  const marking = markDirectoryAsPackage(staging.projectDir);
  const prefix = createGenerationPrefix();
  const finalNames = await stageFiles(staging, operations, prefix);
  const document = replaceAssetNames(requested, finalNames);
  const referenced = collectTexts(document);
  const { movedPaths, uncopiedNames } = await copyRetainedAssets(staging, fields.retainedPaths, operations, referenced);
  // Keeps old files of the project that an export, another editor or unsaved work still reads. A later save deletes
  // them.
  const hasOtherEditor = (await listEditorsOf(staging.projectDir)).some(({ webContents }) => webContents.id !== pageId);
  const isStillNeeded =
    hasOtherEditor ||
    services.exports.isExportPreparedByPage(pageId) ||
    (await services.editorRecovery.isNeededByOthers(pageId, staging.projectDir));
  const isUnwanted = (name: string) =>
    !isStillNeeded &&
    !referenced.has(name) &&
    !uncopiedNames.has(name) &&
    !services.exports.isBeingExported(path.join(staging.assetsFolder, name));
  // Stores both the old and the new save time as this editor's own. After a crash during the write, the file may
  // contain either of them.
  const ownTimes = [replacedSavedAt, requested.savedAt].filter((savedAt) => typeof savedAt === 'string');
  await enqueueCommit(async () => {
    // Drops the save of a crashed page if the reopened editor has saved since. Copying a long video can take minutes.
    if (startMs < (saveStartsMs.get(staging.projectDir) ?? 0)) {
      await staging.remove();
      throw new Error(`"${staging.projectDir}" contains a later save.`);
    }
    await keepOwnEditsOfPage(pageId, ownTimes);
    await replaceDocument(staging, document, prefix);
    saveStartsMs.set(staging.projectDir, startMs);
    await deleteFiles(staging.assetsFolder, isUnwanted);
  });

  noteProjectPlace(requested.projectId, staging.projectDir);
  await marking;
  try {
    services.savedProjects.record(staging.projectDir);
  } catch (error) {
    console.warn('[project-save] the project is saved, but the library could not list it:', error);
  }
  if (fields.isCopy !== true) await deleteTemporarySources(operations);
  await staging.remove().catch(() => {});

  const assetPathsByDest = Object.fromEntries(
    [...finalNames].map(([dest, name]) => [dest, path.join(staging.assetsFolder, name)]),
  );
  const videoSourcePaths = videos.map(({ dest }) => assetPathsByDest[dest]!);
  await derivedMediaManager.retainForSavedSources(videoSourcePaths);
  return { success: true, videoSourcePaths, assetPathsByDest, movedPaths };
}

export async function saveProjectAsset(pageId: number, request: unknown): Promise<void> {
  const { projectDir, filename, data } = fieldsOf(request);
  const staging = await StagingArea.locate(projectDir, pageId);
  const fileName = assertSessionFileName(filename, 'filename');
  const content = new Uint8Array(assertArrayBufferLike(data, 'data'));
  await staging.prepare();
  await staging.write(fileName, content);
}

export async function abortProjectSave(pageId: number, projectDir: unknown): Promise<void> {
  await (await StagingArea.locate(projectDir, pageId)).abort();
}
