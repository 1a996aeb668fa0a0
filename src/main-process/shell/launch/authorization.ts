import { shouldRunShortcutOnboarding } from '#contracts/application/preferences';
import { appState } from '../../app-state';
import { isMac } from '../../platform';
import { services } from '../../services';

const areAllPermissionsGranted = () =>
  Object.values(services.permissions.getPermissionStatuses()).every((status) => status === 'granted');

function hasCompletedOnboarding(): boolean {
  const { preferences } = appState;
  return !isMac() || (preferences.mediaPermissionsVerified && !shouldRunShortcutOnboarding(preferences));
}

const needsMacOnboarding = () => !hasCompletedOnboarding() || (isMac() && !areAllPermissionsGranted());

/** Signed in, but a permission or a step of the onboarding is missing. */
export const isPermissionGatePending = () => services.account.hasVerifiedActiveSession() && needsMacOnboarding();

/** Signed in, and nothing is missing: the main application may be used. */
export const isFullyAuthorized = () => services.account.hasVerifiedActiveSession() && !needsMacOnboarding();

/** A capture tells by itself when the screen's permission was taken back, so this doesn't wait for the system's answers. */
export const canBeginTrustedAreaCapture = () => services.account.hasVerifiedActiveSession() && hasCompletedOnboarding();
