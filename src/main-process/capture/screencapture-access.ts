import { rm } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { nativeImage } from 'electron';
import { isMac } from '../platform';
import { runTool } from '../run-tool';

const TIME_LIMIT_MS = 10_000;
const GRANTED_LIFE_MS = 5 * 60 * 1000;
const BLOCKED_LIFE_MS = 2000;

let verdict = { isGranted: false, expiresAtMs: 0 };
let runningCheck: Promise<boolean> | null = null;

async function takeTestCapture(): Promise<boolean> {
  const file = path.join(os.tmpdir(), `lumarek-screencapture-preflight-${process.pid}-${Date.now()}.png`);
  try {
    await runTool('screencapture', ['-x', '-t', 'png', '-R', '0,0,2,2', file], { timeoutMs: TIME_LIMIT_MS });
    if (nativeImage.createFromPath(file).isEmpty()) throw new Error('The test capture is no readable picture.');
    return true;
  } catch (error) {
    console.warn('[permissions] screencapture preflight failed:', error);
    return false;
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
    verdict = { isGranted, expiresAtMs: Date.now() + (isGranted ? GRANTED_LIFE_MS : BLOCKED_LIFE_MS) };
    runningCheck = null;
    return isGranted;
  });
  return runningCheck;
}
