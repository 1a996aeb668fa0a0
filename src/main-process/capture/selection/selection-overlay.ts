import { EventEmitter } from 'node:events';
import type { BrowserWindow, Display } from 'electron';
import { createFloatingWindow } from '../floating-window';

/** How long a hidden overlay is kept for its next use. Nobody should carry hidden pages around for ever. */
export const OVERLAY_IDLE_TEARDOWN_MS = 5 * 60 * 1000;

/** The overlays on which a person selects right now. */
const inUse = new Set<BrowserWindow>();
/** "change" when a person begins to select what to capture, and when that ends. */
export const selectionEvents = new EventEmitter();

export const isSelecting = (): boolean => inUse.size > 0;

function setInUse(overlay: BrowserWindow, isInUse: boolean): void {
  const wasSelecting = isSelecting();
  if (isInUse) inUse.add(overlay);
  else inUse.delete(overlay);
  if (isSelecting() !== wasSelecting) selectionEvents.emit('change');
}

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
  overlay.once('closed', () => setInUse(overlay, false));
  return overlay;
}

export function takeInput(overlay: BrowserWindow): void {
  overlay.setIgnoreMouseEvents(false);
  overlay.setFocusable(true);
  setInUse(overlay, true);
}

export function letMouseThrough(overlay: BrowserWindow): void {
  overlay.setIgnoreMouseEvents(true);
  setInUse(overlay, false);
}

/** To be done before an overlay is hidden or closed: what was last under the cursor would stay highlighted. */
export function releaseInput(overlay: BrowserWindow): void {
  letMouseThrough(overlay);
  overlay.setFocusable(false);
}
