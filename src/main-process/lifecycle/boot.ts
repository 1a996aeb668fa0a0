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

/**
 * Whether the system has started the application at login. False for a later sign-in, after which the user expects to
 * see the dock.
 */
const isLaunchAtLogin = () =>
  !appState.hasStarted && appState.preferences.startAtLogin && app.getLoginItemSettings().wasOpenedAtLogin;

function openDock(): void {
  // False if the system has started the application at login. The dock then stays hidden and the focus doesn't change.
  const isAskedFor = !isLaunchAtLogin();
  if (isAskedFor) services.captureDock.startDockActivationTrace('launch');
  appState.pendingDockActivationFocus = isMac() && isAskedFor;
  services.captureDock.createDockWindow({ showOnReady: isAskedFor });
}

function reportLaunch(): void {
  const userProperties = { shortcut_style: appState.preferences.globalShortcutStyle };
  captureAnalyticsEvent(services.account.getVerifiedUserId(), 'app_launched', {}, userProperties);
}

/**
 * Prepares the card that previews new screenshots after the first window is visible. Does nothing if the user has
 * signed out by then.
 */
async function warmPreviewCard(): Promise<void> {
  await firstWindowSeen;
  if (services.account.hasVerifiedActiveSession()) services.capturePreview.warmCapturePreviewPool();
}

/**
 * Starts the main application for a user who has signed in and finished the onboarding. Called again after a later
 * sign-in.
 */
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

/** Opens the onboarding window if it isn't finished yet, or else the main application. */
export function bootAuthenticatedApp(): void {
  services.account.requireVerifiedActiveSession();
  attemptEach('boot', {
    'open analytics': initializeAnalyticsForVerifiedSession,
    'go on with the shares': () => services.sharing.resumePendingJobsOnLaunch(),
  });
  if (isPermissionGatePending()) services.permissions.createPermissionsWindow();
  else startMainApp();
}
