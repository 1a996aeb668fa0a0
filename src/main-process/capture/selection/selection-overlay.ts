import type { BrowserWindow, Display } from 'electron';
import { createFloatingWindow } from '../floating-window';

/** How long a hidden overlay is kept for its next use. Nobody should carry hidden pages around for ever. */
export const OVERLAY_IDLE_TEARDOWN_MS = 5 * 60 * 1000;

interface SelectionOverlayOptions {
  route: string;
  title: string;
  query?: Record<string, string>;
}

/** Makes a hidden, transparent window over one whole display, on which a person selects what to capture. */
export function createSelectionOverlay(display: Display, options: SelectionOverlayOptions): BrowserWindow {
  const overlay = createFloatingWindow('floating', {
    ...options,
    ...display.bounds,
    movable: false,
    enableLargerThanScreen: true,
    // The hidden page draws what the next selection begins with. Else it would open with the end of the last one.
    backgroundThrottling: false,
  });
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
