import { getPageBridge } from '#page-services/page-bridge';
import type { Dock } from '../dock-store';
import type { RecordingPreflight, RecordingStartRequest } from '../recording-start';

/** Time in milliseconds after which permissions and devices must be checked again. */
const STALE_AFTER_MS = 15_000;

async function ask({ micId, windowId }: RecordingStartRequest): Promise<RecordingPreflight> {
  const bridge = getPageBridge();
  const [screenAccess, capabilities, nativeMics, micAccess, displayId] = await Promise.all([
    bridge.ensureScreenRecordingAccess(),
    micId === null ? null : bridge.getNativeCaptureCapabilities(),
    micId === null ? null : bridge.getNativeMicrophoneDevices(),
    micId === null ? null : bridge.ensureMicrophoneAccess(),
    windowId === undefined ? bridge.getDisplayId() : null,
  ]);
  const createdAtMs = performance.now();
  return {
    createdAtMs,
    micId,
    windowId: windowId ?? null,
    screenAccess,
    capabilities,
    nativeMics,
    micAccess,
    displayId,
  };
}

/** Checks permissions and devices during the countdown, to avoid a delay at the start. */
export function startRecordingPreflight({ fields }: Dock, request: RecordingStartRequest): void {
  const preflight = ask(request).catch((error) => {
    console.warn('Recording pre-flight failed; will retry inline at start:', error);
    return null;
  });
  fields.preflight = preflight;
}

/**
 * Returns the results of checking permissions and devices, or null if they are outdated or were made for another
 * request.
 */
export async function takeRecordingPreflight(
  { fields }: Dock,
  { micId, windowId }: RecordingStartRequest,
): Promise<RecordingPreflight | null> {
  const preflight = await fields.preflight;
  fields.preflight = null;
  if (!preflight || performance.now() - preflight.createdAtMs >= STALE_AFTER_MS) return null;
  return preflight.micId === micId && preflight.windowId === (windowId ?? null) ? preflight : null;
}
