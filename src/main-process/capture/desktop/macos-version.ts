import { isMac } from '../../platform';
import { runTool, runToolSync } from '../../programs/run-tool';

const TOOL = 'sw_vers';
const ARGUMENTS = ['-productVersion'];
const TIMEOUT_MS = 5000;

let majorVersion: number | null = null;

const parseMacOSMajorVersion = (text: string) => Number.parseInt(text, 10) || 0;

/** Returns the major version of macOS, or 0 on other systems and if the version can't be read. */
export function getMacOSMajorVersion(): number {
  if (!isMac()) return 0;
  majorVersion ??= parseMacOSMajorVersion(runToolSync(TOOL, ARGUMENTS, { timeoutMs: TIMEOUT_MS }));
  return majorVersion;
}

/** Reads the version in advance, because the first synchronous read would block the main process. */
export async function warmMacOSMajorVersion(): Promise<void> {
  if (!isMac()) return;
  const text = await runTool(TOOL, ARGUMENTS, { timeoutMs: TIMEOUT_MS }).catch(() => null);
  if (text !== null) majorVersion ??= parseMacOSMajorVersion(text);
}
