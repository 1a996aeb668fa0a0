export type CursorStyle = 'default' | 'shadow' | 'soft' | 'contrast';
export type CursorSpringPreset = 'slow' | 'smooth' | 'mellow' | 'fast';

/** How the recorded cursor is shown. Records from files and presets go through `normalizeCursorSettings` first. */
export interface CursorSettings {
  /** True exactly when `mode` is "smooth". */
  enabled: boolean;
  mode: 'smooth' | 'disable';
  /** A name that no glyph set has is drawn as "default". */
  style: CursorStyle | (string & {});
  /** 1 to 4, a multiple of the base size. */
  size: number;
  /** 0 to 1. */
  smoothing: number;
  /** A name that no preset has counts as "smooth". */
  springPreset: CursorSpringPreset | (string & {});
  clickEffect: boolean;
  swayEnabled: boolean;
  swayStrength: number;
  loopCursorPosition: boolean;
  loopSeconds: number;
  hideWhenTyping: boolean;
  hideWhenTypingSeconds: number;
  hideWhenIdle: boolean;
  hideWhenIdleSeconds: number;
  freezeAtEnd: boolean;
  freezeSeconds: number;
}
