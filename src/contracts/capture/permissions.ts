import type { GlobalShortcutStyle, ShortcutOnboardingStage } from '../application/preferences';

export type PermissionStatus = 'granted' | 'denied' | 'not-determined';
export type PermissionKey = 'screenRecording' | 'accessibility' | 'microphone' | 'camera';
export type PermissionStatuses = Record<PermissionKey, PermissionStatus>;

export type PermissionGateResult = { ok: true } | { ok: false; statuses: PermissionStatuses };

export interface ShortcutOnboardingState {
  shouldShow: boolean;
  stage: ShortcutOnboardingStage;
}

/** Our shortcuts that don't work, because macOS uses the same keys for its own screenshots. */
export interface BlockedShortcuts {
  blocked: string[];
}

export interface GlobalShortcutStatus extends BlockedShortcuts {
  style: GlobalShortcutStyle;
}

/** Options of a click-through window, such as whether it still gets mouse-move events. */
export interface IgnoreMouseEventsOptions {
  forward: boolean;
}
