import type { OutputTime, SourceTime, VideoTime } from '../base/time-axes';

export interface AudioSettings {
  /** Percent. */
  volume: number;
  fadeOutEnabled: boolean;
  /** Percent that the fade ends at. */
  endVolume: number;
  /** Seconds. */
  fadeDuration: number;
  /** Seconds; absent means 0. */
  audioDelay?: number;
}

/** A moment of the video, or of a title card. */
export type ShownMoment = { videoTime: VideoTime } | { cardId: string; seconds: number };

export interface VoiceoverSegment {
  id: string;
  audioUrl: string;
  startTime: OutputTime;
  endTime: OutputTime;
  /** Where in its file the clip begins, once its start was trimmed; absent means 0. */
  sourceOffset?: SourceTime;
  /**
   * What the clip was placed at, while something else shows as it begins: that was cut out, or the clip before it is still
   * speaking there. An edit that makes room brings it back.
   */
  placedAt?: ShownMoment;
}
