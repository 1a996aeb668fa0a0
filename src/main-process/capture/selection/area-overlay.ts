/**
 * Manages the window on which the user draws an area. The window is hidden between selections and still contains the
 * last one. It is therefore shown transparent first, and becomes visible once its page has drawn the new state.
 */
import { app, type BrowserWindow, type Display } from 'electron';
import type { PayloadOf, PushChannelName } from '#contracts/channels';
import { appWindows, isLiveWindow } from '../../app-state';
import { services } from '../../services';
import { sendToPage } from '../../shell/ipc/register-ipc';
import { showWithoutFocus } from '../floating-window';
import { traceAreaCapture } from './area-capture-trace';
import { createSelectionOverlay, disableInput, enableInput, OVERLAY_IDLE_TEARDOWN_MS } from './selection-overlay';

/**
 * Time after which the area selection's overlay becomes visible even if its page hasn't answered, because it already
 * catches all clicks.
 */
const REVEAL_FALLBACK_MS = 200;

let isPageReady = false;
let lastToken = 0;
/**
 * Set while the area selection's overlay is shown fully transparent. It becomes visible when its page returns this
 * token.
 */
let stagedReveal: { token: number; traceId: number; fallback: NodeJS.Timeout } | null = null;
let idleTimer: NodeJS.Timeout | undefined;

export const getAreaOverlay = (): BrowserWindow | null =>
  isLiveWindow(appWindows.areaOverlay) ? appWindows.areaOverlay : null;

/** Whether the page of the area selection can receive messages. Earlier messages would be lost. */
export const isAreaPageListening = (): boolean => isPageReady && getAreaOverlay()?.webContents.isLoading() === false;

export function sendToAreaOverlay<Name extends PushChannelName>(channel: Name, ...payload: PayloadOf<Name>): void {
  const overlay = getAreaOverlay();
  if (overlay) sendToPage(overlay.webContents, channel, ...payload);
}

export function sendOverlayBounds(): void {
  const overlay = getAreaOverlay();
  if (overlay) sendToAreaOverlay('overlay-bounds', overlay.getBounds());
}

export function acceptAreaPage(): void {
  isPageReady = true;
}

/** Returns a token for a message. The page returns the token once it has drawn the change. */
export const nextToken = (): number => ++lastToken;

/** Clears the page of the area selection. Returns a token that the page sends back once it has drawn the change. */
export function resetAreaPage({ showInstructions = true } = {}): number {
  const token = nextToken();
  sendToAreaOverlay('area-message', { type: 'reset', token, showInstructions });
  return token;
}

export const keepAreaOverlay = () => clearTimeout(idleTimer);

function unstageReveal(): void {
  clearTimeout(stagedReveal?.fallback);
  stagedReveal = null;
}

/**
 * Creates the overlay's window. `handleLost` is called if the window closes by itself, for instance because its page
 * has crashed.
 */
export function createAreaOverlay(
  display: Display,
  query: Record<string, string>,
  handleLost: () => void,
): BrowserWindow {
  isPageReady = false;
  const overlay = createSelectionOverlay(display, {
    route: '/area-select',
    title: 'Area selection',
    query,
  });
  appWindows.areaOverlay = overlay;
  overlay.once('closed', () => {
    if (appWindows.areaOverlay !== overlay) return;
    forgetAreaOverlay();
    handleLost();
  });
  return overlay;
}

interface Showing {
  /** Whether to activate our application. If false, the application in which the user works stays active. */
  isActive: boolean;
  traceId: number;
  /** The overlay stays transparent until its page returns this token. If undefined, it becomes visible immediately. */
  token: number | undefined;
}

export function showAreaOverlay(overlay: BrowserWindow, { isActive, traceId, token }: Showing): void {
  keepAreaOverlay();
  unstageReveal();
  enableInput(overlay);
  // Shows the area selection's overlay transparent at first, so that its page can clear the old selection. A page that
  // is still loading has none.
  const isStaged = token !== undefined && isAreaPageListening();
  overlay.setOpacity(isStaged ? 0 : 1);
  if (isStaged) {
    const fallback = setTimeout(() => {
      unstageReveal();
      getAreaOverlay()?.setOpacity(1);
      traceAreaCapture(traceId, 'overlay-reveal-fallback');
    }, REVEAL_FALLBACK_MS);
    stagedReveal = { token, traceId, fallback };
  }
  showWithoutFocus(overlay);
  if (!isActive) {
    traceAreaCapture(traceId, 'overlay-shown-inactive');
    return;
  }
  app.focus({ steal: true });
  overlay.focus();
  overlay.webContents.focus();
  traceAreaCapture(traceId, 'overlay-shown-active');
}

/** Makes the area selection's overlay visible once its page has drawn the change that belongs to the token. */
export function revealAreaOverlay(token: unknown): void {
  if (!stagedReveal || stagedReveal.token !== token) return;
  const { traceId } = stagedReveal;
  unstageReveal();
  getAreaOverlay()?.setOpacity(1);
  traceAreaCapture(traceId, 'overlay-clean-paint-revealed');
}

/** Hides the area selection's overlay and clears its page for the next selection. */
export function hideAreaOverlay(): void {
  unstageReveal();
  const overlay = getAreaOverlay();
  if (!overlay) return;
  disableInput(overlay);
  overlay.hide();
  overlay.setOpacity(0);
  resetAreaPage({ showInstructions: false });
  keepAreaOverlay();
  idleTimer = setTimeout(() => {
    if (getAreaOverlay() === overlay && !overlay.isVisible()) closeAreaOverlay();
  }, OVERLAY_IDLE_TEARDOWN_MS);
}

function forgetAreaOverlay(): void {
  appWindows.areaOverlay = null;
  isPageReady = false;
  unstageReveal();
  keepAreaOverlay();
}

export function closeAreaOverlay(): void {
  const overlay = getAreaOverlay();
  forgetAreaOverlay();
  if (!overlay) return;
  disableInput(overlay);
  overlay.close();
  services.shell.ensureDockIcon('area-overlay-closed');
}
