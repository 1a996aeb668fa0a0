import { shouldRunShortcutOnboarding } from '#contracts/preferences';
import { appState } from '../app-state';
import { isMac } from '../platform';
import { services } from '../services';

const areAllPermissionsGranted = () =>
  Object.values(services.permissions.getPermissionStatuses()).every((status) => status === 'granted');

function needsMacOnboarding(): boolean {
  if (!isMac()) return false;
  const { preferences } = appState;
  return (
    !areAllPermissionsGranted() || !preferences.mediaPermissionsVerified || shouldRunShortcutOnboarding(preferences)
  );
}

/** Signed in, but a permission or a step of the onboarding is missing. */
export const isPermissionGatePending = () => services.account.hasVerifiedActiveSession() && needsMacOnboarding();

/** Signed in, and nothing is missing: the main application may be used. */
export const isFullyAuthorized = () => services.account.hasVerifiedActiveSession() && !needsMacOnboarding();
