import { systemPreferences } from 'electron';
import type { PermissionStatus, PermissionStatuses } from '#contracts/capture/permissions';
import { appState } from '../../app-state';
import { isMac } from '../../platform';
import { validateScreencaptureAccess } from '../screenshot/screencapture-access';
import { preflightScreenRecordingAccess } from './screen-permission';

type PageMedium = 'microphone' | 'camera';

interface GatePermissionState {
  statuses: PermissionStatuses;
  /** True if the user has allowed screen recording, but the application must be restarted before it takes effect. */
  restartPending: boolean;
}

/**
 * Devices that the onboarding page could open. This is more reliable than the system's status, which may be outdated.
 */
const rendererVerifiedMediaPermissions = new Set<PageMedium>();
/** Whether screen recording was allowed when the application started. Null until the start has read the permission. */
let screenRecordingGrantedAtLaunch: boolean | null = null;

/**
 * Returns the status of a permission. Other results, such as a restriction by the machine's administrator, count as
 * denied.
 */
export function getMediaStatus(medium: PageMedium | 'screen'): PermissionStatus {
  const status = systemPreferences.getMediaAccessStatus(medium);
  return status === 'granted' || status === 'not-determined' ? status : 'denied';
}

function getAccessibilityStatus(): PermissionStatus {
  if (systemPreferences.isTrustedAccessibilityClient(false)) return 'granted';
  // Uses our own record of the prompt, because the system doesn't distinguish between "never asked" and "denied".
  return appState.preferences.accessibilityPromptSeen ? 'denied' : 'not-determined';
}

/** Returns the permissions as the system reports them to this process. */
export function getPermissionStatuses(): PermissionStatuses {
  if (!isMac()) {
    return { screenRecording: 'granted', accessibility: 'granted', microphone: 'granted', camera: 'granted' };
  }
  const getPageMediumStatus = (medium: PageMedium) =>
    rendererVerifiedMediaPermissions.has(medium) ? 'granted' : getMediaStatus(medium);
  return {
    screenRecording: getMediaStatus('screen'),
    accessibility: getAccessibilityStatus(),
    microphone: getPageMediumStatus('microphone'),
    camera: getPageMediumStatus('camera'),
  };
}

/** Stores which devices the onboarding page could open. */
export function setRendererVerifiedMedia(verified: Record<string, unknown>): void {
  for (const medium of ['microphone', 'camera'] as const) {
    if (verified[medium] === true) rendererVerifiedMediaPermissions.add(medium);
    else if (verified[medium] === false) rendererVerifiedMediaPermissions.delete(medium);
  }
}

export function captureScreenRecordingLaunchStatus(): void {
  if (isMac()) screenRecordingGrantedAtLaunch = getMediaStatus('screen') === 'granted';
}

const isScreenRecordingRestartPending = () =>
  isMac() && screenRecordingGrantedAtLaunch === false && getMediaStatus('screen') === 'granted';

/**
 * Returns the permissions for the onboarding page. The system's answer to this process may be outdated, so it is
 * checked with newly started programs.
 */
export async function getGatePermissionState(): Promise<GatePermissionState> {
  const statuses = getPermissionStatuses();
  let restartPending = isScreenRecordingRestartPending();
  if (!isMac()) return { statuses, restartPending };
  if (statuses.screenRecording !== 'granted' && (await preflightScreenRecordingAccess())) {
    statuses.screenRecording = 'granted';
    restartPending = true;
  }
  if (statuses.screenRecording === 'granted' && !(await validateScreencaptureAccess())) {
    statuses.screenRecording = 'not-determined';
    restartPending = false;
  }
  return { statuses, restartPending };
}
