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

/** Whether a signed-in user lacks a permission or a step of the onboarding. */
export const isPermissionGatePending = () => services.account.hasVerifiedActiveSession() && needsMacOnboarding();

/** Whether the user is signed in, and has all permissions and finished the onboarding. */
export const isFullyAuthorized = () => services.account.hasVerifiedActiveSession() && !needsMacOnboarding();

/**
 * Whether an area capture may start. Doesn't check the system's permissions, which would take time; the capture itself
 * notices if one was revoked.
 */
export const canBeginTrustedAreaCapture = () => services.account.hasVerifiedActiveSession() && hasCompletedOnboarding();
