import type { Point } from '../base/geometry';
import type { RecordingTimeMs } from '../base/time-axes';

export interface AnnotationBrush {
  /** Pixels at scale 1. */
  radius: number;
  /** How long a stroke stays after the pen lifts. */
  fadeDelayMs: number;
  fadeDurationMs: number;
  /** Smoothing of the pen and least distance between points, for the surface that is drawn on. */
  lerp: number;
  minDistance: number;
  /** 0 to 1; absent means 1. */
  opacity?: number;
}

/** A position in fractions of the recorded window. */
export interface AnnotationPoint extends Point {
  timestamp: RecordingTimeMs;
}

export interface AnnotationStroke {
  id: string;
  color: string;
  points: readonly AnnotationPoint[];
  startedAt: RecordingTimeMs;
  /** Null while the pen is down, and after a forced fade. */
  completedAt: RecordingTimeMs | null;
  forceFadeStartedAt?: RecordingTimeMs;
}

/** The strokes drawn on screen while a window was recorded, or one freehand layer of a screenshot. */
export interface AnnotationDocument {
  version: 1;
  coordinateSpace: 'video-normalized';
  brush?: AnnotationBrush;
  /** Size of the window in points. */
  sourceWidth?: number | null;
  sourceHeight?: number | null;
  strokes: readonly AnnotationStroke[];
}
