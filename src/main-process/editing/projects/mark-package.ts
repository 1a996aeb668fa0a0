import { isMac } from '../../platform';
import { runTool } from '../../programs/run-tool';

/** The Finder's folder flags, with only the one for a bundle set. */
const FINDER_INFO_HAS_BUNDLE_HEX = `${'00'.repeat(8)}2000${'00'.repeat(22)}`;

/** Has the Finder show a folder as one document. The bundle can be opened without it. */
export async function markDirectoryAsPackage(folder: string): Promise<void> {
  if (!isMac()) return;
  try {
    await runTool('xattr', ['-wx', 'com.apple.FinderInfo', FINDER_INFO_HAS_BUNDLE_HEX, folder]);
  } catch (error) {
    console.warn('[project] failed to mark bundle as a package:', error);
  }
}
