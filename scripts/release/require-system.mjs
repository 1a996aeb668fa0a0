import { appendFileSync, readFileSync } from 'node:fs';
import * as plist from 'plist';

/** macOS 13 runs on Darwin 22, macOS 15 on Darwin 24 and macOS 26, which followed it, on Darwin 25. */
const darwinOf = (macVersion) => macVersion + (macVersion < 26 ? 9 : -1);

/**
 * Says in the update feed which system the packaged application needs, in the numbers of `os.release()`, with which
 * installed applications compare it. Without that, they install a release that their Mac can't open.
 */
export function requireSystem(feedFile, infoFile) {
  const { LSMinimumSystemVersion: version } = plist.parse(readFileSync(infoFile, 'utf8'));
  const major = Number.parseInt(version, 10);
  if (!(major >= 11)) throw new Error(`"${infoFile}" names no macOS from 11 on as LSMinimumSystemVersion: ${version}`);
  appendFileSync(feedFile, `minimumSystemVersion: ${darwinOf(major)}.0.0\n`);
}
