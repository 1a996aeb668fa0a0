import type { CropRegion, HorizontalAlignment, Rectangle } from '../base/geometry';
import type { VideoTime } from '../base/time-axes';
import type { StoredImageAnimationSettings } from './animation-settings';

/** Fields of all texts, pictures and blurred areas over a recording. The box is in fractions of the drawn video. */
export interface Overlay extends Rectangle {
  id: string;
  startTime: VideoTime;
  /** Time at which the overlay disappears; infinite in a screenshot. */
  endTime: VideoTime;
  /**
   * Aspect ratio of the clip for which the overlay was placed. Keeps texts and pictures in proportion over clips of
   * another shape.
   */
  frameAspect?: number;
}

export type OverlayAnimationStyle = 'fade' | 'none';

/** A text over a video. Sizes are in pixels of a frame with a height of 1080. */
export interface TextOverlay extends Overlay {
  text: string;
  color?: string;
  /** Opacity in percent. */
  opacity?: number;
  fontFamily?: string;
  fontWeight?: number;
  fontSize?: number;
  textAlign?: HorizontalAlignment;
  /** Width at which the text wraps; missing or null means the frame's width. */
  textWidth?: number | null;
  animationStyle?: OverlayAnimationStyle;
  backgroundEnabled?: boolean;
  backgroundColor?: string;
  /** Opacity in percent. */
  backgroundOpacity?: number;
  backgroundRadius?: number;
  /** Vertical padding of the text's background. The horizontal padding is a third larger. */
  backgroundPadding?: number;
}

export interface ImageOverlay extends Overlay {
  /** A data, object or file URL in memory; a file name in a saved project. */
  src: string;
  crop?: CropRegion;
  sourceWidth?: number;
  sourceHeight?: number;
  animation?: string;
  /** Duration in seconds, only in older projects. `animationSettings.duration` has priority. */
  animationDuration?: number;
  animationSettings?: StoredImageAnimationSettings;
}

export interface BlurOverlay extends Overlay {
  /** Edge length of a mosaic cell. */
  pixelSize?: number;
  cornerRadius?: number;
  animationStyle?: OverlayAnimationStyle;
  /**
   * Only in screenshots: pixels of the canvas for each pixel of the editor's view at the time the layer was created.
   */
  renderScale?: number;
}
