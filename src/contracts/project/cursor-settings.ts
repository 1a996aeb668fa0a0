export type CursorStyle = 'default' | 'shadow' | 'soft' | 'contrast';
export type CursorSpringPreset = 'slow' | 'smooth' | 'mellow' | 'fast';

/** How the recorded cursor is drawn. */
export interface CursorSettings {
  /** Always true for the mode "smooth", and false for others. */
  enabled: boolean;
  mode: 'smooth' | 'disable';
  /** Name of a cursor set. Unknown names are drawn as "default". */
  style: CursorStyle | (string & {});
  /** Multiple of the base size, from 1 to 4. */
  size: number;
  /** Strength from 0 to 1. */
  smoothing: number;
  /** Name of a motion preset. Unknown names count as "smooth". */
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
