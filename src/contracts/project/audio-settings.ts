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
   * The moment that the clip was placed at, if the clip starts at another one: the moment was cut out, or the previous
   * clip is still speaking there. Once an edit makes room, the clip returns to it.
   */
  placedAt?: ShownMoment;
}
