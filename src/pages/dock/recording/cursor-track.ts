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

export function describeCursorTrack({ fields }: Dock): CursorData {
  const { cursorPositions, captureRect, sliceMarkers } = fields;
  const { width, height } = captureRect ?? window.screen;
  return { positions: cursorPositions, screenWidth: width, screenHeight: height, sliceMarkers };
}
