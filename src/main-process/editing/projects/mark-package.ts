import { isMac } from '../../platform';
import { runTool } from '../../programs/run-tool';

/** Value of the Finder's folder attribute with only the "bundle" flag set, in hexadecimal. */
const FINDER_INFO_HAS_BUNDLE_HEX = `${'00'.repeat(8)}2000${'00'.repeat(22)}`;

/** Makes the Finder show a folder as a single document. Errors are ignored, because the project works without it. */
export async function markDirectoryAsPackage(folder: string): Promise<void> {
  if (!isMac()) return;
  try {
    await runTool('xattr', ['-wx', 'com.apple.FinderInfo', FINDER_INFO_HAS_BUNDLE_HEX, folder]);
  } catch (error) {
    console.warn('[project] failed to mark bundle as a package:', error);
  }
}
