import type { CameraSegment } from '#contracts/capture/camera-bubble';
import { widenShortBox } from './block-metrics';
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
function placeCameraSegment(scale: TimelineScale, camera: CameraSegment): CameraPlacement | null {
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

/**
 * Returns the places of camera clips, which must be sorted by time. The camera of a short voiceover is widened like the
 * voiceover's own block, whether it is one clip or several that begin at cuts in the video.
 */
export function placeCameraSegments(
  scale: TimelineScale,
  cameras: readonly CameraSegment[],
): (CameraPlacement | null)[] {
  const placements = cameras.map((camera) => placeCameraSegment(scale, camera));
  const takes = new Map<string, CameraPlacement[]>();
  for (const [index, { voiceoverSegmentId: id }] of cameras.entries()) {
    const placement = placements[index];
    if (!id || !placement) continue;
    const clips = takes.get(id) ?? [];
    takes.set(id, clips);
    clips.push(placement);
  }
  for (const clips of takes.values()) {
    const [{ left }, last] = [clips[0]!.box, clips.at(-1)!.box];
    const width = last.left + last.width - left;
    const shown = widenShortBox({ left, width }, scale.contentWidth);
    const growth = (shown.width - width) / clips.length;
    for (const [index, clip] of clips.entries()) {
      clip.box = { left: clip.box.left + shown.left - left + index * growth, width: clip.box.width + growth };
    }
  }
  return placements;
}
