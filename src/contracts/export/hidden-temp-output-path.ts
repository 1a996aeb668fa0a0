import { findNameStart } from '../base/find-name-start';

const SUFFIX = '.exporting';

/** The hidden file beside an export's final path that holds the export until it is complete. */
export function buildHiddenTempOutputPath(finalPath: string): string {
  const nameStart = findNameStart(finalPath);
  const name = finalPath.slice(nameStart);
  return `${finalPath.slice(0, nameStart)}${name.startsWith('.') ? '' : '.'}${name}${SUFFIX}`;
}

/** False for the export of a share, which is written to a folder of the application's own. */
export const isHiddenTempOutputPath = (tempPath: string): boolean => tempPath.endsWith(SUFFIX);
