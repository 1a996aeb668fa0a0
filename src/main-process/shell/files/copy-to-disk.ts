import { constants } from 'node:fs';
import { copyFile, open, rm } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { isDiskFull } from '#contracts/base/is-disk-full';
import { isMac } from '../../platform';
import { runTool } from '../../programs/run-tool';
import { replaceFile } from './write-file-atomic';

const FLUSH_INTERVAL_MS = 50;

export async function flushToDisk(filePath: string): Promise<void> {
  const file = await open(filePath, 'r');
  try {
    await file.sync();
  } finally {
    await file.close();
  }
}

/**
 * Clones a file where the file system supports that, which takes neither time nor space. On macOS, Node's own copy
 * function never does so and would take minutes for a long video.
 */
export async function cloneOrCopy(sourcePath: string, filePath: string): Promise<void> {
  if (isMac()) {
    try {
      await runTool('/bin/cp', ['-c', sourcePath, filePath]);
      return;
    } catch (error) {
      if (isDiskFull(error)) throw error;
      await rm(filePath, { force: true });
    }
  }
  await copyFile(sourcePath, filePath, constants.COPYFILE_FICLONE | constants.COPYFILE_EXCL);
}

/**
 * Copies a file and waits until all of it is on the disk. A large file is flushed repeatedly during the copy, since the
 * disk would otherwise wait until the end.
 */
export async function copyToDisk(sourcePath: string, filePath: string): Promise<void> {
  const copying = cloneOrCopy(sourcePath, filePath).then(() => true);
  while (!(await Promise.race([copying, wait(FLUSH_INTERVAL_MS, false)]))) {
    await flushToDisk(filePath).catch((error) => {
      // Ignores a missing file, because the copy may not have started yet.
      if (error.code !== 'ENOENT') throw error;
    });
  }
  await flushToDisk(filePath);
}

/** Replaces a file by a copy of another, atomically. */
export const copyFileAtomic = (sourcePath: string, filePath: string): Promise<void> =>
  replaceFile(filePath, (temporaryPath) => copyToDisk(sourcePath, temporaryPath));
