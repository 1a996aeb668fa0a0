/**
 * Manages the temporary files of exports. Their paths are stored on disk during a job, because the unfinished video is
 * a hidden file in a folder of the user, which no clean-up would search after a crash.
 */
import { rm } from 'node:fs/promises';
import path from 'node:path';
import { app } from 'electron';
import { isJsonObject } from '#contracts/base/json';
import type { ExportStartRequest } from '#contracts/export/export-job';
import { JsonListFile } from '../library/json-list-file';
import { findPresence } from '../library/presence';
import { isManagedWritePath } from '../shell/files/managed-paths';
import { getUncheckedVideoPath } from './cropped-video';
import type { ExportJobHandle } from './export-job';
import { listAssetPaths } from './media-in-use';

interface JobFiles {
  jobId: string;
  paths: string[];
}

const unfinishedJobs = new JsonListFile({
  getFilePath: () => path.join(app.getPath('userData'), 'unfinished-exports.json'),
  isItem: (value): value is JobFiles =>
    isJsonObject(value) && Array.isArray(value.paths) && value.paths.every((entry) => typeof entry === 'string'),
  readFailure: '[export] failed to read the unfinished exports:',
});

/**
 * Stores the files of running exports for a clean-up after a crash. Failures are only logged, because the export itself
 * is more important.
 */
function storeUnfinishedJobs(jobs: readonly JobFiles[]): void {
  try {
    unfinishedJobs.replace(jobs);
  } catch (error) {
    console.error('[export] failed to note the unfinished exports:', error);
  }
}

const getTempOutputSidecarPaths = (tempPath: string) => [
  `${tempPath}.video.tmp.mp4`,
  `${tempPath}.audio.tmp.m4a`,
  getUncheckedVideoPath(tempPath),
];

const listWorkingFiles = ({ outputTarget, manifestPath, assetManifest }: ExportStartRequest) => [
  ...getTempOutputSidecarPaths(outputTarget.tempPath),
  ...(manifestPath ? [manifestPath] : []),
  // Temporary assets of the export. They were checked with the request, so they are all in the folder for temporary
  // assets.
  ...new Set(listAssetPaths(assetManifest, ({ isTemporary }) => isTemporary === true)),
];

const deleteQuietly = (filePath: string) => rm(filePath, { force: true }).catch(() => {});

/** Deletes files. Returns those on a disk that was removed, since they will reappear with it. */
async function deleteAll(paths: readonly string[]): Promise<string[]> {
  const presences = await Promise.all(
    paths.map(async (filePath) => {
      await deleteQuietly(filePath);
      return findPresence(filePath);
    }),
  );
  return paths.filter((_path, index) => presences[index] === 'away');
}

export function rememberJobFiles({ id, request }: ExportJobHandle): void {
  const paths = [request.outputTarget.tempPath, ...listWorkingFiles(request)];
  storeUnfinishedJobs([...unfinishedJobs.items, { jobId: id, paths }]);
}

export async function deleteJobFiles({ id, request, snapshot }: ExportJobHandle): Promise<void> {
  const paths = listWorkingFiles(request);
  if (snapshot.status !== 'completed') paths.push(request.outputTarget.tempPath);
  const areManaged = await Promise.all(paths.map(isManagedWritePath));
  const left = await deleteAll(paths.filter((_path, index) => areManaged[index]));
  const others = unfinishedJobs.items.filter(({ jobId }) => jobId !== id);
  storeUnfinishedJobs(left.length > 0 ? [...others, { jobId: id, paths: left }] : others);
}

export async function discardRequest(request: ExportStartRequest): Promise<void> {
  await Promise.all(listWorkingFiles(request).map(deleteQuietly));
}

/** Deletes the files of exports that were interrupted in an earlier run. Call this before any export can start. */
export async function deleteInterruptedExportFiles(): Promise<void> {
  if (unfinishedJobs.items.length === 0) return;
  const jobs = await Promise.all(
    unfinishedJobs.items.map(async ({ jobId, paths }) => ({ jobId, paths: await deleteAll(paths) })),
  );
  storeUnfinishedJobs(jobs.filter(({ paths }) => paths.length > 0));
}
