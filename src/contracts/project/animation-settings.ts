/** How a picture enters and leaves, as stored: what is missing comes from the animation's preset. */
export interface StoredImageAnimationSettings {
  /** Seconds. */
  delay?: number;
  /** Seconds. */
  duration?: number;
  /** Pixels. */
  blur?: number;
  /** Pixels; positive is downwards. */
  offsetY?: number;
  scaleFrom?: number;
  /** Pixels. */
  shakeIntensity?: number;
  shakeFrequency?: number;
}

export type TextAnimationUnit = 'word' | 'character';

export interface StoredTextAnimationSettings extends StoredImageAnimationSettings {
  unit?: TextAnimationUnit;
  /** Seconds by which each further word or character starts later. */
  stagger?: number;
}
