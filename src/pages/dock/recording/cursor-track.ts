import type { CursorData, CursorPoint } from '#contracts/capture/cursor-data';
import { getPageBridge } from '#page-services/page-bridge';
import type { Dock } from '../dock-store';

export function addCursorPoints({ fields }: Dock, points: readonly CursorPoint[]): void {
  const [first] = points;
  if (fields.nativePaused || !first) return;
  fields.cursorPositions.push(...points);
  // Where the cursor jumps while nobody records, the track must be cut to the sample.
  if (fields.isTrackResumed && fields.sliceMarkers.length > 0) {
    fields.sliceMarkers[fields.sliceMarkers.length - 1] = first.timestamp / 1000;
  }
  fields.isTrackResumed = false;
}

/** What the tracker still held belongs to the track, too. */
export async function endCursorTrack(dock: Dock): Promise<void> {
  addCursorPoints(dock, await getPageBridge().stopCursorTracking());
}

/**
 * The system's recorder has told in time when its video begins, and leaves the cursor out of it. That of the page's own is
 * only known at its end.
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
