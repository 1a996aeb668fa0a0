import type { RecordingTime } from '../base/time-axes';

export type ZoomMode = 'auto' | 'manual';
export type ZoomPositionMode = 'precise' | 'video-based';

/** How a zoom treats the video's edge. Used by zoom points and by the zoom preset. */
export interface ZoomEdgeSettings {
  /** For auto zooms only: keeps the view inside the video. */
  snapToVideoEdge?: boolean;
  /** Distance in pixels of the reference canvas, which fits into 1920 × 1080. */
  snapToVideoEdgePadding?: number;
}

/** A part of the recording that is shown zoomed in. Lists of zoom points are immutable. */
export interface ZoomPoint extends ZoomEdgeSettings {
  id: string;
  startTime: RecordingTime;
  endTime: RecordingTime;
  zoomLevel: number;
  /** "auto" follows the cursor, "manual" shows a fixed centre. */
  mode: ZoomMode;
  /** Horizontal centre in fractions of the drawn video. */
  centerX: number;
  centerY: number;
  zoomPositionMode?: ZoomPositionMode;
  /** True to stay zoomed in until the next zoom. */
  holdZoom?: boolean;
  /** Duration in seconds of zooming in, and of zooming out. */
  animationDuration?: number | null;
  /** Duration in seconds of zooming in, only in older projects. `animationDuration` has priority. */
  easeInDuration?: number;
  easeOutDuration?: number;
}

export interface ZoomPresetSettings extends ZoomEdgeSettings {
  mode: ZoomMode;
  zoomLevel: number;
  /** Duration in seconds. */
  animationDuration: number;
}
