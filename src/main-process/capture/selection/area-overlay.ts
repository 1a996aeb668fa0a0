/**
 * The window on which a person draws an area. It is kept hidden between two selections, still with the picture of the
 * last one: it comes back invisible, and is revealed once its page has drawn what the next one begins with.
 */
import { app, type BrowserWindow, type Display } from 'electron';
import type { PayloadOf, PushChannelName } from '#contracts/channels';
import { appWindows, isLiveWindow } from '../../app-state';
import { services } from '../../services';
import { sendToPage } from '../../shell/ipc/register-ipc';
import { showWithoutFocus } from '../floating-window';
import { traceAreaCapture } from './area-capture-trace';
import { createSelectionOverlay, OVERLAY_IDLE_TEARDOWN_MS, releaseInput, takeInput } from './selection-overlay';

/** A page that says nothing must not keep the overlay invisible: it takes every click. */
const REVEAL_FALLBACK_MS = 200;

let isPageReady = false;
let lastToken = 0;
/** The overlay is shown fully transparent until its page sends this token back. */
let stagedReveal: { token: number; traceId: number; fallback: NodeJS.Timeout } | null = null;
let idleTimer: NodeJS.Timeout | undefined;

export const getAreaOverlay = (): BrowserWindow | null =>
  isLiveWindow(appWindows.areaOverlay) ? appWindows.areaOverlay : null;

/** The page would miss what it is sent before it has subscribed. */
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

/** The page sends a message's token back once the change is on screen. */
export const nextToken = (): number => ++lastToken;

/** Clears what the page shows. Gives the token that the page sends back once that is drawn. */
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

/** `handleLost` is told when the window goes without having been closed here, with its page for instance. */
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
  /** Brings the whole application forward. Otherwise the person goes on in the one they use. */
  isActive: boolean;
  traceId: number;
  /** The overlay stays transparent until its page sends this token back. Without a token, it is visible at once. */
  token: number | undefined;
}

export function showAreaOverlay(overlay: BrowserWindow, { isActive, traceId, token }: Showing): void {
  keepAreaOverlay();
  unstageReveal();
  takeInput(overlay);
  // A page that is still loading shows nothing of an earlier selection.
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

/** The page has drawn what it was asked for with this token. */
export function revealAreaOverlay(token: unknown): void {
  if (!stagedReveal || stagedReveal.token !== token) return;
  const { traceId } = stagedReveal;
  unstageReveal();
  getAreaOverlay()?.setOpacity(1);
  traceAreaCapture(traceId, 'overlay-clean-paint-revealed');
}

/** Takes the overlay off the screen, and clears it for the next time. */
export function hideAreaOverlay(): void {
  unstageReveal();
  const overlay = getAreaOverlay();
  if (!overlay) return;
  releaseInput(overlay);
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
  releaseInput(overlay);
  overlay.close();
  services.shell.ensureDockIcon('area-overlay-closed');
}
