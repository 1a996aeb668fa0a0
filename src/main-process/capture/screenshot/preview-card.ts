/**
 * The card that shows a new screenshot in a corner of the screen for a few seconds. Its one window is made ahead of its
 * use and kept for the next screenshot. Each screenshot has a token, the generation: whatever comes late from an
 * earlier one is ignored.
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
/** The page takes a little less to slide the card away, and then asks to close by itself. */
const EXIT_MS = 320;
/** How long the card says "Copied". */
const COPIED_MS = 1000;
const PAGE_READY_LIMIT_MS = 1500;
const IMAGE_READY_LIMIT_MS = 1500;
const IDLE_TEARDOWN_MS = 5 * 60 * 1000;

export interface PreviewedCapture {
  filePath: string;
  /** Never written to disk. */
  thumbnail: Buffer;
  timestamp: number;
  mode: CaptureMode;
  /** Of the selected area, in points. */
  displayDimensions: Size | undefined;
}

let generation = 0;
let capture: PreviewedCapture | null = null;
let position: CapturePreviewPayload['position'] = 'right';
/** The page has subscribed to its messages. */
let isPageReady = false;
/** The card only finishes saying that it has copied; the mouse can't hold it any more. */
let isCopied = false;

/** "page" when the page is ready or gone, "image 7" when it has the picture of token 7. */
const pageEvents = new EventEmitter();

let autoCloseTimer: NodeJS.Timeout | undefined;
let exitTimer: NodeJS.Timeout | undefined;
let idleTimer: NodeJS.Timeout | undefined;

const getCard = () => (isLiveWindow(appWindows.capturePreview) ? appWindows.capturePreview : null);

function stopClosing(): void {
  clearTimeout(autoCloseTimer);
  clearTimeout(exitTimer);
}

/** True once the event comes, false after the limit. */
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
    // Else the window would open with the last card for a moment: hidden pages aren't drawn anew.
    backgroundThrottling: false,
  });
  // The next screenshot must not show the card of this one.
  card.setContentProtection(true);
  card.webContents.on('did-start-navigation', ({ isMainFrame, isSameDocument }) => {
    if (!isMainFrame || isSameDocument || getCard() !== card) return;
    isPageReady = false;
    // A page that is loaded again forgets what it showed.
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

/** Makes the card free for a new screenshot, and gives its token. */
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

/** Shows a screenshot once the page has its picture, unless a newer one has come meanwhile. */
export async function deliverCapturePreview(next: PreviewedCapture, token: number): Promise<void> {
  const startMs = performance.now();
  const isListening = isPageReady || (await waitFor('page', PAGE_READY_LIMIT_MS));
  const card = getCard();
  if (token !== generation || !card) return;
  if (!isListening) console.warn('[capture-preview] renderer-ready timed out; attempting preview delivery');

  capture = next;
  const imageLoaded = waitFor(`image ${token}`, IMAGE_READY_LIMIT_MS);
  pushCapture(card);
  await imageLoaded;
  if (token !== generation || getCard() !== card) return;
  if (appState.isDev) {
    console.log(`[capture-preview] deliver-to-ready took ${Math.round(performance.now() - startMs)}ms`);
  }
  makeWayForSelection(card);
  showWithoutFocus(card);
  scheduleCapturePreviewAutoClose();
}

/** The card lies above the overlays: it would cover a part of the screen, and take presses that are meant for them. */
function makeWayForSelection(card: BrowserWindow): void {
  card.setIgnoreMouseEvents(isSelecting());
  card.setOpacity(isSelecting() ? 0 : 1);
}

selectionEvents.on('change', () => {
  const card = getCard();
  if (!card?.isVisible()) return;
  makeWayForSelection(card);
  // The mouse can't hold an invisible card.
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

/** Keeps the card for as long as the mouse rests on it. */
export const holdCapturePreview = () => clearTimeout(autoCloseTimer);

/** Lets the card say "Copied" before it goes. */
export function closeCopiedPreview(): void {
  isCopied = true;
  closeAfter(COPIED_MS);
}

/** That can begin while the card says "Copied". Hiding the application would take its overlay along. */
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
  // The user goes on in the application where the picture will be pasted.
  if (isCopied && isMac() && !hasVisiblePrimaryAppWindow() && !isChoosingNextCapture()) app.hide();
  isCopied = false;
}

export const getPreviewedCapture = () => capture;

export function acceptPreviewPage(): void {
  isPageReady = true;
  pageEvents.emit('page');
  // The first screenshot must not wait for what cuts its picture. By now every window of the start is in view.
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
