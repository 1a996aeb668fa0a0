import { getPageBridge } from '#page-services/page-bridge';
import { quietly } from '../quietly';
import type { RecordingStartRequest } from '../recording-start';

/** Starts to track the cursor, and keeps the overlay of a recorded area visible. */
export async function startCompanions(
  { cursorRect, lockAreaOverlay }: RecordingStartRequest,
  startedAtEpochMs?: number,
): Promise<void> {
  const bridge = getPageBridge();
  await bridge.startCursorTracking(cursorRect, startedAtEpochMs);
  if (lockAreaOverlay) await bridge.lockAreaOverlay();
}

/** Stops the cursor tracking and unlocks the overlay after a failed start. */
export async function stopCompanions({ lockAreaOverlay }: RecordingStartRequest): Promise<void> {
  const bridge = getPageBridge();
  await Promise.all([quietly(bridge.stopCursorTracking()), lockAreaOverlay && quietly(bridge.unlockAreaOverlay())]);
}
