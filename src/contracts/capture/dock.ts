import type { GlobalRectangle } from '../base/geometry';

/** Numbers of the area presets that have a shortcut. */
export const AREA_PRESET_NUMBERS = [1, 2, 3, 4, 5, 6, 7, 8] as const;

/** Commands that a global shortcut, a menu or the application's activation sends to the dock. */
export type DockShortcutCommand =
  | 'show-recording-dock'
  | 'show-capture-dock'
  | 'open-picker-dock'
  | 'show-mode-picker'
  | 'record-display'
  | 'record-window'
  | 'record-area-select'
  | 'capture-display'
  | 'capture-window'
  | 'capture-area-select'
  | `area-preset-${(typeof AREA_PRESET_NUMBERS)[number]}`
  | 'open-project'
  | 'open-settings'
  | 'open-account';

/**
 * Digit key of each command's global shortcut, which is pressed with Shift and the modifier that the user has chosen.
 */
export const GLOBAL_SHORTCUTS = {
  'show-recording-dock': { digit: 1, label: 'Show recorder' },
  'show-capture-dock': { digit: 2, label: 'Show capture' },
  'capture-display': { digit: 3, label: 'Capture full screen' },
  'capture-area-select': { digit: 4, label: 'Capture area' },
  'show-mode-picker': { digit: 5, label: 'Switch mode' },
} satisfies Partial<Record<DockShortcutCommand, { digit: number; label: string }>>;

export interface DockShortcutOptions {
  /** True if the command must also make the dock's window visible. */
  reveal: boolean;
}

/**
 * Whether the dock (the application's floating toolbar) is set to recordings or to screenshots, here called "capture".
 */
export type DockIntent = 'record' | 'capture';

/**
 * What the dock shows: the choice of mode, the controls for recordings or for screenshots, or the bar of a running
 * recording.
 */
export const DOCK_SURFACES = ['mode-picker', 'dock', 'capture-dock', 'bar'] as const;
export type DockShortcutSurface = (typeof DOCK_SURFACES)[number];

/** Bounds of the dock's visible part, in fractions of its window. */
export interface DockContentBounds {
  left: number;
  top: number;
  width: number;
  height: number;
}

/** A display and its bounds on the desktop. */
export interface DisplayPlace {
  id: number;
  bounds: GlobalRectangle;
}
