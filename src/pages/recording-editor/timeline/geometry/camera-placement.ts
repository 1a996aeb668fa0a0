import type { CameraSegment } from '#contracts/capture/camera-bubble';
import type { PlacedSegment } from './timeline-layout';
import { type Box, getLiveSegmentPosition, positionToBox, type TimelineScale, videoRangeToBox } from './timeline-scale';

const NEAR_SECONDS = 0.01;

interface CameraPlacement {
  box: Box;
  seconds: number;
  /** Position before the current trim of the segment. */
  ghost: Box | null;
}

const holds = ({ segment }: PlacedSegment, camera: CameraSegment) =>
  segment.startTime - NEAR_SECONDS <= camera.startTime && camera.endTime <= segment.endTime + NEAR_SECONDS;

/** Returns the place of a camera clip, which follows a trim of its segment. Null if nothing would remain of it. */
export function placeCameraSegment(scale: TimelineScale, camera: CameraSegment): CameraPlacement | null {
  const { trim } = scale;
  if (!trim || !holds(trim.placed, camera)) {
    return { box: videoRangeToBox(scale, camera), seconds: camera.endTime - camera.startTime, ghost: null };
  }
  const { placed } = trim;
  const startTime = Math.max(camera.originalStartTime, trim.startTime);
  const seconds = Math.min(camera.originalEndTime, trim.endTime) - startTime;
  if (seconds <= 0) return null;
  const start = getLiveSegmentPosition(scale, placed).start + (startTime - trim.startTime) / placed.speed;
  return {
    box: positionToBox(scale, { start, end: start + seconds / placed.speed }, true),
    seconds,
    ghost: positionToBox(scale, placed),
  };
}
