/*
 * Declares the calls for granting system permissions, for setting up global shortcuts during
 * onboarding, and for a few desktop settings such as the wallpaper and the desktop icons. Calls
 * that spread `onboarding` are open to the `app` and `permissions` roles on both bridges. Asking
 * for a permission or verifying media returns the full set of statuses, and `permissions:changed`
 * pushes the same type, so a page can handle both in one way. The shortcut steps answer with the
 * shortcuts that are still blocked or with the style that now applies.
 */
import type { GlobalShortcutStyle } from '../application/preferences';
import type {
  BlockedShortcuts,
  GlobalShortcutStatus,
  IgnoreMouseEventsOptions,
  PermissionGateResult,
  PermissionKey,
  PermissionStatuses,
  ShortcutOnboardingState,
} from '../capture/permissions';
import { defineIncoming, definePushes, everyRole, signature } from './define';

/** Channels for the onboarding window. */
const onboarding = { roles: ['app', 'permissions'], bridges: ['main', 'permissions'] } as const;

/**
 * `permissions:onboarding-entry` is narrower than its neighbours: it names just the `permissions`
 * role and bridge. In `permissions:verify-media` a device can be true, false, null or left out, so
 * a plain truth test would merge three different answers.
 * `permissions:shortcut-onboarding-complete` returns a union told apart by `ok`: success fixes the
 * style to `command`, while failure carries the blocked shortcuts beside `ok: false`. Dismissing
 * can return any style. The wallpaper import works alike, so test `ok` before reading `path` or
 * `error`. Keyboard settings have two channels, one for onboarding and one that leaves roles and
 * bridges to `defineIncoming`.
 */
export const permissionsIncoming = defineIncoming({
  'permissions:get-status': {
    member: 'permissionsGetStatus',
    ...onboarding,
    call: signature<() => PermissionStatuses>(),
  },
  'permissions:onboarding-entry': {
    member: 'permissionsGetOnboardingEntry',
    roles: ['permissions'],
    bridges: ['permissions'],
    call: signature<() => { ok: true }>(),
  },
  'permissions:request': {
    member: 'permissionsRequest',
    ...onboarding,
    call: signature<(key: PermissionKey, options?: { openSettings?: boolean }) => PermissionStatuses>(2),
  },
  'permissions:verify-media': {
    member: 'permissionsVerifyMedia',
    ...onboarding,
    call: signature<(verification: { microphone?: boolean | null; camera?: boolean | null }) => PermissionStatuses>(1),
  },
  'permissions:continue': {
    member: 'permissionsContinue',
    ...onboarding,
    call: signature<() => PermissionGateResult>(),
  },
  'permissions:restart-state': {
    member: 'permissionsGetRestartState',
    ...onboarding,
    call: signature<() => { restartPending: boolean }>(),
  },
  'permissions:relaunch': { member: 'permissionsRelaunch', ...onboarding, call: signature<() => void>() },
  'permissions:shortcut-onboarding-state': {
    member: 'permissionsGetShortcutOnboardingState',
    ...onboarding,
    call: signature<() => ShortcutOnboardingState>(),
  },
  'permissions:shortcut-onboarding-dismiss': {
    member: 'permissionsDismissShortcutOnboarding',
    ...onboarding,
    call: signature<() => { ok: true; globalShortcutStyle: GlobalShortcutStyle }>(),
  },
  'permissions:shortcut-onboarding-begin': {
    member: 'permissionsBeginShortcutOnboarding',
    ...onboarding,
    call: signature<() => BlockedShortcuts>(),
  },
  'permissions:shortcut-onboarding-back': {
    member: 'permissionsBackShortcutOnboarding',
    ...onboarding,
    call: signature<() => void>(),
  },
  'permissions:shortcut-onboarding-status': {
    member: 'permissionsGetShortcutOnboardingStatus',
    ...onboarding,
    call: signature<() => BlockedShortcuts>(),
  },
  'permissions:open-keyboard-shortcut-settings': {
    member: 'permissionsOpenKeyboardShortcutSettings',
    ...onboarding,
    call: signature<() => void>(),
  },
  'permissions:shortcut-onboarding-complete': {
    member: 'permissionsCompleteShortcutOnboarding',
    ...onboarding,
    call: signature<() => { ok: true; globalShortcutStyle: 'command' } | ({ ok: false } & BlockedShortcuts)>(),
  },
  'permissions:shortcut-onboarding-finish': {
    member: 'permissionsFinishShortcutOnboarding',
    ...onboarding,
    call: signature<() => PermissionGateResult>(),
  },
  'permissions:set-ignore-mouse-events': {
    member: 'permissionsSetIgnoreMouseEvents',
    ...onboarding,
    call: signature<(ignore: boolean, options?: IgnoreMouseEventsOptions) => void>(2),
  },
  'permissions:fit-window-to-panel': {
    member: 'permissionsFitWindowToPanel',
    ...onboarding,
    call: signature<(width: number, height: number) => void>(2),
  },
  'global-shortcut:get-status': { member: 'getGlobalShortcutStatus', call: signature<() => GlobalShortcutStatus>() },
  'global-shortcut:recheck': { member: 'recheckGlobalShortcuts', call: signature<() => GlobalShortcutStatus>() },
  'system:open-keyboard-shortcut-settings': {
    member: 'openKeyboardShortcutSettings',
    call: signature<() => void>(),
  },
  'desktop-wallpaper:import-current': {
    member: 'importCurrentDesktopWallpaper',
    call: signature<() => { ok: true; path: string; assetUrl: string } | { ok: false; error: string }>(),
  },
  'desktop-wallpaper:warm-current': { member: 'warmCurrentDesktopWallpaper', call: signature<() => { ok: true }>() },
  'desktop-wallpaper:open-access-settings': {
    member: 'openDesktopWallpaperAccessSettings',
    ...everyRole,
    call: signature<() => void>(),
  },
  'hide-desktop-icons': { member: 'hideDesktopIcons', ...everyRole, call: signature<(hide: boolean) => void>(1) },
});

/**
 * `permissions:changed` names both bridges because the onboarding window and the main pages can
 * both show these statuses. The shortcut event sends a whole `GlobalShortcutStatus`, the type that
 * `global-shortcut:get-status` and `global-shortcut:recheck` return, so a listener can replace its
 * state without merging.
 */
export const permissionsPushes = definePushes({
  'permissions:changed': {
    member: 'onPermissionsChanged',
    bridges: ['main', 'permissions'],
    call: signature<(statuses: PermissionStatuses) => void>(1),
  },
  'global-shortcut:status-updated': {
    member: 'onGlobalShortcutStatusChanged',
    call: signature<(status: GlobalShortcutStatus) => void>(1),
  },
});
