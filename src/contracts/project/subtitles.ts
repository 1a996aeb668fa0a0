import type { VideoTime } from '../base/time-axes';

export interface SubtitleWord {
  id: string;
  text: string;
  timelineStart: VideoTime;
  timelineEnd: VideoTime;
}

/** A few spoken words that are shown together. Captions are sorted by time and don't overlap. */
export interface SubtitleCaption {
  id: string;
  startTime: VideoTime;
  endTime: VideoTime;
  lines: readonly (readonly SubtitleWord[])[];
}

/** A caption style. Sizes are in pixels of a frame with a height of 1080. */
export interface SubtitlePreset {
  id: string;
  name: string;
  fontSize: number;
  fontFamily?: string;
  fontWeight?: number;
  color: string;
  uppercase: boolean;
  highlightEnabled?: boolean;
  /** "progressive" highlights all words up to the one being spoken, "single" only that word. */
  highlightMode?: 'progressive' | 'single';
  highlightColor: string;
  strokeEnabled?: boolean;
  strokeWidth: number;
  strokeColor: string;
  /** Distance from the bottom, as a fraction of the frame's height. */
  bottomMargin: number;
  backgroundEnabled?: boolean;
  backgroundColor?: string;
  /** Opacity in percent. */
  backgroundOpacity?: number;
  maxWidth: number;
  /** Letter spacing as a fraction of the font size. */
  letterSpacing: number;
  /** Line height as a multiple of the font size. */
  lineHeight: number;
  maxWordsPerCaption: number;
  /** Length of a silence in seconds that ends a caption. */
  pauseBreakGap: number;
  /** Seconds for which a caption stays visible after its last word. */
  lingerSeconds: number;
  pauseHoldSeconds: number;
  /** Horizontal centre in fractions of the frame, if the user has moved the captions. */
  positionX?: number;
  positionY?: number;
}
