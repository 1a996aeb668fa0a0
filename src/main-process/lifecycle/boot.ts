import { app } from 'electron';
import { appState, appWindows, isLiveWindow } from '../app-state';
import { isMac } from '../platform';
import { services } from '../services';
import { captureAnalyticsEvent, initializeAnalyticsForVerifiedSession } from '../shell/analytics/analytics';
import { attemptEach } from '../shell/attempt';
import { sendToPage } from '../shell/ipc/register-ipc';
import { isPermissionGatePending } from '../shell/launch/authorization';
import { flushPendingProjectOpen } from '../shell/launch/opened-projects';
import { buildApplicationMenu } from '../shell/menus/application-menu';
import { applyStartAtLoginPreference, applyStatusMenuPreference } from '../shell/preferences/preferences-service';
import { initializeAppUpdater, onAppUpdateStatusChange } from '../shell/updates/app-updater';
import { reinforceDockIcon } from '../shell/windows/dock-icon';
import { firstWindowSeen } from './first-window';

let stopPushingUpdateStatus: (() => void) | null = null;

export function pushUpdateStatusToDock(): void {
  stopPushingUpdateStatus ??= onAppUpdateStatusChange((status) => {
    if (isLiveWindow(appWindows.dock)) sendToPage(appWindows.dock.webContents, 'app:update-status', status);
  });
}

export function stopPushingUpdateStatusToDock(): void {
  stopPushingUpdateStatus?.();
  stopPushingUpdateStatus = null;
}

/** False after the first start: a user who signs in later in the same run is there, and wants to see the dock. */
const isLaunchAtLogin = () =>
  !appState.hasStarted && appState.preferences.startAtLogin && app.getLoginItemSettings().wasOpenedAtLogin;

function openDock(): void {
  // A launch at login leaves the focus where it is and the dock out of sight.
  const isAskedFor = !isLaunchAtLogin();
  if (isAskedFor) services.captureDock.startDockActivationTrace('launch');
  appState.pendingDockActivationFocus = isMac() && isAskedFor;
  services.captureDock.createDockWindow({ showOnReady: isAskedFor });
}

function reportLaunch(): void {
  const userProperties = { shortcut_style: appState.preferences.globalShortcutStyle };
  captureAnalyticsEvent(services.account.getVerifiedUserId(), 'app_launched', {}, userProperties);
}

/** Only the first screenshot needs it. Until then the user may have signed out again. */
async function warmPreviewCard(): Promise<void> {
  await firstWindowSeen;
  if (services.account.hasVerifiedActiveSession()) services.capturePreview.warmCapturePreviewPool();
}

/** Starts what a signed-in and onboarded user works with. It also runs again after the next sign-in. */
function startMainApp(): void {
  attemptEach('main app', {
    'report the launch': reportLaunch,
    'open the dock': openDock,
    'show the status menu': applyStatusMenuPreference,
    'set the login item': applyStartAtLoginPreference,
    'register the shortcuts': () => services.globalShortcuts.registerDockGlobalShortcuts(),
    'show the Dock icon': () => reinforceDockIcon('app-ready'),
    'warm the preview card': () => void warmPreviewCard(),
    'follow the updater': pushUpdateStatusToDock,
    'start the updater': initializeAppUpdater,
    'build the menu': buildApplicationMenu,
    'open the waiting project': () => void flushPendingProjectOpen(),
  });
}

/** Opens the onboarding window while something is missing there, and the main application otherwise. */
export function bootAuthenticatedApp(): void {
  services.account.requireVerifiedActiveSession();
  attemptEach('boot', {
    'open analytics': initializeAnalyticsForVerifiedSession,
    'go on with the shares': () => services.sharing.resumePendingJobsOnLaunch(),
  });
  if (isPermissionGatePending()) services.permissions.createPermissionsWindow();
  else startMainApp();
}
