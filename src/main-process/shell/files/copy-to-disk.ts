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
 * A clone, which costs neither time nor space, where the file system knows them. On macOS the runtime's own copy never is
 * one: that of a long video would take minutes.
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
 * Creates a copy, and ends when the disk holds all of it. A large file is flushed again and again while it is copied:
 * the disk would otherwise stand idle until the last byte is there.
 */
export async function copyToDisk(sourcePath: string, filePath: string): Promise<void> {
  const copying = cloneOrCopy(sourcePath, filePath).then(() => true);
  while (!(await Promise.race([copying, wait(FLUSH_INTERVAL_MS, false)]))) {
    await flushToDisk(filePath).catch((error) => {
      // The copy has yet to begin.
      if (error.code !== 'ENOENT') throw error;
    });
  }
  await flushToDisk(filePath);
}

/** Replaces a whole file by a copy of another. */
export const copyFileAtomic = (sourcePath: string, filePath: string): Promise<void> =>
  replaceFile(filePath, (temporaryPath) => copyToDisk(sourcePath, temporaryPath));
