import type { RecordingTime } from '../base/time-axes';

export type ZoomMode = 'auto' | 'manual';
export type ZoomPositionMode = 'precise' | 'video-based';

/** What a zoom point and the zoom preset say about the edge of the video. */
export interface ZoomEdgeSettings {
  /** Auto zooms only: keep the view inside the video. */
  snapToVideoEdge?: boolean;
  /** Pixels of the reference canvas. */
  snapToVideoEdgePadding?: number;
}

/** A span of the recording during which the camera zooms in. Lists of them are replaced, never changed in place. */
export interface ZoomPoint extends ZoomEdgeSettings {
  id: string;
  startTime: RecordingTime;
  endTime: RecordingTime;
  zoomLevel: number;
  /** An auto zoom follows the cursor, a manual one looks at its centre. */
  mode: ZoomMode;
  /** Fractions of the drawn video. */
  centerX: number;
  centerY: number;
  zoomPositionMode?: ZoomPositionMode;
  /** Stay zoomed until the next zoom. */
  holdZoom?: boolean;
  /** Seconds of the way in, and of the way out. */
  animationDuration?: number | null;
  /** Seconds, from older projects; used only without `animationDuration`. */
  easeInDuration?: number;
  easeOutDuration?: number;
}

export interface ZoomPresetSettings extends ZoomEdgeSettings {
  mode: ZoomMode;
  zoomLevel: number;
  /** Seconds. */
  animationDuration: number;
}
