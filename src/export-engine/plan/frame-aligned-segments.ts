import type { VideoSegment } from '#contracts/project/video-segment';

/**
 * Tolerance in frames, so that an end exactly on a frame isn't rounded up. Timestamps are in whole microseconds, and
 * the errors of many cuts add up.
 */
const ROUNDING_ERROR = 0.001;

/** A segment and the output frames that show it, counted without title cards. */
interface FrameAlignedSegment {
  segment: VideoSegment;
  segmentDuration: number;
  speed: number;
  startFrame: number;
  /** Index of the first frame after the segment. */
  endFrame: number;
  frameCount: number;
  timelineStart: number;
  timelineEnd: number;
  timelineDuration: number;
}

export interface FrameAlignment {
  frameAlignedSegments: FrameAlignedSegment[];
  totalFrames: number;
  outputTimelineDuration: number;
}

const speedOf = ({ speed }: VideoSegment): number => speed || 1;

export const isPlayable = (segment: VideoSegment): boolean =>
  segment.endTime - segment.startTime > 0 && speedOf(segment) > 0;

/** Finds the nearest segment that can give a frame to the segment at `index`, which has none. */
const findDonor = (counts: readonly number[], index: number): number | null => {
  for (let distance = 1; distance < counts.length; distance++) {
    const [before, after] = [counts[index - distance] ?? 0, counts[index + distance] ?? 0];
    if (Math.max(before, after) > 1) return before >= after ? index - distance : index + distance;
  }
  return null;
};

/** Rounds the time of each segment's end, so that rounding errors don't add up. */
const countFrames = (segments: readonly VideoSegment[], fps: number): number[] => {
  let seconds = 0;
  let frames = 0;
  const counts = segments.map((segment) => {
    seconds += (segment.endTime - segment.startTime) / speedOf(segment);
    const count = Math.max(0, Math.ceil(seconds * fps - ROUNDING_ERROR) - frames);
    frames += count;
    return count;
  });
  let added = 0;
  for (const index of counts.keys()) {
    if (counts[index]! > 0) continue;
    const donor = findDonor(counts, index);
    if (donor === null) added++;
    else counts[donor]!--;
    counts[index] = 1;
  }
  if (added > 0) {
    console.warn(`[video-encoder] Added ${added} frame(s) to preserve ultra-short segments during frame quantization.`);
  }
  return counts;
};

/** Assigns frames to the sorted segments, at least one to each. Segments without a length are left out. */
export const planFrameAlignedSegments = (sortedSegments: readonly VideoSegment[], fps: number): FrameAlignment => {
  const segments = sortedSegments.filter(isPlayable);
  let totalFrames = 0;
  const frameAlignedSegments = countFrames(segments, fps).map((frameCount, index) => {
    const segment = segments[index]!;
    const startFrame = totalFrames;
    totalFrames += frameCount;
    return {
      segment,
      segmentDuration: segment.endTime - segment.startTime,
      speed: speedOf(segment),
      startFrame,
      endFrame: totalFrames,
      frameCount,
      timelineStart: startFrame / fps,
      timelineEnd: totalFrames / fps,
      timelineDuration: frameCount / fps,
    };
  });
  return { frameAlignedSegments, totalFrames, outputTimelineDuration: totalFrames / fps };
};
