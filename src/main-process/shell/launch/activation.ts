import type { BrowserWindow } from 'electron';
import { appState, appWindows, isLiveWindow } from '../../app-state';
import { isMac } from '../../platform';
import { services } from '../../services';
import { getPreferredEditorWindow } from '../windows/active-editor-window';
import { hasVisiblePrimaryAppWindow, reinforceDockIcon } from '../windows/dock-icon';
import { isPermissionGatePending } from './authorization';
import { restoreSession } from './restore-session';

/** True if a link asked for the application before it had started. */
let isActivationDeferred = false;

function focusPrimaryWindow(window: BrowserWindow): void {
  if (window.isMinimized()) window.restore();
  if (!window.isVisible()) window.show();
  window.moveTop();
  window.focus();
}

/** Brings the editor or the library to the front. Returns false if neither is open. */
function focusPreferredWindow(): boolean {
  const editor = getPreferredEditorWindow();
  if (editor) {
    focusPrimaryWindow(editor);
    reinforceDockIcon('editor-window-focused');
    return true;
  }
  if (isLiveWindow(appWindows.library)) {
    focusPrimaryWindow(appWindows.library);
    reinforceDockIcon('dashboard-window-focused');
    return true;
  }
  return false;
}

/** Opens the sign-in or onboarding if the user still needs it. Returns false otherwise. */
export function openPendingGate(): boolean {
  if (!services.account.hasVerifiedActiveSession()) {
    services.captureDock.traceDock('activation-restoring-session');
    void restoreSession();
    return true;
  }
  if (isPermissionGatePending()) {
    services.captureDock.traceDock('activation-permissions-gate');
    services.permissions.createPermissionsWindow();
    return true;
  }
  return false;
}

function bringApplicationForward(): void {
  if (focusPreferredWindow()) {
    services.captureDock.traceDock('activation-focused-preferred-window');
    appState.pendingDockActivationFocus = false;
    return;
  }
  appState.pendingDockActivationFocus = isMac();
  services.captureDock.traceDock('app-focus-deferred');
  services.captureDock.showDefaultDockViewForActivation();
}

/** Handles a link that opens the application. */
export function openLumarekApp(): void {
  if (!appState.hasStarted) isActivationDeferred = true;
  else if (!openPendingGate()) bringApplicationForward();
}

/** Handles a click on the application's icon, or a second start of the application. */
export function handleActivation(): void {
  services.captureDock.startDockActivationTrace('activate');
  // Opens no other windows if only a screenshot's preview card is visible, because clicking the card also activates the
  // application.
  const onlyTheCardIsVisible =
    isLiveWindow(appWindows.capturePreview) && appWindows.capturePreview.isVisible() && !hasVisiblePrimaryAppWindow();
  if (onlyTheCardIsVisible) {
    services.captureDock.traceDock('activation-ignored-capture-preview');
    return;
  }
  if (openPendingGate()) return;
  reinforceDockIcon('app-activate');
  bringApplicationForward();
}

/** Handles activations of the application from now on, including one that came during the start. */
export function acceptActivations(): void {
  appState.hasStarted = true;
  if (isActivationDeferred) openLumarekApp();
}
