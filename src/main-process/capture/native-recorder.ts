/*
 * Keeps the recorder's shared state, namely who hears its status and which major version of macOS
 * runs, and forwards status events to the dock window. The version stays null until the warm-up
 * has finished, and off macOS for good.
 */
import type { SCKStatusEvent } from '#contracts/recording';
import { appWindows, isLiveWindow } from '../app-state';
import { isMac } from '../platform';
import { runTool } from '../run-tool';
import { sendToPage } from '../shell/register-ipc';

type StatusCallback = (status: string, message?: string) => void;

/** Hears what the native screen recorder reports. */
export let statusCallback: StatusCallback | null = null;

/** The recorder chooses its way to capture by the version of the system. */
export let macOSMajorVersion: number | null = null;

export function setSCKStatusCallback(callback: StatusCallback): void {
  statusCallback = callback;
}

export function broadcastSCKStatus(status: SCKStatusEvent['status'], message?: string): void {
  const { dock } = appWindows;
  // Without a message the key is left out of the event altogether, while an empty message is still
  // sent.
  if (isLiveWindow(dock))
    sendToPage(dock.webContents, 'sck:status', { status, ...(message !== undefined && { message }) });
}

export async function warmMacOSMajorVersion(): Promise<void> {
  if (!isMac()) return;
  const version = await runTool('sw_vers', ['-productVersion'], { timeoutMs: 5000 });
  // Parsing stops at the first dot, so "14.5" gives 14. Output that doesn't start with a number
  // gives NaN, not null.
  macOSMajorVersion = Number.parseInt(version, 10);
}
