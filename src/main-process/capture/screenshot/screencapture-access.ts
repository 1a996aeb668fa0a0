import type { ExecFileException } from 'node:child_process';
import { rm } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { isMac } from '../../platform';
import { assertReadablePngFile } from '../../png-file';
import { regionArguments, runScreencapture } from './screencapture';

const TIME_LIMIT_MS = 10_000;
const GRANTED_LIFE_MS = 5 * 60 * 1000;
const BLOCKED_LIFE_MS = 2000;

let verdict = { isGranted: false, expiresAtMs: 0 };
let runningCheck: Promise<boolean> | null = null;

function remember(isGranted: boolean): void {
  verdict = { isGranted, expiresAtMs: Date.now() + (isGranted ? GRANTED_LIFE_MS : BLOCKED_LIFE_MS) };
}

/** The last capture or check has worked, however long ago. */
export const hadScreencaptureAccess = () => verdict.isGranted;

/** To be called after any capture that has worked: it proves as much as a test capture, and saves the next one. */
export const confirmScreencaptureAccess = () => remember(true);

/** To be called after a capture that has failed: the next question for the permission is answered by a new test. */
export function doubtScreencaptureAccess(): void {
  verdict.expiresAtMs = 0;
}

async function takeTestCapture(): Promise<boolean> {
  const file = path.join(os.tmpdir(), `lumarek-screencapture-preflight-${process.pid}-${Date.now()}.png`);
  try {
    const target = regionArguments({ x: 0, y: 0, width: 2, height: 2 });
    await runScreencapture(target, file, { timeoutMs: TIME_LIMIT_MS });
    await assertReadablePngFile(file, 'Screen Recording preflight');
    return true;
  } catch (error) {
    console.warn('[permissions] screencapture preflight failed:', error);
    // A refusal comes at once. A capture that was ended, as on a machine too busy to take it in time, tells nothing.
    return Boolean((error as ExecFileException).signal);
  } finally {
    await rm(file, { force: true });
  }
}

/**
 * Whether a real capture of the screen works now. The system may say that it is allowed while it gives no picture: a
 * permission can lapse between two uses of the application.
 */
export async function validateScreencaptureAccess(): Promise<boolean> {
  if (!isMac()) return true;
  if (Date.now() < verdict.expiresAtMs) return verdict.isGranted;
  runningCheck ??= takeTestCapture().then((isGranted) => {
    remember(isGranted);
    runningCheck = null;
    return isGranted;
  });
  return runningCheck;
}
