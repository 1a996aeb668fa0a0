import { appWindows, isLiveWindow } from '../app-state';
import { createAppWindow } from '../shell/app-window';

const IDLE_TEARDOWN_MS = 5 * 60 * 1000;

let idleTeardown: NodeJS.Timeout | undefined;

function ensureCapturePreviewWindow(): void {
  if (isLiveWindow(appWindows.capturePreview)) return;
  const card = createAppWindow({
    route: '/capture-preview',
    title: 'Capture preview',
    width: 222,
    height: 152,
    type: 'panel',
    frame: false,
    transparent: true,
    hasShadow: false,
    resizable: false,
    alwaysOnTop: true,
    focusable: false,
  });
  appWindows.capturePreview = card;
  card.once('closed', () => {
    if (appWindows.capturePreview === card) appWindows.capturePreview = null;
  });
}

/** Frees the card's memory when no screenshot is taken for a while. */
function scheduleCapturePreviewIdleTeardown(): void {
  clearTimeout(idleTeardown);
  idleTeardown = setTimeout(() => {
    if (isLiveWindow(appWindows.capturePreview)) appWindows.capturePreview.destroy();
  }, IDLE_TEARDOWN_MS).unref();
}

/** Makes the card that shows a new screenshot ahead of its use: opening a window takes longer than a capture. */
export function warmCapturePreviewPool(): void {
  try {
    ensureCapturePreviewWindow();
    scheduleCapturePreviewIdleTeardown();
  } catch (error) {
    console.error('[capture-preview] warmup failed:', error);
  }
}
