import type { RecordingTimeMs } from '../base/time-axes';

/** One sample of the recorded mouse cursor. */
export interface CursorPoint {
  /** Fractions of the captured rectangle. */
  x: number;
  y: number;
  timestamp: RecordingTimeMs;
  /** A mouse button is held; absent counts as false. */
  pressed?: boolean;
  button?: string;
  controlKey?: boolean;
  /** The shape's name, a style-sheet cursor keyword; absent counts as "default". */
  cursorType?: string;
  /** Present and true only while the cursor is outside the captured rectangle. */
  outsideBounds?: boolean;
}

/** The cursor track of one recording. Caches hang on its identity: a changed track is a new record. */
export interface CursorData {
  /** In ascending order of `timestamp`. */
  positions: readonly CursorPoint[];
  screenWidth?: number;
  screenHeight?: number;
  /** The pictures of the video show a cursor of their own. */
  isInVideo?: boolean;
  sliceMarkers?: readonly unknown[];
  /** Where the track jumps, at a resumed pause or a join: no motion is drawn across these. */
  discontinuityTimestamps?: readonly RecordingTimeMs[];
}
