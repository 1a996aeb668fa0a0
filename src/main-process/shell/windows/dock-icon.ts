import { app } from 'electron';
import { appState, appWindows, isLiveWindow } from '../../app-state';
import { isMac } from '../../platform';

const DOCK_ICON_RESTORE_DELAYS_MS = [250, 1000];

/** The windows that a person works in; overlays, cards and the sign-in window don't count. */
export function hasVisiblePrimaryAppWindow(): boolean {
  const { dock, recordingEditor, captureEditor, library } = appWindows;
  return [dock, recordingEditor, captureEditor, library].some((window) => isLiveWindow(window) && window.isVisible());
}

/** Shows the icon in the system's Dock while the preferences or a visible window ask for it, and hides it otherwise. */
export function ensureDockIcon(reason = 'ensure'): void {
  if (!isMac() || !app.dock) return;
  if (!appState.preferences.showDockIcon && !hasVisiblePrimaryAppWindow()) {
    app.dock.hide();
    return;
  }
  // Showing the icon takes the focus from the active window, even when it is already there.
  if (app.dock.isVisible()) return;
  try {
    app.setActivationPolicy('regular');
  } catch (error) {
    console.error(`[dock] failed to restore regular activation policy (${reason}):`, error);
  }
  app.dock.show().catch((error) => console.error(`[dock] failed to show dock icon (${reason}):`, error));
}

/** Repeats it after the system has settled, which drops the icon on its own while windows come and go. */
export function reinforceDockIcon(reason: string): void {
  ensureDockIcon(reason);
  for (const delayMs of DOCK_ICON_RESTORE_DELAYS_MS) {
    setTimeout(() => ensureDockIcon(`${reason}+${delayMs}ms`), delayMs).unref();
  }
}
