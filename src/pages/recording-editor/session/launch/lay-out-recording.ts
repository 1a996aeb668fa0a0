/** Creates the first segments of a recording from the durations of its files. */
import type { CameraSegment } from '#contracts/capture/camera-bubble';
import type { RecordingLaunchData } from '#contracts/editing/editor-launch';
import type { VideoSegment } from '#contracts/project/video-segment';
import { clipSegmentFrom, listPauses } from '#render-model/timeline/timeline-time';
import { SHORTEST_CLIP_SECONDS } from '../../document/segment-edits';

const SHORTEST_SEGMENT_SECONDS = 0.001;
/**
 * Largest normal difference between the ends of the camera file and the screen file. A camera that ends earlier was
 * unplugged.
 */
const CAMERA_DIFFERENCE_SECONDS = 1;

/**
 * Splits a single file at its pauses. A recorder that is stopped during a pause runs on for a moment. That rest is too
 * short for a clip, so it gets none.
 */
function layOutPauses(duration: number, pauseMarks: readonly unknown[]): VideoSegment[] {
  const segments: VideoSegment[] = [];
  let startTime = 0;
  for (const endTime of [...listPauses(pauseMarks, duration - SHORTEST_CLIP_SECONDS), duration]) {
    if (endTime - startTime >= SHORTEST_SEGMENT_SECONDS) {
      segments.push({ id: crypto.randomUUID(), startTime, endTime, speed: 1 });
    }
    startTime = endTime;
  }
  return segments;
}

/** Creates one segment per file. A file that can't be played gets none, but still counts for `sourceIndex`. */
function layOutSources(durations: readonly number[]): VideoSegment[] {
  const segments: VideoSegment[] = [];
  for (const [sourceIndex, duration] of durations.entries()) {
    const isLeftover = segments.length > 0 && duration < SHORTEST_CLIP_SECONDS && sourceIndex === durations.length - 1;
    if (duration <= 0 || isLeftover) continue;
    const startTime: number = segments.at(-1)?.endTime ?? 0;
    segments.push({
      id: crypto.randomUUID(),
      startTime,
      endTime: startTime + duration,
      speed: 1,
      sourceIndex,
      sourceStartTime: 0,
      sourceEndTime: duration,
      sourceTimelineStartTime: startTime,
    });
  }
  return segments;
}

export const layOutVideo = (durations: readonly number[], pauseMarks: readonly unknown[]): VideoSegment[] =>
  durations.length === 1 ? layOutPauses(durations[0]!, pauseMarks) : layOutSources(durations);

type CameraTiming = Pick<RecordingLaunchData, 'cameraStartOffsetSeconds' | 'cameraPauseShiftsSeconds'>;

/** Creates one camera segment for each video segment, limited to the time that the camera file covers. */
export function layOutCamera(
  segments: readonly VideoSegment[],
  videoUrl: string,
  { cameraStartOffsetSeconds = 0, cameraPauseShiftsSeconds = [] }: CameraTiming,
  cameraSeconds = Infinity,
): CameraSegment[] {
  const parts = segments.flatMap((segment, index) => {
    const pauseCount = segment.sourceIndex ?? index;
    const offset = cameraStartOffsetSeconds + (cameraPauseShiftsSeconds[pauseCount - 1] ?? 0);
    const part = clipSegmentFrom(segment, offset);
    const id = `camera-${Date.now()}-${index}-${segment.id}`;
    return part ? [{ id, ...part, fileEndTime: offset + cameraSeconds }] : [];
  });
  const last = parts.at(-1);
  const wasUnplugged = last !== undefined && last.fileEndTime < last.endTime - CAMERA_DIFFERENCE_SECONDS;
  return parts
    .map(({ fileEndTime, ...part }) => {
      const endTime = wasUnplugged ? Math.min(part.endTime, fileEndTime) : part.endTime;
      return { ...part, endTime, videoUrl, originalStartTime: part.startTime, originalEndTime: endTime };
    })
    .filter(({ startTime, endTime }) => !wasUnplugged || endTime - startTime >= SHORTEST_CLIP_SECONDS);
}
