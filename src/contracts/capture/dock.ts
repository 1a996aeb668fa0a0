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

/** Commands with a global shortcut, and its digit. Shift and the modifier chosen by the user are pressed, too. */
export const GLOBAL_SHORTCUTS = {
  'show-recording-dock': { digit: 1, label: 'Show recorder' },
  'show-capture-dock': { digit: 2, label: 'Show capture' },
  'capture-display': { digit: 3, label: 'Capture full screen' },
  'capture-area-select': { digit: 4, label: 'Capture area' },
  'show-mode-picker': { digit: 5, label: 'Switch mode' },
} satisfies Partial<Record<DockShortcutCommand, { digit: number; label: string }>>;

export interface DockShortcutOptions {
  /** True if the dock must become visible. Its window stays transparent until the page has drawn the view. */
  reveal: boolean;
}

/**
 * Whether the dock is set to recordings or screenshots. "capture" means a screenshot here; in most other names of the
 * dock it means either.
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
