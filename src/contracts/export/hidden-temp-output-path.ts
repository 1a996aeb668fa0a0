import { findNameStart } from '../base/find-name-start';

const SUFFIX = '.exporting';

/** Builds the path of the hidden file in the destination folder that contains an unfinished export. */
export function buildHiddenTempOutputPath(finalPath: string): string {
  const nameStart = findNameStart(finalPath);
  const name = finalPath.slice(nameStart);
  return `${finalPath.slice(0, nameStart)}${name.startsWith('.') ? '' : '.'}${name}${SUFFIX}`;
}

/** Whether an unfinished export is in a hidden file of the destination folder, by its path. */
export const isHiddenTempOutputPath = (tempPath: string): boolean => tempPath.endsWith(SUFFIX);
