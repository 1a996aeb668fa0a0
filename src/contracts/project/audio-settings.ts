import type { OutputTime, SourceTime, VideoTime } from '../base/time-axes';

export interface AudioSettings {
  /** Volume in percent. */
  volume: number;
  fadeOutEnabled: boolean;
  /** Volume in percent at the end of the fade. */
  endVolume: number;
  /** Duration in seconds. */
  fadeDuration: number;
  /** Delay in seconds; missing means 0. */
  audioDelay?: number;
}

/** A moment of the video or of a title card. */
export type ShownMoment = { videoTime: VideoTime } | { cardId: string; seconds: number };

export interface VoiceoverSegment {
  id: string;
  audioUrl: string;
  startTime: OutputTime;
  endTime: OutputTime;
  /** Position in the file at which the clip starts, if its start was trimmed; missing means 0. */
  sourceOffset?: SourceTime;
  /**
   * The moment at which the user placed the clip, if the clip had to move: the moment was cut out of the video, or the
   * previous clip still plays there. The clip returns to this moment once there is room.
   */
  placedAt?: ShownMoment;
}
