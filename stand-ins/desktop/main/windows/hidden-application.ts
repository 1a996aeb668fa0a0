import { openWindows } from '../lifecycle';
import type { BrowserWindow } from './browser-window';

/** The windows that come back with the application; null while it isn't hidden. */
let waiting: Set<BrowserWindow> | null = null;

export const isApplicationHidden = () => waiting !== null;

export function hideApplication(): void {
  if (waiting) return;
  const shown = [...openWindows].filter((window) => window.isVisible());
  for (const window of shown) window.hide();
  waiting = new Set(shown);
}

/** Without the focus. */
export function unhideApplication(): void {
  const windows = waiting ?? [];
  waiting = null;
  for (const window of windows) if (!window.isDestroyed()) window.showInactive();
}

/** A hidden application shows nothing. True when the window has to wait for it. */
export function waitForApplication(window: BrowserWindow): boolean {
  waiting?.add(window);
  return waiting !== null;
}

export const leaveHidden = (window: BrowserWindow) => void waiting?.delete(window);
