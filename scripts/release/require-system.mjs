import { appendFileSync, readFileSync } from 'node:fs';
import * as plist from 'plist';

/**
 * Converts a macOS version into its Darwin version: 13 is Darwin 22, 15 is Darwin 24, and 26, which followed it, is
 * Darwin 25.
 */
const darwinOf = (macVersion) => macVersion + (macVersion < 26 ? 9 : -1);

/**
 * Adds the minimum system version to the update feed, in the format of `os.release()`, which installed applications
 * compare. Without it, they would install a release that their Mac can't open.
 */
export function requireSystem(feedFile, infoFile) {
  const { LSMinimumSystemVersion: version } = plist.parse(readFileSync(infoFile, 'utf8'));
  const major = Number.parseInt(version, 10);
  if (!(major >= 11)) throw new Error(`"${infoFile}" names no macOS from 11 on as LSMinimumSystemVersion: ${version}`);
  appendFileSync(feedFile, `minimumSystemVersion: ${darwinOf(major)}.0.0\n`);
}
