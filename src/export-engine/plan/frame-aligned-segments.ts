import type { VideoSegment } from '#contracts/project/video-segment';

/**
 * In frames. Keeps an end that lies on a frame from being rounded up: times of pictures count in whole microseconds, and
 * the errors of many cuts add up.
 */
const ROUNDING_ERROR = 0.001;

/** A segment with the whole frames that show it, counted without title cards. */
interface FrameAlignedSegment {
  segment: VideoSegment;
  segmentDuration: number;
  speed: number;
  startFrame: number;
  /** The first frame after it. */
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

/** The nearest segment that can spare a frame; of two as near, the longer and then the earlier one. */
const findDonor = (counts: readonly number[], index: number): number | null => {
  for (let distance = 1; distance < counts.length; distance++) {
    const [before, after] = [counts[index - distance] ?? 0, counts[index + distance] ?? 0];
    if (Math.max(before, after) > 1) return before >= after ? index - distance : index + distance;
  }
  return null;
};

/** Each end is rounded on its own from the start of the video, so no drift builds up. */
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

/** Gives each of the sorted segments at least one frame. Those without a length are left out. */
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
