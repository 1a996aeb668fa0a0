import { app } from 'electron';
import { appState, appWindows, isLiveWindow } from '../../app-state';
import { isMac } from '../../platform';

const DOCK_ICON_RESTORE_DELAYS_MS = [250, 1000];

/** Whether a main window is visible. Overlays, cards and the sign-in window don't count. */
export function hasVisiblePrimaryAppWindow(): boolean {
  const { dock, recordingEditor, captureEditor, library } = appWindows;
  return [dock, recordingEditor, captureEditor, library].some((window) => isLiveWindow(window) && window.isVisible());
}

/**
 * Shows the application's icon in the macOS Dock if the preferences or a visible window require it, and hides it
 * otherwise.
 */
export function ensureDockIcon(reason = 'ensure'): void {
  if (!isMac() || !app.dock) return;
  if (!appState.preferences.showDockIcon && !hasVisiblePrimaryAppWindow()) {
    app.dock.hide();
    return;
  }
  // Does nothing if the application's Dock icon is visible, because showing it again takes the focus from the active
  // window.
  if (app.dock.isVisible()) return;
  try {
    app.setActivationPolicy('regular');
  } catch (error) {
    console.error(`[dock] failed to restore regular activation policy (${reason}):`, error);
  }
  app.dock.show().catch((error) => console.error(`[dock] failed to show dock icon (${reason}):`, error));
}

/**
 * Shows or hides the icon in the macOS Dock again after a delay, because macOS can remove it by itself while windows
 * open and close.
 */
export function reinforceDockIcon(reason: string): void {
  ensureDockIcon(reason);
  for (const delayMs of DOCK_ICON_RESTORE_DELAYS_MS) {
    setTimeout(() => ensureDockIcon(`${reason}+${delayMs}ms`), delayMs).unref();
  }
}
