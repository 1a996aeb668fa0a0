import { EventEmitter } from 'node:events';
import type { BrowserWindow, Display } from 'electron';
import { createFloatingWindow } from '../floating-window';

/** How long a hidden overlay is kept for its next use, before its memory is freed. */
export const OVERLAY_IDLE_TEARDOWN_MS = 5 * 60 * 1000;

/** The overlays on which the user is selecting something now. */
const inUse = new Set<BrowserWindow>();
/** Emits "change" when the user starts or stops selecting what to capture. */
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

/** Creates a hidden, transparent window that covers one display, on which the user selects what to capture. */
export function createSelectionOverlay(display: Display, options: SelectionOverlayOptions): BrowserWindow {
  const overlay = createFloatingWindow('floating', {
    ...options,
    ...display.bounds,
    movable: false,
    enableLargerThanScreen: true,
    // Keeps the hidden page rendering. Otherwise, the next selection would briefly show the end of the last one.
    backgroundThrottling: false,
  });
  overlay.setContentProtection(true);
  overlay.once('closed', () => setInUse(overlay, false));
  return overlay;
}

export function enableInput(overlay: BrowserWindow): void {
  overlay.setIgnoreMouseEvents(false);
  overlay.setFocusable(true);
  setInUse(overlay, true);
}

export function makeClickThrough(overlay: BrowserWindow): void {
  overlay.setIgnoreMouseEvents(true);
  setInUse(overlay, false);
}

/**
 * Makes an overlay click-through and unfocusable. Call this before hiding it, or the element under the cursor would
 * stay highlighted.
 */
export function disableInput(overlay: BrowserWindow): void {
  makeClickThrough(overlay);
  overlay.setFocusable(false);
}
