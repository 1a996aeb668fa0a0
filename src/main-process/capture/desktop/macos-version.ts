import { isMac } from '../../platform';
import { runTool, runToolSync } from '../../programs/run-tool';

const TOOL = 'sw_vers';
const ARGUMENTS = ['-productVersion'];
const TIMEOUT_MS = 5000;

let majorVersion: number | null = null;

const parseMacOSMajorVersion = (text: string) => Number.parseInt(text, 10) || 0;

/** 0 off macOS, and when the system's answer is no version. */
export function getMacOSMajorVersion(): number {
  if (!isMac()) return 0;
  majorVersion ??= parseMacOSMajorVersion(runToolSync(TOOL, ARGUMENTS, { timeoutMs: TIMEOUT_MS }));
  return majorVersion;
}

/** Reads the version ahead of the first question, which would hold everything up. */
export async function warmMacOSMajorVersion(): Promise<void> {
  if (!isMac()) return;
  const text = await runTool(TOOL, ARGUMENTS, { timeoutMs: TIMEOUT_MS }).catch(() => null);
  if (text !== null) majorVersion ??= parseMacOSMajorVersion(text);
}
