import type { RecordingTime, SourceTime, VideoTime } from '../base/time-axes';

/** A kept part of a recording. Segments play in the order of their start times. */
export interface VideoSegment {
  id: string;
  startTime: VideoTime;
  endTime: VideoTime;
  /** Playback rate; 0 or absent means 1. */
  speed?: number;
  /** Which source video it reads; absent means the first. */
  sourceIndex?: number;
  /** The range read from the source; absent means the segment's own times. */
  sourceStartTime?: SourceTime;
  sourceEndTime?: SourceTime;
  /** Where its content begins in the recording; absent means `startTime`. */
  sourceTimelineStartTime?: RecordingTime;
  /** The two halves of a split share an id here, so that they can be joined again. */
  splitBoundaryLeft?: string;
  splitBoundaryRight?: string;
}
