import type { OutputTime, SourceTime } from '../base/time-axes';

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
  startTime: OutputTime;
  endTime: OutputTime;
  /** Where in its file the clip begins, once its start was trimmed; absent means 0. */
  sourceOffset?: SourceTime;
}
