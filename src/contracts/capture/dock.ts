import type { GlobalRectangle } from '../base/geometry';

/** The slots of stored area presets that have a shortcut. */
export const AREA_PRESET_NUMBERS = [1, 2, 3, 4, 5, 6, 7, 8] as const;

/** What a global shortcut, a menu or an activation of the application asks of the dock. */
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

/** The commands with a global shortcut: a digit with Shift and the modifier that the person chose. */
export const GLOBAL_SHORTCUTS = {
  'show-recording-dock': { digit: 1, label: 'Show recorder' },
  'show-capture-dock': { digit: 2, label: 'Show capture' },
  'capture-display': { digit: 3, label: 'Capture full screen' },
  'capture-area-select': { digit: 4, label: 'Capture area' },
  'show-mode-picker': { digit: 5, label: 'Switch mode' },
} satisfies Partial<Record<DockShortcutCommand, { digit: number; label: string }>>;

export interface DockShortcutOptions {
  /** The dock is transparent until its page says that the command's view is drawn. */
  reveal: boolean;
}

/**
 * Whether the dock's controls take recordings or screenshots. Here "capture" means a screenshot; in most names of the
 * dock it means either.
 */
export type DockIntent = 'record' | 'capture';

/** What the dock shows: the mode picker, the controls of recordings or screenshots, or the bar of a running recording. */
export const DOCK_SURFACES = ['mode-picker', 'dock', 'capture-dock', 'bar'] as const;
export type DockShortcutSurface = (typeof DOCK_SURFACES)[number];

/** The visible part of the dock, in fractions of its window. */
export interface DockContentBounds {
  left: number;
  top: number;
  width: number;
  height: number;
}

/** A display, with its place on the desktop. */
export interface DisplayPlace {
  id: number;
  bounds: GlobalRectangle;
}
