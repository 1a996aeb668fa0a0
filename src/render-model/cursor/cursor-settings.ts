/*
 * Holds the defaults, limits and spring presets of the cursor settings, and turns stored settings
 * of unknown quality into complete ones. Missing numbers get their default before they are limited
 * to their range, and mode and enabled are derived together so that they can't contradict each
 * other.
 */
import type { CursorSettings, CursorSpringPreset } from '#contracts/project/cursor-settings';
import { clamp } from '../base/numbers';
import type { SpringConfig } from '../base/spring';

/** Approximate height of a drawn cursor in canvas pixels at size 1. */
export const CURSOR_BASE_SIZE_PX = 30;
export const CURSOR_MIN_SIZE = 1;
export const CURSOR_MAX_SIZE = 4;

export const DEFAULT_CURSOR_SETTINGS: Readonly<CursorSettings> = {
  enabled: true,
  mode: 'smooth',
  style: 'default',
  size: 2,
  smoothing: 0.75,
  springPreset: 'smooth',
  clickEffect: true,
  swayEnabled: false,
  swayStrength: 0.35,
  loopCursorPosition: false,
  loopSeconds: 3,
  hideWhenTyping: false,
  hideWhenTypingSeconds: 1,
  hideWhenIdle: false,
  hideWhenIdleSeconds: 2,
  freezeAtEnd: false,
  freezeSeconds: 3,
};

/**
 * With the usual damping ratio, damping / (2 * sqrt(stiffness * mass)), smooth is at about 0.99
 * and hardly overshoots, while fast is at about 0.77 and overshoots visibly.
 */
export const SPRING_PRESETS: Readonly<Record<CursorSpringPreset, SpringConfig>> = {
  slow: { stiffness: 200, damping: 40, mass: 2.25 },
  smooth: { stiffness: 80, damping: 28, mass: 2.5 },
  mellow: { stiffness: 470, damping: 70, mass: 3 },
  fast: { stiffness: 380, damping: 30, mass: 1 },
};

/**
 * The lower bound also replaces values that aren't finite numbers, so it must be a usable setting
 * itself.
 */
const ranges = {
  size: [CURSOR_MIN_SIZE, CURSOR_MAX_SIZE],
  smoothing: [0, 1],
  swayStrength: [0.2, 1],
  loopSeconds: [1, 8],
  hideWhenTypingSeconds: [0, 3],
  hideWhenIdleSeconds: [0, 8],
  freezeSeconds: [1, 8],
} as const;

const roundToCents = (value: number): number => Math.round(value * 100) / 100;

/**
 * An explicit 'smooth' wins over enabled: false. With a missing or unknown mode, enabled decides,
 * and only an exact false disables the cursor.
 */
const resolveMode = ({ mode, enabled }: StoredCursorSettings): CursorSettings['mode'] =>
  mode !== 'smooth' && (mode === 'disable' || enabled === false) ? 'disable' : 'smooth';

/** Settings from a file or preset, which may be incomplete or invalid. */
export type StoredCursorSettings = { readonly [Key in keyof CursorSettings]?: unknown };

/** Fills in missing settings and corrects invalid ones. Unknown fields are kept. */
export const normalizeCursorSettings = (input?: StoredCursorSettings | null): CursorSettings => {
  const stored = input ?? {};
  const inRange = (key: keyof typeof ranges): number => {
    const value = stored[key] ?? DEFAULT_CURSOR_SETTINGS[key];
    const [lowest, highest] = ranges[key];
    // Number.isFinite converts nothing, so the text '3' counts as invalid too.
    return Number.isFinite(value) ? clamp(value as number, lowest, highest) : lowest;
  };
  // Needed after the spread below, where a stored null or undefined would replace the default.
  // Only missing values are caught, and others pass unchecked.
  const orDefault = <Key extends keyof CursorSettings>(key: Key): CursorSettings[Key] =>
    (stored[key] ?? DEFAULT_CURSOR_SETTINGS[key]) as CursorSettings[Key];
  const mode = resolveMode(stored);

  // The order matters: stored values cover the defaults, and the corrected fields cover the stored
  // values. Rounding after the limits can't leave the range, because the bounds of both durations
  // are whole numbers.
  return {
    ...DEFAULT_CURSOR_SETTINGS,
    ...(stored as Partial<CursorSettings>),
    mode,
    enabled: mode === 'smooth',
    style: orDefault('style'),
    springPreset: orDefault('springPreset'),
    swayEnabled: orDefault('swayEnabled'),
    hideWhenTyping: orDefault('hideWhenTyping'),
    size: inRange('size'),
    smoothing: inRange('smoothing'),
    swayStrength: inRange('swayStrength'),
    loopSeconds: roundToCents(inRange('loopSeconds')),
    hideWhenTypingSeconds: inRange('hideWhenTypingSeconds'),
    hideWhenIdleSeconds: inRange('hideWhenIdleSeconds'),
    freezeSeconds: roundToCents(inRange('freezeSeconds')),
  };
};
