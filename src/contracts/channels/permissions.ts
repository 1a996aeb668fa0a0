import { defineIncoming, definePushes, everyRole, signature } from './define';

/** For the onboarding window; the main bridge lists them too, and their handlers refuse its windows. */
const onboarding = { roles: ['app', 'permissions'], bridges: ['main', 'permissions'] } as const;

export const permissionsIncoming = defineIncoming({
  'permissions:get-status': { member: 'permissionsGetStatus', ...onboarding, call: signature<() => unknown>() },
  'permissions:onboarding-entry': {
    member: 'permissionsGetOnboardingEntry',
    roles: ['permissions'],
    bridges: ['permissions'],
    call: signature<() => { ok: true }>(),
  },
  'permissions:request': {
    member: 'permissionsRequest',
    ...onboarding,
    call: signature<(key: string, options: unknown) => unknown>(2),
  },
  'permissions:verify-media': {
    member: 'permissionsVerifyMedia',
    ...onboarding,
    call: signature<(verification: unknown) => unknown>(1),
  },
  'permissions:continue': { member: 'permissionsContinue', ...onboarding, call: signature<() => unknown>() },
  'permissions:restart-state': {
    member: 'permissionsGetRestartState',
    ...onboarding,
    call: signature<() => unknown>(),
  },
  'permissions:relaunch': { member: 'permissionsRelaunch', ...onboarding, call: signature<() => unknown>() },
  'permissions:shortcut-onboarding-state': {
    member: 'permissionsGetShortcutOnboardingState',
    ...onboarding,
    call: signature<() => unknown>(),
  },
  'permissions:shortcut-onboarding-dismiss': {
    member: 'permissionsDismissShortcutOnboarding',
    ...onboarding,
    call: signature<() => unknown>(),
  },
  'permissions:shortcut-onboarding-begin': {
    member: 'permissionsBeginShortcutOnboarding',
    ...onboarding,
    call: signature<() => unknown>(),
  },
  'permissions:shortcut-onboarding-back': {
    member: 'permissionsBackShortcutOnboarding',
    ...onboarding,
    call: signature<() => unknown>(),
  },
  'permissions:shortcut-onboarding-status': {
    member: 'permissionsGetShortcutOnboardingStatus',
    ...onboarding,
    call: signature<() => unknown>(),
  },
  'permissions:open-keyboard-shortcut-settings': {
    member: 'permissionsOpenKeyboardShortcutSettings',
    ...onboarding,
    call: signature<() => unknown>(),
  },
  'permissions:shortcut-onboarding-complete': {
    member: 'permissionsCompleteShortcutOnboarding',
    ...onboarding,
    call: signature<() => unknown>(),
  },
  'permissions:shortcut-onboarding-finish': {
    member: 'permissionsFinishShortcutOnboarding',
    ...onboarding,
    call: signature<() => unknown>(),
  },
  'permissions:set-ignore-mouse-events': {
    member: 'permissionsSetIgnoreMouseEvents',
    ...onboarding,
    call: signature<(ignore: boolean, options: unknown) => unknown>(2),
  },
  'permissions:fit-window-to-panel': {
    member: 'permissionsFitWindowToPanel',
    ...onboarding,
    call: signature<(width: number, height: number) => unknown>(2),
  },
  'global-shortcut:get-status': { member: 'getGlobalShortcutStatus', call: signature<() => unknown>() },
  'global-shortcut:recheck': { member: 'recheckGlobalShortcuts', call: signature<() => unknown>() },
  'system:open-keyboard-shortcut-settings': {
    member: 'openKeyboardShortcutSettings',
    call: signature<() => unknown>(),
  },
  'desktop-wallpaper:import-current': { member: 'importCurrentDesktopWallpaper', call: signature<() => unknown>() },
  'desktop-wallpaper:warm-current': { member: 'warmCurrentDesktopWallpaper', call: signature<() => unknown>() },
  'desktop-wallpaper:open-access-settings': {
    member: 'openDesktopWallpaperAccessSettings',
    ...everyRole,
    call: signature<() => unknown>(),
  },
  'hide-desktop-icons': { member: 'hideDesktopIcons', ...everyRole, call: signature<(hide: boolean) => unknown>(1) },
});

export const permissionsPushes = definePushes({
  'permissions:changed': {
    member: 'onPermissionsChanged',
    bridges: ['main', 'permissions'],
    call: signature<(statuses: unknown) => void>(1),
  },
  'global-shortcut:status-updated': {
    member: 'onGlobalShortcutStatusChanged',
    call: signature<(status: unknown) => void>(1),
  },
});
