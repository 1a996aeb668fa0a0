import type { NativeMicrophoneDevice } from '#contracts/capture/recording';
import { isMac } from '../../platform';
import { hasHelper, runHelper } from '../../programs/helper-programs';

/** Allows for slow machines, on which a helper that is ended too early would never list any microphone. */
const TIMEOUT_MS = 30_000;

async function listDevices(): Promise<NativeMicrophoneDevice[]> {
  if (!isMac() || !hasHelper('lumarek-microphone-devices')) return [];
  const { stdout, stderr } = await runHelper('lumarek-microphone-devices', [], { timeoutMs: TIMEOUT_MS });
  if (stderr.trim()) console.error(`[microphone-devices] ${stderr.trim()}`);
  const devices: unknown = JSON.parse(stdout);
  return Array.isArray(devices) ? devices : [];
}

let running: Promise<NativeMicrophoneDevice[]> | null = null;

/** Returns the microphones that the native recorder can use. Callers share a running request. */
export function getNativeMicrophoneDevices(): Promise<NativeMicrophoneDevice[]> {
  running ??= listDevices().finally(() => {
    running = null;
  });
  return running;
}
