import { readdirSync, readlinkSync } from 'node:fs';

const DESCRIPTORS = '/proc/self/fd';

/** Whether `countOpenFiles` works here. Only Linux lists the open files of a process in this way. */
export const canCountOpenFiles = process.platform === 'linux';

/** Returns how many times this process has the file open. */
export function countOpenFiles(filePath: string): number {
  return readdirSync(DESCRIPTORS).filter((descriptor) => {
    try {
      return readlinkSync(`${DESCRIPTORS}/${descriptor}`) === filePath;
    } catch {
      return false;
    }
  }).length;
}
