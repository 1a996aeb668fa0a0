/*
 * Runs the clean-up of export files on real files in a temporary folder. It checks that a video
 * which can't be reached stays noted until a later call can delete it.
 */
import { existsSync, mkdirSync, renameSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';
import { registerOutputPath } from '../shell/files/managed-folders';
import { app } from '../testing/electron-double';
import { temporaryFolder } from '../testing/temporary-folder';
import type { ExportJobHandle } from './export-job';
import { deleteInterruptedExportFiles, deleteJobFiles, rememberJobFiles } from './job-files';

test('an unfinished video on a disk that was taken out is deleted once the disk is back', async () => {
  const folder = temporaryFolder();
  app.paths.userData = folder;
  const [disk, drawer] = [path.join(folder, 'disk'), path.join(folder, 'drawer')];
  const tempPath = path.join(disk, '.Demo.mp4.exporting');
  mkdirSync(disk);
  writeFileSync(tempPath, 'half a video');
  // deleteJobFiles skips paths that aren't managed and wouldn't note them again.
  await registerOutputPath(tempPath);
  const outputTarget = { kind: 'file', tempPath, finalPath: path.join(disk, 'Demo.mp4') };
  const request = { outputTarget, manifestPath: null, assetManifest: null };
  // With any status but 'completed', deleteJobFiles also deletes tempPath itself.
  const job = { id: 'job', request, snapshot: { status: 'failed' } } as unknown as ExportJobHandle;

  rememberJobFiles(job);
  renameSync(disk, drawer);
  await deleteJobFiles(job);
  // The disk is still away, so this call must keep the stored entry, or the last call would have
  // nothing to delete.
  await deleteInterruptedExportFiles();
  renameSync(drawer, disk);
  expect(existsSync(tempPath)).toBe(true);
  await deleteInterruptedExportFiles();
  expect(existsSync(tempPath)).toBe(false);
});
