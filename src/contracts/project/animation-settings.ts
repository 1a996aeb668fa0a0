/** How a picture appears and disappears. Missing values come from the animation's preset. */
export interface StoredImageAnimationSettings {
  /** Delay in seconds. */
  delay?: number;
  /** Duration in seconds. */
  duration?: number;
  /** Blur in pixels. */
  blur?: number;
  /** Vertical distance in pixels; positive values are below. */
  offsetY?: number;
  scaleFrom?: number;
  /** Intensity in pixels. */
  shakeIntensity?: number;
  shakeFrequency?: number;
}

export type TextAnimationUnit = 'word' | 'character';

export interface StoredTextAnimationSettings extends StoredImageAnimationSettings {
  unit?: TextAnimationUnit;
  /** Delay in seconds between two words or characters. */
  stagger?: number;
}
