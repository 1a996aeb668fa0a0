/**
 * Controls the card that briefly shows a new screenshot in a corner of the screen. Its window is created in advance and
 * reused. Each screenshot has a token, `generation`; late events of earlier ones are ignored.
 */
import { EventEmitter } from 'node:events';
import { app, type BrowserWindow, screen } from 'electron';
import type { Size } from '#contracts/base/geometry';
import type { CaptureMode, CapturePreviewPayload } from '#contracts/capture/screenshot';
import { appState, appWindows, isLiveWindow } from '../../app-state';
import { loadSharp } from '../../load-sharp';
import { isMac } from '../../platform';
import type { CapturePreviewService } from '../../services/screenshots';
import { sendToPage } from '../../shell/ipc/register-ipc';
import { hasVisiblePrimaryAppWindow } from '../../shell/windows/dock-icon';
import { createFloatingWindow, showWithoutFocus } from '../floating-window';
import { areaSelection } from '../selection/area-selection';
import { pickers } from '../selection/pickers';
import { isSelecting, selectionEvents } from '../selection/selection-overlay';
import { CAPTURE_PREVIEW_SIZE } from './preview-thumbnail';

const MARGIN = 8;
const AUTOCLOSE_MS = 5000;
/** Time limit for the exit animation of the screenshot's preview card. */
const EXIT_MS = 320;
/** How long the screenshot's preview card shows "Copied". */
const COPIED_MS = 1000;
const PAGE_READY_LIMIT_MS = 1500;
const IMAGE_READY_LIMIT_MS = 1500;
const IDLE_TEARDOWN_MS = 5 * 60 * 1000;

export interface PreviewedCapture {
  filePath: string;
  /** Scaled picture for the screenshot's preview card. Never written to disk. */
  thumbnail: Buffer;
  timestamp: number;
  mode: CaptureMode;
  /** Size in points of the area that the screenshot shows. */
  displayDimensions: Size | undefined;
}

let generation = 0;
let capture: PreviewedCapture | null = null;
let position: CapturePreviewPayload['position'] = 'right';
/** True once the preview card's page can receive messages. */
let isPageReady = false;
/** True while the preview card shows "Copied" before it closes. Hovering no longer keeps the card open. */
let isCopied = false;

/**
 * Events of the preview card's page: "page" when it is ready or gone, and for instance "image 7" when it has loaded the
 * picture with token 7.
 */
const pageEvents = new EventEmitter();

let autoCloseTimer: NodeJS.Timeout | undefined;
let exitTimer: NodeJS.Timeout | undefined;
let idleTimer: NodeJS.Timeout | undefined;

const getCard = () => (isLiveWindow(appWindows.capturePreview) ? appWindows.capturePreview : null);

/** Keeps the screenshot's preview card open while the mouse is over it. */
export function keepCapturePreviewOpen(): void {
  clearTimeout(autoCloseTimer);
  autoCloseTimer = undefined;
}

function stopClosing(): void {
  keepCapturePreviewOpen();
  clearTimeout(exitTimer);
}

/** Waits for an event of the preview card's page. Resolves with false after the time limit. */
function waitFor(what: string, limitMs: number): Promise<boolean> {
  return new Promise((resolve) => {
    const settle = (hasCome: boolean) => {
      clearTimeout(timer);
      pageEvents.off(what, come);
      resolve(hasCome);
    };
    const come = () => settle(true);
    const timer = setTimeout(settle, limitMs, false);
    pageEvents.on(what, come);
  });
}

function forgetCard(card: BrowserWindow): void {
  if (appWindows.capturePreview !== card) return;
  appWindows.capturePreview = null;
  capture = null;
  isPageReady = false;
  stopClosing();
  clearTimeout(idleTimer);
  pageEvents.emit('page');
}

function createCard(): BrowserWindow {
  const card = createFloatingWindow('screen-saver', {
    route: '/capture-preview',
    title: 'Capture preview',
    ...CAPTURE_PREVIEW_SIZE,
    movable: false,
    focusable: false,
    skipTaskbar: true,
    // Keeps the hidden page rendering. Otherwise, the window would briefly show the previous screenshot when it opens.
    backgroundThrottling: false,
  });
  // Excludes the preview card from the next screenshot.
  card.setContentProtection(true);
  card.webContents.on('did-start-navigation', ({ isMainFrame, isSameDocument }) => {
    if (!isMainFrame || isSameDocument || getCard() !== card) return;
    isPageReady = false;
    // Hides the preview card after its page was reloaded, because the new page has no screenshot.
    if (card.isVisible()) hideCapturePreviewWindow();
  });
  card.once('closed', () => forgetCard(card));
  return card;
}

function ensureCard(): BrowserWindow {
  appWindows.capturePreview = getCard() ?? createCard();
  return appWindows.capturePreview;
}

function scheduleIdleTeardown(): void {
  clearTimeout(idleTimer);
  idleTimer = setTimeout(() => {
    const card = getCard();
    if (card && !card.isVisible()) card.destroy();
  }, IDLE_TEARDOWN_MS).unref();
}

function warmCapturePreviewPool(): void {
  try {
    ensureCard();
    scheduleIdleTeardown();
  } catch (error) {
    console.error('[capture-preview] warmup failed:', error);
  }
}

function placeCard(card: BrowserWindow): void {
  const { workArea } = screen.getDisplayNearestPoint(screen.getCursorScreenPoint());
  const { width, height } = CAPTURE_PREVIEW_SIZE;
  const fromLeft = position === 'left' ? MARGIN : workArea.width - width - MARGIN;
  card.setBounds({ x: workArea.x + fromLeft, y: workArea.y + workArea.height - height - MARGIN, width, height });
}

/** Prepares the preview card for a new screenshot and returns the screenshot's token. */
export function prepareCapturePreviewWindow(): number {
  generation += 1;
  stopClosing();
  clearTimeout(idleTimer);
  capture = null;
  isCopied = false;
  const card = ensureCard();
  if (card.isVisible()) {
    card.hide();
    sendToPage(card.webContents, 'capture-preview:reset');
  }
  position = appState.preferences.capturePreviewPosition;
  placeCard(card);
  return generation;
}

function pushCapture(card: BrowserWindow): void {
  if (!capture) return;
  const { filePath, timestamp } = capture;
  sendToPage(card.webContents, 'capture-preview:show', { path: filePath, token: generation, timestamp, position });
}

/**
 * Shows a screenshot once the page has loaded its picture. Does nothing if a newer screenshot has started in the
 * meantime.
 */
export async function deliverCapturePreview(next: PreviewedCapture, token: number): Promise<void> {
  const startMs = performance.now();
  const isListening = isPageReady || (await waitFor('page', PAGE_READY_LIMIT_MS));
  const card = getCard();
  if (token !== generation || !card) return;
  if (!isListening) console.warn('[capture-preview] renderer-ready timed out; attempting preview delivery');

  capture = next;
  const imageLoaded = waitFor(`image ${token}`, IMAGE_READY_LIMIT_MS);
  pushCapture(card);
  const hasLoaded = await imageLoaded;
  if (token !== generation || getCard() !== card) return;
  if (appState.isDev) {
    console.log(`[capture-preview] deliver-to-ready took ${Math.round(performance.now() - startMs)}ms`);
  }
  hideCardDuringSelection(card);
  showWithoutFocus(card);
  scheduleCapturePreviewAutoClose();
  if (!hasLoaded) void restartAutoCloseOnceLoaded(token);
}

/**
 * On a busy machine the picture comes late, and the user needs the usual time to see it. Does nothing if the mouse has
 * been over the card in the meantime.
 */
async function restartAutoCloseOnceLoaded(token: number): Promise<void> {
  const timer = autoCloseTimer;
  const hasLoaded = await waitFor(`image ${token}`, AUTOCLOSE_MS);
  if (hasLoaded && autoCloseTimer === timer) scheduleCapturePreviewAutoClose();
}

/**
 * Hides the screenshot's preview card while the user selects an area or a window, since it would cover part of the
 * screen and catch clicks.
 */
function hideCardDuringSelection(card: BrowserWindow): void {
  card.setIgnoreMouseEvents(isSelecting());
  card.setOpacity(isSelecting() ? 0 : 1);
}

selectionEvents.on('change', () => {
  const card = getCard();
  if (!card?.isVisible()) return;
  hideCardDuringSelection(card);
  // Starts the timer that closes the preview card, because the mouse can't hold an invisible card open.
  if (isSelecting()) scheduleCapturePreviewAutoClose();
});

function closeAfter(delayMs: number): void {
  stopClosing();
  exitTimer = setTimeout(hideCapturePreviewWindow, delayMs);
}

export function scheduleCapturePreviewAutoClose(delayMs = AUTOCLOSE_MS): void {
  if (isCopied) return;
  stopClosing();
  autoCloseTimer = setTimeout(() => {
    const card = getCard();
    if (card) sendToPage(card.webContents, 'capture-preview:will-close');
    closeAfter(EXIT_MS);
  }, delayMs);
}

/** Shows "Copied" on the screenshot's preview card for a moment, then closes the card. */
export function closeCopiedPreview(): void {
  isCopied = true;
  closeAfter(COPIED_MS);
}

/**
 * Whether the user is already selecting the next capture. Hiding the application would also hide the selection overlay.
 */
function isChoosingNextCapture(): boolean {
  return areaSelection.isAreaSelectionShown || pickers.isWindowPickerShown || pickers.isDisplayPickerShown;
}

export function hideCapturePreviewWindow(): void {
  stopClosing();
  const card = getCard();
  if (card) {
    if (card.isVisible()) card.hide();
    sendToPage(card.webContents, 'capture-preview:reset');
    scheduleIdleTeardown();
  }
  capture = null;
  // Returns the focus to the application in which the user will paste the copied screenshot.
  if (isCopied && isMac() && !hasVisiblePrimaryAppWindow() && !isChoosingNextCapture()) app.hide();
  isCopied = false;
}

export const getPreviewedCapture = () => capture;

export function acceptPreviewPage(): void {
  isPageReady = true;
  pageEvents.emit('page');
  // Loads the image library now, so that the first screenshot is quick. The application's first windows are visible by
  // this time.
  void loadSharp();
  const card = getCard();
  if (card) pushCapture(card);
}

export const acceptPreviewImage = (token: unknown) => void pageEvents.emit(`image ${token}`);

export const capturePreview: CapturePreviewService = {
  warmCapturePreviewPool,
  get capturePreviewGeneration() {
    return generation;
  },
  get capturePreviewThumbnail() {
    return capture?.thumbnail ?? null;
  },
};
