import { getPageBridge } from '#page-services/page-bridge';
import { quietly } from '../quietly';
import type { RecordingStartRequest } from '../recording-start';

/**
 * What goes along with every recording: the cursor's track and, for an area, its overlay, which stays up and lets clicks
 * through.
 */
export async function startCompanions(
  { cursorRect, lockAreaOverlay }: RecordingStartRequest,
  startedAtEpochMs?: number,
): Promise<void> {
  const bridge = getPageBridge();
  await bridge.startCursorTracking(cursorRect, startedAtEpochMs);
  if (lockAreaOverlay) await bridge.lockAreaOverlay();
}

/** For a start that has failed, however far it came. */
export async function stopCompanions({ lockAreaOverlay }: RecordingStartRequest): Promise<void> {
  const bridge = getPageBridge();
  await Promise.all([quietly(bridge.stopCursorTracking()), lockAreaOverlay && quietly(bridge.unlockAreaOverlay())]);
}
