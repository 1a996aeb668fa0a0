import type { RecordingTime, SourceTime, VideoTime } from '../base/time-axes';

/** A part of a recording that is kept in the video. Segments play in the order of their start times. */
export interface VideoSegment {
  id: string;
  startTime: VideoTime;
  endTime: VideoTime;
  /** Playback speed; 0 or missing means 1. */
  speed?: number;
  /** Index of the segment's video source; missing means the first. */
  sourceIndex?: number;
  /** Start of the segment in its media file; missing means the segment's own start time. */
  sourceStartTime?: SourceTime;
  sourceEndTime?: SourceTime;
  /** Start of the segment in recording time; missing means `startTime`. */
  sourceTimelineStartTime?: RecordingTime;
  /** Id that both halves of a split share, so that they can be joined again. */
  splitBoundaryLeft?: string;
  splitBoundaryRight?: string;
}
