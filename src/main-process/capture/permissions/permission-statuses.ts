import { systemPreferences } from 'electron';
import type { PermissionStatus, PermissionStatuses } from '#contracts/capture/permissions';
import { appState } from '../../app-state';
import { isMac } from '../../platform';
import { validateScreencaptureAccess } from '../screenshot/screencapture-access';
import { preflightScreenRecordingAccess } from './screen-permission';

type PageMedium = 'microphone' | 'camera';

interface GatePermissionState {
  statuses: PermissionStatuses;
  /** The screen may be recorded, but only by an application that is started afresh. */
  restartPending: boolean;
}

/** Devices that the onboarding page has opened: that proves more than a status, which can still be the old one. */
const rendererVerifiedMediaPermissions = new Set<PageMedium>();
/** Null until the start has read it. */
let screenRecordingGrantedAtLaunch: boolean | null = null;

/** Everything but these two comes down to a refusal: a restriction by the owner of the machine, for instance. */
export function getMediaStatus(medium: PageMedium | 'screen'): PermissionStatus {
  const status = systemPreferences.getMediaAccessStatus(medium);
  return status === 'granted' || status === 'not-determined' ? status : 'denied';
}

function getAccessibilityStatus(): PermissionStatus {
  if (systemPreferences.isTrustedAccessibilityClient(false)) return 'granted';
  // The system doesn't tell "never asked" from "refused".
  return appState.preferences.accessibilityPromptSeen ? 'denied' : 'not-determined';
}

/** As the system tells this process. */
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

/** What the onboarding page found when it tried to open the devices. */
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

/** What the onboarding shows: as the system tells this process, corrected by what fresh programs can really do. */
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
