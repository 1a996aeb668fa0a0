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
  /** Percent. */
  opacity: number;
  fontFamily: string;
  fontWeight: number;
  fontSize: number;
  animation?: string;
  /** Seconds, from older projects; `animationSettings.duration` wins. */
  animationDuration?: number;
  animationSettings?: StoredTextAnimationSettings;
  positionX?: number;
  positionY?: number;
  width?: number;
}

export interface FillerImageLayer {
  id: string;
  type: 'image';
  /** A data or object URL in memory, a file name inside a project bundle. */
  src: string;
  width: number;
  height: number;
  sourceWidth?: number;
  sourceHeight?: number;
  crop?: CropRegion;
  animation?: string;
  /** Seconds, from older projects; `animationSettings.duration` wins. */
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
 * A title card, which many names call a filler. It has no times of its own, only a slot between segments and a length.
 */
export interface FillerBlock {
  id: string;
  /** Slot n stands before the n-th segment; the last slot follows the last segment. */
  sequenceIndex: number;
  /** Order among the cards of one slot. */
  sequenceOrder?: number;
  /** Seconds of the finished video. */
  duration: number;
  backgroundMode?: 'fill' | 'upload';
  backgroundColor?: string;
  backgroundSecondaryColor?: string;
  backgroundGradientStops?: readonly GradientStop[];
  /** Degrees. */
  backgroundGradientAngle?: number;
  backgroundUploadUrl?: string;
  padding?: number;
  animationStyle?: (typeof FILLER_ANIMATION_STYLES)[number];
  /** Seconds. */
  animationDuration?: number;
  /** The card's own text stands in for its layers while it has none. */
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
