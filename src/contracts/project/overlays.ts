import type { CropRegion, HorizontalAlignment, Rectangle } from '../base/geometry';
import type { VideoTime } from '../base/time-axes';
import type { StoredImageAnimationSettings } from './animation-settings';

/** What text, pictures and blurred areas over a recording share. The box is in fractions of the drawn video. */
export interface Overlay extends Rectangle {
  id: string;
  startTime: VideoTime;
  /** Infinite for the layers of a screenshot. */
  endTime: VideoTime;
  /**
   * In a scene of clips with different shapes, width over height of the frame that the box belongs to. Text and pictures
   * keep their own shape over another one.
   */
  frameAspect?: number;
}

export type OverlayAnimationStyle = 'fade' | 'none';

/** Sizes are pixels of a frame 1080 high. */
export interface TextOverlay extends Overlay {
  text: string;
  color?: string;
  /** Percent. */
  opacity?: number;
  fontFamily?: string;
  fontWeight?: number;
  fontSize?: number;
  textAlign?: HorizontalAlignment;
  /** The width at which the text wraps; absent or null wraps at the frame's. */
  textWidth?: number | null;
  animationStyle?: OverlayAnimationStyle;
  backgroundEnabled?: boolean;
  backgroundColor?: string;
  /** Percent. */
  backgroundOpacity?: number;
  backgroundRadius?: number;
  /** The vertical padding; the horizontal one is a third wider. */
  backgroundPadding?: number;
}

export interface ImageOverlay extends Overlay {
  /** A data, object or file URL in memory, a file name inside a project bundle. */
  src: string;
  crop?: CropRegion;
  sourceWidth?: number;
  sourceHeight?: number;
  animation?: string;
  /** Seconds, from older projects; `animationSettings.duration` wins. */
  animationDuration?: number;
  animationSettings?: StoredImageAnimationSettings;
}

export interface BlurOverlay extends Overlay {
  /** The edge of one mosaic cell. */
  pixelSize?: number;
  cornerRadius?: number;
  animationStyle?: OverlayAnimationStyle;
  /** Screenshots only: pixels of the canvas for each pixel of the editor's view when the layer was made. */
  renderScale?: number;
}
