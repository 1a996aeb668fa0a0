import { app, type BrowserWindow } from 'electron';
import { appState } from '../../app-state';
import { isMac } from '../../platform';
import { services } from '../../services';
import { showWithoutFocus } from '../floating-window';
import { releaseDockInput, riseAboveDialogs, setDockKeyboardFocus, startDockCursorPolling } from './dock-mouse';
import { positionDockForReveal } from './dock-placement';
import { dockState, getDock } from './dock-state';
import { traceDock } from './dock-trace';

/** A page that says nothing must not keep the dock invisible. */
const SHORTCUT_FALLBACK_MS = 700;
const ACTIVATION_FALLBACK_MS = 500;

let revealTimer: NodeJS.Timeout | undefined;
/** The page was asked for a view, and has not said that it is drawn. */
let isRevealDue = false;

/** Without making the application active. */
function showDock(dock: BrowserWindow): void {
  positionDockForReveal();
  showWithoutFocus(dock);
  // macOS sends no event for a window that was hidden only a moment before: nobody could click the dock, and its page
  // wouldn't ask for the keyboard again.
  startDockCursorPolling();
  if (dockState.takesKeyboard) setDockKeyboardFocus(true);
}

/** Makes the dock visible as it is. */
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

/** For its page. While that has a view to draw, the request is left from what it did before. */
export function hideDockForPage(): void {
  const dock = getDock();
  const isAwaited = isRevealDue && dock?.isVisible() && dock.getOpacity() === 0;
  if (!isAwaited) hideDockWindow();
}

/**
 * Shows the dock's window without a picture, for its page to draw the view that is asked for. True when the page must
 * then say so, false when the dock is in view already.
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
    // The page's answer is still to come, and must not bring back a dock that is hidden by then.
    isRevealDue = true;
  }, fallbackDelayMs);
  return true;
}

export const showDockWindowForShortcut = (): boolean => showTransparently(SHORTCUT_FALLBACK_MS);

/** The same for a person who asked for the application: it then takes the focus. */
export function showDockWindowAfterRendererAck(): boolean {
  const wasShown = getDock()?.isVisible() === true;
  traceDock('activation-reveal-request', { wasShown });
  const mustAcknowledge = showTransparently(ACTIVATION_FALLBACK_MS);
  traceDock(mustAcknowledge ? 'activation-reveal-show-transparent' : 'activation-reveal-already-visible');
  completePendingDockActivation('activation-reveal', { afterNativeShowBoundary: mustAcknowledge && !wasShown });
  return mustAcknowledge;
}

/**
 * The page has drawn the view that it was asked for, with its bar in the first pose of its entry: from now on somebody
 * may see it.
 */
export function acknowledgeRenderedDock(): void {
  traceDock('renderer-reveal-ack', { isRevealDue });
  const wasHiddenMeanwhile = isRevealDue && !getDock()?.isVisible();
  isRevealDue = false;
  // A later command may have hidden the dock meanwhile, for instance to capture the screen.
  if (!wasHiddenMeanwhile) revealDockWindow();
}

/**
 * Brings the application forward for the person who asked for it. To be done after the dock is shown: the system drops
 * the activation when a panel that can't take the focus comes up right behind it. Once the system has shown the panel,
 * an application that isn't active has only lost that race; at any other moment the person has turned to another one.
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
