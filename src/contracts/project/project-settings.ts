import type { HorizontalAlignment, VerticalAlignment } from '../base/geometry';
import type { BackgroundSettings } from './background-settings';

export type FrameAspectRatio = 'fit' | 'custom' | '9:16' | '1:1' | '16:9' | '16:10' | '4:5';

export interface FrameStroke {
  enabled: boolean;
  width: number;
  color: string;
  /** Percent; absent means 100. */
  opacity?: number;
  /** Absent means "outside". */
  position?: 'outside' | 'inside';
}

export interface FrameShadow {
  enabled: boolean;
  color?: string;
  /** Percent; absent means 50. */
  opacity?: number;
  /** 0 to 100; absent means 50. */
  size?: number;
}

/** A coloured band around a screenshot, inside its padding. */
export interface FrameInset {
  enabled: boolean;
  width?: number;
  color?: string;
  /** Percent; absent means 100. */
  opacity?: number;
}

/**
 * How a video or screenshot is framed. Lengths are pixels of the project's reference canvas; whoever draws at another
 * size scales them.
 */
export interface FrameSettings {
  aspectRatio: FrameAspectRatio;
  customCanvasWidth: number;
  customCanvasHeight: number;
  padding: number;
  borderRadius: number;
  /** Percent; custom canvases only, like the two alignments. */
  videoScale: number;
  horizontalAlignment: HorizontalAlignment;
  verticalAlignment: VerticalAlignment;
  stroke: FrameStroke;
  shadow: FrameShadow;
  exportFps: number;
  /** Screenshots only. */
  balance?: { enabled: boolean };
  inset?: FrameInset;
}

/** The look that recordings, screenshots and exports share. */
export interface ProjectSettings {
  video: FrameSettings;
  background: BackgroundSettings;
}
