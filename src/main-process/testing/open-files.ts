import { readdirSync, readlinkSync } from 'node:fs';

const DESCRIPTORS = '/proc/self/fd';

/** Not every system tells which files a process holds open. */
export const canCountOpenFiles = process.platform === 'linux';

/** How many times this process holds the file open. */
export function countOpenFiles(filePath: string): number {
  return readdirSync(DESCRIPTORS).filter((descriptor) => {
    try {
      return readlinkSync(`${DESCRIPTORS}/${descriptor}`) === filePath;
    } catch {
      return false;
    }
  }).length;
}
