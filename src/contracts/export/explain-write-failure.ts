import { findNameStart } from '../base/find-name-start';
import { isDiskFull } from '../base/is-disk-full';

/**
 * Explains in plain words why an export's temporary file couldn't be written. Other messages are returned unchanged.
 */
export function explainWriteFailure(message: string, tempPath: string): string {
  const folder = tempPath.slice(0, findNameStart(tempPath) - 1);
  if (isDiskFull(message)) {
    return `There is not enough room on the disk for the export in "${folder}".`;
  }
  const isRefused = /^(EACCES|EROFS|EPERM)/.test(message) && message.includes(tempPath);
  return isRefused ? `The folder "${folder}" can't be written to.` : message;
}
