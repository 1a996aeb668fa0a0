import type { RecordingTimeMs } from '../base/time-axes';

/** One sample of the recorded mouse cursor. */
export interface CursorPoint {
  /** Position in fractions of the captured rectangle. */
  x: number;
  y: number;
  timestamp: RecordingTimeMs;
  /** True while a mouse button is held; missing counts as false. */
  pressed?: boolean;
  button?: string;
  controlKey?: boolean;
  /** Shape of the cursor as a CSS keyword; missing counts as "default". */
  cursorType?: string;
  /** Set to true while the cursor is outside the captured rectangle; otherwise missing. */
  outsideBounds?: boolean;
}

/** The cursor track of a recording. It is immutable: caches compare it by identity. */
export interface CursorData {
  /** Samples in ascending order of `timestamp`. */
  positions: readonly CursorPoint[];
  screenWidth?: number;
  screenHeight?: number;
  /** True if the video's pictures already contain a cursor. */
  isInVideo?: boolean;
  sliceMarkers?: readonly unknown[];
  /** Times at which the cursor jumps, because a pause ended or clips were joined. No motion is drawn across them. */
  discontinuityTimestamps?: readonly RecordingTimeMs[];
}
