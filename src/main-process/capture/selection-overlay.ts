import type { BrowserWindow, Display } from 'electron';
import { createAppWindow } from '../shell/app-window';

/** How long a hidden overlay is kept for its next use. Nobody should carry hidden pages around for ever. */
export const OVERLAY_IDLE_TEARDOWN_MS = 5 * 60 * 1000;

interface SelectionOverlayOptions {
  route: string;
  title: string;
  query?: Record<string, string>;
}

/** Makes a hidden, transparent window over one whole display, on which a person selects what to capture. */
export function createSelectionOverlay(display: Display, options: SelectionOverlayOptions): BrowserWindow {
  const overlay = createAppWindow({
    ...options,
    ...display.bounds,
    // Of a kind that neither makes the application active nor leaves another one's full screen.
    type: 'panel',
    frame: false,
    transparent: true,
    backgroundColor: '#00000000',
    hasShadow: false,
    resizable: false,
    movable: false,
    enableLargerThanScreen: true,
    acceptFirstMouse: true,
    alwaysOnTop: true,
    // The hidden page draws what the next selection begins with. Else it would open with the end of the last one.
    backgroundThrottling: false,
  });
  // Above every application, and below the dock.
  overlay.setAlwaysOnTop(true, 'floating');
  overlay.setVisibleOnAllWorkspaces(true, { visibleOnFullScreen: true });
  overlay.setContentProtection(true);
  return overlay;
}

export function takeInput(overlay: BrowserWindow): void {
  overlay.setIgnoreMouseEvents(false);
  overlay.setFocusable(true);
}

/** To be done before an overlay is hidden or closed: what was last under the cursor would stay highlighted. */
export function releaseInput(overlay: BrowserWindow): void {
  overlay.setIgnoreMouseEvents(true);
  overlay.setFocusable(false);
}
