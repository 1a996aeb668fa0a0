import type { VideoTime } from '../base/time-axes';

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

export interface VoiceoverSegment {
  id: string;
  audioUrl: string;
  startTime: VideoTime;
  endTime: VideoTime;
}
