import { setTimeout as wait } from 'node:timers/promises';
import { desktopCapturer } from 'electron';
import { isMac } from '../../platform';
import { hasHelper, runHelper } from '../../programs/helper-programs';

const HELPER = 'lumarek-screen-permission-helper';
const TIME_LIMIT_MS = 3000;
/** How long an answer to whether the screen may be recorded stays valid. The onboarding page asks every second. */
const PREFLIGHT_CACHE_TTL_MS = 1000;

let lastVerdict = { isGranted: false, atMs: Number.NEGATIVE_INFINITY };
let runningProbe: Promise<boolean | null> | null = null;

async function probe(): Promise<boolean | null> {
  try {
    const { stdout } = await runHelper(HELPER, [], { timeoutMs: TIME_LIMIT_MS });
    lastVerdict = { isGranted: stdout.trim() === 'granted', atMs: Date.now() };
    return lastVerdict.isGranted;
  } catch {
    return null;
  } finally {
    runningProbe = null;
  }
}

/**
 * Returns whether a newly started program may record the screen, or null if this can't be determined. A running process
 * only gets the status of its launch.
 */
export async function preflightScreenRecordingAccess(): Promise<boolean | null> {
  if (!isMac()) return null;
  if (Date.now() - lastVerdict.atMs < PREFLIGHT_CACHE_TTL_MS) return lastVerdict.isGranted;
  if (!runningProbe && !hasHelper(HELPER)) return null;
  runningProbe ??= probe();
  return runningProbe;
}

/**
 * Captures a tiny picture of the screen once. The system's settings only list applications that have tried to capture.
 */
export async function warmUpScreenRecordingTcc(): Promise<void> {
  if (!isMac()) return;
  const thumbnailSize = { width: 16, height: 16 };
  const capture = desktopCapturer.getSources({ types: ['screen'], thumbnailSize }).catch(() => {});
  await Promise.race([capture, wait(TIME_LIMIT_MS, undefined, { ref: false })]);
}
