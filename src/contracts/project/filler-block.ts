import type { CropRegion, HorizontalAlignment, VerticalAlignment } from '../base/geometry';
import type { StoredImageAnimationSettings, StoredTextAnimationSettings } from './animation-settings';
import type { GradientStop } from './background-settings';

export interface FillerTextLayer {
  id: string;
  type: 'text';
  text: string;
  verticalAlignment: VerticalAlignment;
  horizontalAlignment: HorizontalAlignment;
  textAlign: HorizontalAlignment;
  color: string;
  /** Opacity in percent. */
  opacity: number;
  fontFamily: string;
  fontWeight: number;
  fontSize: number;
  animation?: string;
  /** Duration in seconds, only in older projects. `animationSettings.duration` has priority. */
  animationDuration?: number;
  animationSettings?: StoredTextAnimationSettings;
  positionX?: number;
  positionY?: number;
  width?: number;
}

export interface FillerImageLayer {
  id: string;
  type: 'image';
  /** A data or object URL in memory; a file name in a saved project. */
  src: string;
  width: number;
  height: number;
  sourceWidth?: number;
  sourceHeight?: number;
  crop?: CropRegion;
  animation?: string;
  /** Duration in seconds, only in older projects. `animationSettings.duration` has priority. */
  animationDuration?: number;
  animationSettings?: StoredImageAnimationSettings;
  verticalAlignment: VerticalAlignment;
  horizontalAlignment: HorizontalAlignment;
  positionX?: number;
  positionY?: number;
}

export type FillerLayer = FillerTextLayer | FillerImageLayer;

export const FILLER_ANIMATION_STYLES = ['fade', 'slide', 'none'] as const;

/**
 * A title card, which many names in the code call a filler. It has no times, only a place between two segments and a
 * duration.
 */
export interface FillerBlock {
  id: string;
  /** Index of the segment that follows the title card; after the last segment, the number of segments. */
  sequenceIndex: number;
  /** Order among title cards in the same place. */
  sequenceOrder?: number;
  /** Duration of the title card in seconds. */
  duration: number;
  backgroundMode?: 'fill' | 'upload';
  backgroundColor?: string;
  backgroundSecondaryColor?: string;
  backgroundGradientStops?: readonly GradientStop[];
  /** Angle in degrees. */
  backgroundGradientAngle?: number;
  backgroundUploadUrl?: string;
  padding?: number;
  animationStyle?: (typeof FILLER_ANIMATION_STYLES)[number];
  /** Duration in seconds. */
  animationDuration?: number;
  /** Text of a title card that has no text layers. */
  text?: string;
  textVerticalAlignment?: VerticalAlignment;
  textHorizontalAlignment?: HorizontalAlignment;
  textAlign?: HorizontalAlignment;
  textColor?: string;
  textOpacity?: number;
  textFontFamily?: string;
  textFontWeight?: number;
  textFontSize?: number;
  textAnimation?: string;
  textAnimationDuration?: number;
  textAnimationSettings?: StoredTextAnimationSettings;
  textPositionX?: number;
  textPositionY?: number;
  textWidth?: number;
  layers?: readonly FillerLayer[];
}
