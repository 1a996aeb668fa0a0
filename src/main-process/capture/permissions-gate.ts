/*
 * Decides when a signed-in user may leave the onboarding window for the main application. The page
 * talks to it through the channels registered at the end, whose handlers check the sender and the
 * session before they do anything else. Statuses are read from the system at each call, so a
 * change in the settings shows at the next request or focus. Only the screen permission also has a
 * remembered value, taken at launch, which has to be read before a pending restart can be
 * recognised.
 */
import { type IpcMainInvokeEvent, systemPreferences } from 'electron';
import type { PermissionStatus, PermissionStatuses } from '#contracts/permissions';
import { appState, appWindows } from '../app-state';
import { isMac } from '../platform';
import { type PermissionService, services } from '../services';
import { captureAnalyticsEvent } from '../shell/analytics';
import { bringGateForward, openGateWindow } from '../shell/gate-window';
import { updateAppPreferences } from '../shell/preferences-service';
import { registerIpc, sendToPage } from '../shell/register-ipc';
import { isPermissionsWindowSender } from '../shell/sender-windows';

/** Null until the start has read it. */
let screenRecordingGrantedAtLaunch: boolean | null = null;

function getMediaStatus(medium: 'screen' | 'microphone' | 'camera'): PermissionStatus {
  const status = systemPreferences.getMediaAccessStatus(medium);
  // Folds the remaining answers into one, so "restricted" and "unknown" both become "denied".
  return status === 'granted' || status === 'not-determined' ? status : 'denied';
}

function getAccessibilityStatus(): PermissionStatus {
  if (systemPreferences.isTrustedAccessibilityClient(false)) return 'granted';
  // The system doesn't tell "never asked" from "refused".
  return appState.preferences.accessibilityPromptSeen ? 'denied' : 'not-determined';
}

function getPermissionStatuses(): PermissionStatuses {
  // Other systems count as fully granted, so there the gate can be finished at once.
  if (!isMac()) {
    return { screenRecording: 'granted', accessibility: 'granted', microphone: 'granted', camera: 'granted' };
  }
  return {
    screenRecording: getMediaStatus('screen'),
    accessibility: getAccessibilityStatus(),
    microphone: getMediaStatus('microphone'),
    camera: getMediaStatus('camera'),
  };
}

function createPermissionsWindow(): void {
  services.account.requireVerifiedActiveSession();
  const { shortcutOnboardingSeen, globalShortcutStyle, shortcutOnboardingStage } = appState.preferences;
  // Offers the new shortcuts only to users who have neither seen the offer nor chosen the command
  // style. The stage must still be "none", so that reopening the window doesn't throw back a setup
  // in progress.
  if (isMac() && !shortcutOnboardingSeen && globalShortcutStyle !== 'command' && shortcutOnboardingStage === 'none') {
    updateAppPreferences({ shortcutOnboardingStage: 'prompt' });
  }
  if (bringGateForward(appWindows.permissions)) return;
  const window = openGateWindow('/permissions', 'permissions', 'Welcome to Lumarek');
  appWindows.permissions = window;
  window.on('focus', () => sendToPage(window.webContents, 'permissions:changed', getPermissionStatuses()));
  window.once('closed', () => {
    // The comparison protects a newer window: if this one closes after another has taken its
    // place, the reference to the new one stays.
    if (appWindows.permissions === window) appWindows.permissions = null;
  });
}

function finishPermissionsGate(): { ok: true } | { ok: false; statuses: PermissionStatuses } {
  const statuses = getPermissionStatuses();
  // A single missing permission stops the gate before anything is stored, reported or closed.
  if (Object.values(statuses).some((status) => status !== 'granted')) return { ok: false, statuses };
  updateAppPreferences({ mediaPermissionsVerified: true });
  captureAnalyticsEvent(services.account.getVerifiedUserId(), 'onboarding_completed');
  appWindows.permissions?.close();
  // Clears the reference at once, without waiting for the "closed" event, so that the application
  // starts with no onboarding window on record.
  appWindows.permissions = null;
  services.shell.bootAuthenticatedApp();
  return { ok: true };
}

export const permissions: PermissionService = {
  getPermissionStatuses,
  createPermissionsWindow,
  captureScreenRecordingLaunchStatus() {
    if (isMac()) screenRecordingGrantedAtLaunch = getMediaStatus('screen') === 'granted';
  },
  // Compares strictly with false, because null means that the launch status was never read. Denied
  // at launch and granted now gives true; granted both times gives false.
  isScreenRecordingRestartPending: () =>
    isMac() && screenRecordingGrantedAtLaunch === false && getMediaStatus('screen') === 'granted',
};

/** Passes only the onboarding window of a signed-in user. */
function assertOnboarding({ sender }: IpcMainInvokeEvent): void {
  // Checks the sender before the session, so a foreign window gets the same error whether or not a
  // user is signed in.
  if (!isPermissionsWindowSender(sender)) throw new Error('Invalid permissions window sender.');
  services.account.requireVerifiedActiveSession();
}

export function registerPermissionsGate(): void {
  registerIpc('permissions:onboarding-entry', (event) => {
    assertOnboarding(event);
    return { ok: true as const };
  });
  registerIpc('permissions:get-status', (event) => {
    assertOnboarding(event);
    return getPermissionStatuses();
  });
  registerIpc('permissions:shortcut-onboarding-dismiss', (event) => {
    assertOnboarding(event);
    updateAppPreferences({ shortcutOnboardingSeen: true, shortcutOnboardingStage: 'none' });
    return { ok: true as const, globalShortcutStyle: appState.preferences.globalShortcutStyle };
  });
  registerIpc('permissions:continue', (event) => {
    assertOnboarding(event);
    return finishPermissionsGate();
  });
}
