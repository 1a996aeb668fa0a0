import { app, type BrowserWindow } from 'electron';
import { appState } from '../../app-state';
import { isMac } from '../../platform';
import { services } from '../../services';
import { showWithoutFocus } from '../floating-window';
import { releaseDockInput, riseAboveDialogs, setDockKeyboardFocus, startDockCursorPolling } from './dock-mouse';
import { positionDockForReveal } from './dock-placement';
import { dockState, getDock } from './dock-state';
import { traceDock } from './dock-trace';

/** Time after which the dock is shown even if its page hasn't confirmed the new view. */
const SHORTCUT_FALLBACK_MS = 700;
const ACTIVATION_FALLBACK_MS = 500;

let revealTimer: NodeJS.Timeout | undefined;
/** True while the dock's page hasn't confirmed that it has drawn the requested view. */
let isRevealDue = false;

/** Shows the dock's window without activating the application. */
function showDock(dock: BrowserWindow): void {
  positionDockForReveal();
  showWithoutFocus(dock);
  // Starts watching the cursor here, because macOS sends no "show" event for a window that was hidden a moment before.
  startDockCursorPolling();
  if (dockState.takesKeyboard) setDockKeyboardFocus(true);
}

/** Makes the dock visible with its present content. */
export function revealDockWindow(): void {
  clearTimeout(revealTimer);
  const dock = getDock();
  if (!dock) return;
  traceDock('reveal-before');
  isRevealDue = false;
  dock.setOpacity(1);
  if (!dock.isVisible()) showDock(dock);
  services.shell.reinforceDockIcon('dock-revealed');
  traceDock('reveal-after');
}

export function hideDockWindow(): void {
  clearTimeout(revealTimer);
  const dock = getDock();
  if (!dock) return;
  traceDock('hide-before');
  releaseDockInput(dock);
  dock.setOpacity(0);
  dock.hide();
  services.shell.reinforceDockIcon('dock-hidden');
  traceDock('hide-after');
}

/** Hides the dock at its page's request. While a new view is pending, the request is outdated and ignored. */
export function hideDockForPage(): void {
  const dock = getDock();
  const isAwaited = isRevealDue && dock?.isVisible() && dock.getOpacity() === 0;
  if (!isAwaited) hideDockWindow();
}

/**
 * Shows the dock's window fully transparent, so that its page can draw the requested view first. Returns true if the
 * page must confirm the view, or false if the dock is already visible.
 */
function showTransparently(fallbackDelayMs: number): boolean {
  clearTimeout(revealTimer);
  const dock = getDock();
  if (!dock) return false;
  riseAboveDialogs();
  if (dock.isVisible() && dock.getOpacity() > 0) {
    dock.setOpacity(1);
    dock.moveTop();
    services.shell.reinforceDockIcon('dock-raised');
    return false;
  }
  isRevealDue = true;
  dock.setOpacity(0);
  showDock(dock);
  services.shell.reinforceDockIcon('dock-shown-transparently');
  revealTimer = setTimeout(() => {
    traceDock('activation-reveal-fallback-fired', { fallbackDelayMs });
    revealDockWindow();
    // Marks the confirmation by the dock's page as still pending. A late one must not show the dock again if it has
    // been hidden in the meantime.
    isRevealDue = true;
  }, fallbackDelayMs);
  return true;
}

export const showDockWindowForShortcut = (): boolean => showTransparently(SHORTCUT_FALLBACK_MS);

/**
 * Shows the dock once its page has drawn the new view, and activates the application, because the user asked for the
 * dock.
 */
export function showDockWindowAfterRendererAck(): boolean {
  const wasShown = getDock()?.isVisible() === true;
  traceDock('activation-reveal-request', { wasShown });
  const mustAcknowledge = showTransparently(ACTIVATION_FALLBACK_MS);
  traceDock(mustAcknowledge ? 'activation-reveal-show-transparent' : 'activation-reveal-already-visible');
  completePendingDockActivation('activation-reveal', { afterNativeShowBoundary: mustAcknowledge && !wasShown });
  return mustAcknowledge;
}

/** Makes the dock visible. Called when its page has drawn the requested view. */
export function acknowledgeRenderedDock(): void {
  traceDock('renderer-reveal-ack', { isRevealDue });
  const wasHiddenMeanwhile = isRevealDue && !getDock()?.isVisible();
  isRevealDue = false;
  // Keeps the dock hidden if a later command has hidden it, for instance to capture the screen.
  if (!wasHiddenMeanwhile) revealDockWindow();
}

/**
 * Activates the application after the user has asked for the dock. Call this after showing the dock, because macOS
 * drops the activation if a panel appears right after it.
 */
export function completePendingDockActivation(source: string, { afterNativeShowBoundary = false } = {}): void {
  if (!isMac() || !appState.pendingDockActivationFocus) return;
  appState.pendingDockActivationFocus = false;
  if (!afterNativeShowBoundary && !dockState.isApplicationActive) {
    traceDock('app-focus-skipped', { source });
    return;
  }
  traceDock('app-focus-before', { source });
  app.focus({ steal: true });
  traceDock('app-focus-after', { source });
}
