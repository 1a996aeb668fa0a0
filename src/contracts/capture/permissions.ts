import type { GlobalShortcutStyle, ShortcutOnboardingStage } from '../application/preferences';

export type PermissionStatus = 'granted' | 'denied' | 'not-determined';
export type PermissionKey = 'screenRecording' | 'accessibility' | 'microphone' | 'camera';
export type PermissionStatuses = Record<PermissionKey, PermissionStatus>;

export type PermissionGateResult = { ok: true } | { ok: false; statuses: PermissionStatuses };

export interface ShortcutOnboardingState {
  shouldShow: boolean;
  stage: ShortcutOnboardingStage;
}

/** Accelerators that the system's own screenshot shortcuts keep from us. */
export interface BlockedShortcuts {
  blocked: string[];
}

export interface GlobalShortcutStatus extends BlockedShortcuts {
  style: GlobalShortcutStyle;
}

/** Whether a click-through window still gets mouse-move events. */
export interface IgnoreMouseEventsOptions {
  forward: boolean;
}
