import type { Point } from '../base/geometry';
import type { RecordingTimeMs } from '../base/time-axes';

export interface AnnotationBrush {
  /** Radius in pixels at scale 1. */
  radius: number;
  /** How long a finished stroke stays visible. */
  fadeDelayMs: number;
  fadeDurationMs: number;
  /** Smoothing of the pen's path. */
  lerp: number;
  minDistance: number;
  /** Opacity from 0 to 1; missing means 1. */
  opacity?: number;
}

/** A position in fractions of the recorded window's size. */
export interface AnnotationPoint extends Point {
  timestamp: RecordingTimeMs;
}

export interface AnnotationStroke {
  id: string;
  color: string;
  points: readonly AnnotationPoint[];
  startedAt: RecordingTimeMs;
  /**
   * When the pen was lifted. Null while the pen is down, and for a stroke that had to fade before the pen was lifted.
   */
  completedAt: RecordingTimeMs | null;
  forceFadeStartedAt?: RecordingTimeMs;
}

/** Strokes that were drawn on screen during a recording, or one freehand layer of a screenshot. */
export interface AnnotationDocument {
  version: 1;
  coordinateSpace: 'video-normalized';
  brush?: AnnotationBrush;
  /** Width of the recorded window in points. */
  sourceWidth?: number | null;
  sourceHeight?: number | null;
  strokes: readonly AnnotationStroke[];
}
