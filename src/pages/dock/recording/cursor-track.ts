import type { CursorData, CursorPoint } from '#contracts/capture/cursor-data';
import { getPageBridge } from '#page-services/page-bridge';
import type { Dock } from '../dock-store';

export function addCursorPoints({ fields }: Dock, points: readonly CursorPoint[]): void {
  const [first] = points;
  if (fields.nativePaused || !first) return;
  fields.cursorPositions.push(...points);
  // Moves the marker of the pause to the first cursor position after it, since the cursor may have moved in between.
  if (fields.isTrackResumed && fields.sliceMarkers.length > 0) {
    fields.sliceMarkers[fields.sliceMarkers.length - 1] = first.timestamp / 1000;
  }
  fields.isTrackResumed = false;
}

/** Stops tracking the cursor, and adds the positions that weren't sent yet. */
export async function endCursorTrack(dock: Dock): Promise<void> {
  addCursorPoints(dock, await getPageBridge().stopCursorTracking());
}

/**
 * Returns the cursor data for the editor. For a page recording, whose start is only known at its end,
 * `videoStartedAtEpochMs` corrects the timestamps.
 */
export function describeCursorTrack({ fields }: Dock, videoStartedAtEpochMs?: number): CursorData {
  const { cursorPositions, captureRect, sliceMarkers, screenStartedAtEpochMs } = fields;
  const { width, height } = captureRect ?? window.screen;
  const size = { screenWidth: width, screenHeight: height };
  if (videoStartedAtEpochMs === undefined || screenStartedAtEpochMs === null) {
    return { positions: cursorPositions, ...size, sliceMarkers };
  }
  const shiftMs = screenStartedAtEpochMs - videoStartedAtEpochMs;
  const positions = cursorPositions.map((point) => ({ ...point, timestamp: point.timestamp + shiftMs }));
  return {
    positions: positions.filter(({ timestamp }) => timestamp >= 0),
    ...size,
    isInVideo: true,
    sliceMarkers: sliceMarkers.map((seconds) => seconds + shiftMs / 1000),
  };
}
