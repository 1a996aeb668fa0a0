/*
 * Leads a signed-in user from the onboarding window to the main application. Requests from the
 * page pass one common check of sender and session, except for the two that only adjust the
 * window, and then go to the modules for statuses, prompts and shortcuts. Two views of the
 * permissions are in use: the page is shown statuses checked with newly started programs, while
 * the end of the onboarding relies on what this process itself sees. The launch status of the
 * screen permission has to be captured beforehand, or a restart can't be recognised as pending
 * from it.
 */
import { isJsonObject } from '#contracts/base/json';
import type { PermissionGateResult } from '#contracts/capture/permissions';
import type { AnswerOf, RequestChannelName } from '#contracts/channels';
import { appWindows, isLiveWindow } from '../../app-state';
import { isMac } from '../../platform';
import { services } from '../../services';
import type { PermissionService } from '../../services/dock';
import { captureAnalyticsEvent } from '../../shell/analytics/analytics';
import { registerIpc, sendToPage } from '../../shell/ipc/register-ipc';
import { isPermissionsWindowSender } from '../../shell/ipc/sender-windows';
import { updateAppPreferences } from '../../shell/preferences/preferences-service';
import { bringGateForward, fitGateWindow, openGateWindow, setGateClickThrough } from '../../shell/windows/gate-window';
import {
  beginShortcutOnboarding,
  beginShortcutPrompt,
  completeShortcutOnboarding,
  dismissShortcutOnboarding,
  getShortcutOnboardingState,
  getShortcutOnboardingStatus,
  goBackInShortcutOnboarding,
} from '../shortcuts/shortcut-onboarding';
import {
  captureScreenRecordingLaunchStatus,
  getGatePermissionState,
  getPermissionStatuses,
  setRendererVerifiedMedia,
} from './permission-statuses';
import { requestPermission } from './request-permission';
import { openSystemSettings } from './system-settings';

/**
 * Asynchronous because it may have to wait for other programs, unlike getPermissionStatuses.
 */
const getGateStatuses = async () => (await getGatePermissionState()).statuses;

function createPermissionsWindow(): void {
  services.account.requireVerifiedActiveSession();
  // Runs before the early return below, so an existing window that is brought forward gets the
  // offer too.
  if (isMac()) beginShortcutPrompt();
  if (bringGateForward(appWindows.permissions)) return;
  const window = openGateWindow({ route: '/permissions', role: 'permissions', title: 'Welcome to Lumarek' });
  appWindows.permissions = window;
  // Sends the present permissions when the window gets the focus. The user may have changed them in the system's
  // settings.
  window.on('focus', async () => sendToPage(window.webContents, 'permissions:changed', await getGateStatuses()));
  window.once('closed', () => {
    // Clears the reference only if it still points to this window. A late "closed" event of an old
    // window must not make a newer one look closed.
    if (appWindows.permissions === window) appWindows.permissions = null;
  });
}

/** Opens the main application at the end of the onboarding, unless a required permission is still missing. */
function finishPermissionsGate(): PermissionGateResult {
  // Uses this process's own view, because the main application will run in it. If only a newly
  // started program sees the screen permission, the page shows "granted" with a pending restart,
  // but the gate stays shut until this process sees it too. Devices that the page has verified do
  // count.
  const statuses = getPermissionStatuses();
  if (Object.values(statuses).some((status) => status !== 'granted')) return { ok: false, statuses };
  updateAppPreferences({ mediaPermissionsVerified: true });
  // Reports the end of the onboarding from the main process, because the page closes before its own request could
  // finish.
  captureAnalyticsEvent(services.account.getVerifiedUserId(), 'onboarding_completed');
  appWindows.permissions?.close();
  // Doesn't wait for the "closed" event, so the reference is already empty when the main
  // application boots.
  appWindows.permissions = null;
  services.lifecycle.bootAuthenticatedApp();
  return { ok: true };
}

export const permissions: PermissionService = {
  getPermissionStatuses,
  createPermissionsWindow,
  captureScreenRecordingLaunchStatus,
};

/** Registers a channel that only the onboarding window of a signed-in user may use. */
function registerGateIpc<Name extends RequestChannelName>(
  channel: Name,
  answer: (...args: unknown[]) => AnswerOf<Name> | Promise<AnswerOf<Name>>,
): void {
  // Checks at each request, not at registration, because the session can end while the window is
  // open. The handler receives only the page's arguments, without the event, and its errors reject
  // the page's request.
  registerIpc(channel, ({ sender }, ...args) => {
    if (!isPermissionsWindowSender(sender)) throw new Error('Invalid permissions window sender.');
    services.account.requireVerifiedActiveSession();
    return answer(...args);
  });
}

/**
 * Lets the onboarding page decide where its window is click-through, because the window is larger than its visible
 * panel.
 */
function registerGateWindowChannels(): void {
  registerIpc('permissions:set-ignore-mouse-events', (_event, isIgnored, options) => {
    // A request can still arrive while the window is closing, so a window that is no longer live
    // is left alone. The same holds for fitting its size.
    if (isLiveWindow(appWindows.permissions)) setGateClickThrough(appWindows.permissions, isIgnored, options);
  });
  registerIpc('permissions:fit-window-to-panel', (_event, width, height) => {
    if (isLiveWindow(appWindows.permissions)) fitGateWindow(appWindows.permissions, width, height);
  });
}

export function registerPermissionsGate(): void {
  registerGateIpc('permissions:onboarding-entry', () => ({ ok: true as const }));
  registerGateIpc('permissions:get-status', getGateStatuses);
  registerGateIpc('permissions:request', async (key, options) => {
    // The arguments come from the page as unknown values. Only an object whose openSettings is
    // exactly true asks for the settings; anything else means the normal prompt.
    await requestPermission(key, isJsonObject(options) && options.openSettings === true);
    return getGateStatuses();
  });
  registerGateIpc('permissions:verify-media', (verified) => {
    // A value that isn't an object changes nothing, but the page still gets the current statuses.
    if (isJsonObject(verified)) setRendererVerifiedMedia(verified);
    return getGateStatuses();
  });
  registerGateIpc('permissions:restart-state', async () => {
    const { restartPending } = await getGatePermissionState();
    return { restartPending };
  });
  // Discards the result of the restart, so the page gets no value back.
  registerGateIpc('permissions:relaunch', () => void services.lifecycle.restart('relaunch'));
  registerGateIpc('permissions:continue', finishPermissionsGate);
  registerGateIpc('permissions:shortcut-onboarding-state', getShortcutOnboardingState);
  registerGateIpc('permissions:shortcut-onboarding-dismiss', dismissShortcutOnboarding);
  registerGateIpc('permissions:shortcut-onboarding-begin', beginShortcutOnboarding);
  registerGateIpc('permissions:shortcut-onboarding-back', goBackInShortcutOnboarding);
  registerGateIpc('permissions:shortcut-onboarding-status', getShortcutOnboardingStatus);
  registerGateIpc('permissions:open-keyboard-shortcut-settings', () => openSystemSettings('keyboard'));
  registerGateIpc('permissions:shortcut-onboarding-complete', completeShortcutOnboarding);
  // Shares its function with "permissions:continue", so leaving through the shortcut step needs
  // the same permissions.
  registerGateIpc('permissions:shortcut-onboarding-finish', finishPermissionsGate);
  registerGateWindowChannels();
}
