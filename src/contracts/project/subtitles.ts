import type { VideoTime } from '../base/time-axes';

export interface SubtitleWord {
  id: string;
  text: string;
  timelineStart: VideoTime;
  timelineEnd: VideoTime;
}

/** A few spoken words, shown together. Captions come in the order of time and don't overlap. */
export interface SubtitleCaption {
  id: string;
  startTime: VideoTime;
  endTime: VideoTime;
  lines: readonly (readonly SubtitleWord[])[];
}

/** A caption style. Sizes are pixels of a frame 1080 high. */
export interface SubtitlePreset {
  id: string;
  name: string;
  fontSize: number;
  fontFamily?: string;
  fontWeight?: number;
  color: string;
  uppercase: boolean;
  highlightEnabled?: boolean;
  /** "progressive" marks every word already begun, "single" only the one being spoken. */
  highlightMode?: 'progressive' | 'single';
  highlightColor: string;
  strokeEnabled?: boolean;
  strokeWidth: number;
  strokeColor: string;
  /** A fraction of the frame's height. */
  bottomMargin: number;
  backgroundEnabled?: boolean;
  backgroundColor?: string;
  /** Percent. */
  backgroundOpacity?: number;
  maxWidth: number;
  /** A fraction of the font size. */
  letterSpacing: number;
  /** A multiple of the font size. */
  lineHeight: number;
  maxWordsPerCaption: number;
  /** Seconds of silence that end a caption. */
  pauseBreakGap: number;
  /** Seconds that a caption stays after its last word, and before a pause. */
  lingerSeconds: number;
  pauseHoldSeconds: number;
  /** The block's centre in fractions of the frame, once the user has dragged it. */
  positionX?: number;
  positionY?: number;
}
