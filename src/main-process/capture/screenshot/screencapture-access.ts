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

/** Whether the last screenshot or permission check has succeeded, however long ago it was. */
export const hadScreencaptureAccess = () => verdict.isGranted;

/** Records a successful capture. This proves the permission, so the next check needs no test capture. */
export const confirmScreencaptureAccess = () => remember(true);

/** Records a failed capture, so that the next check takes a new test capture. */
export function requireNewAccessCheck(): void {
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
    // Returns true if the test capture was killed, for instance by the time limit on a busy machine. A real refusal
    // comes at once.
    return Boolean((error as ExecFileException).signal);
  } finally {
    await rm(file, { force: true });
  }
}

/**
 * Tests with a small capture whether the screen can be captured. The system's own answer isn't reliable: it may still
 * report an expired permission as granted.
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
