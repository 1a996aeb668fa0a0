import type { HorizontalAlignment, VerticalAlignment } from '../base/geometry';
import type { BackgroundSettings } from './background-settings';

export type FrameAspectRatio = 'fit' | 'custom' | '9:16' | '1:1' | '16:9' | '16:10' | '4:5';

export interface FrameStroke {
  enabled: boolean;
  width: number;
  color: string;
  /** Opacity in percent; missing means 100. */
  opacity?: number;
  /** Position of the frame's border; missing means "outside". */
  position?: 'outside' | 'inside';
}

export interface FrameShadow {
  enabled: boolean;
  color?: string;
  /** Opacity in percent; missing means 50. */
  opacity?: number;
  /** Size from 0 to 100; missing means 50. */
  size?: number;
}

/** A coloured band around a screenshot, inside its padding. */
export interface FrameInset {
  enabled: boolean;
  width?: number;
  color?: string;
  /** Opacity in percent; missing means 100. */
  opacity?: number;
}

/**
 * Frame of a video or screenshot. Lengths are in pixels of the reference canvas, which fits into 1920 × 1080, and are
 * scaled for other sizes.
 */
export interface FrameSettings {
  aspectRatio: FrameAspectRatio;
  customCanvasWidth: number;
  customCanvasHeight: number;
  padding: number;
  borderRadius: number;
  /** Size of the video in percent, for custom canvases only. */
  videoScale: number;
  horizontalAlignment: HorizontalAlignment;
  verticalAlignment: VerticalAlignment;
  stroke: FrameStroke;
  shadow: FrameShadow;
  exportFps: number;
  /** Whether a screenshot is cropped automatically, so that its content has equal margins. */
  balance?: { enabled: boolean };
  inset?: FrameInset;
}

/** The visual style that recordings, screenshots and exports share. */
export interface ProjectSettings {
  video: FrameSettings;
  background: BackgroundSettings;
}
