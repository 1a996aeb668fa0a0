import { constants } from 'node:fs';
import { copyFile, open } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';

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
 * Creates a copy, and ends when the disk holds all of it. A large file is flushed again and again while it is copied:
 * the disk would otherwise stand idle until the last byte is there.
 */
export async function copyToDisk(sourcePath: string, filePath: string): Promise<void> {
  const copying = copyFile(sourcePath, filePath, constants.COPYFILE_FICLONE | constants.COPYFILE_EXCL).then(() => true);
  while (!(await Promise.race([copying, wait(FLUSH_INTERVAL_MS, false)]))) {
    await flushToDisk(filePath).catch((error) => {
      // The copy has yet to begin.
      if (error.code !== 'ENOENT') throw error;
    });
  }
  await flushToDisk(filePath);
}
