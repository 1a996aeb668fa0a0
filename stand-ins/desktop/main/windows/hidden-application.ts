import { openWindows } from '../lifecycle';
import type { BrowserWindow } from './browser-window';

/** Windows to show again with the hidden application; null unless the application is hidden. */
let waiting: Set<BrowserWindow> | null = null;

export const isApplicationHidden = () => waiting !== null;

export function hideApplication(): void {
  if (waiting) return;
  const shown = [...openWindows].filter((window) => window.isVisible());
  for (const window of shown) window.hide();
  waiting = new Set(shown);
}

/** Shows the hidden application's windows without giving them the focus. */
export function unhideApplication(): void {
  const windows = waiting ?? [];
  waiting = null;
  for (const window of windows) if (!window.isDestroyed()) window.showInactive();
}

/** Delays showing a window while the application is hidden. Returns true if it has to wait. */
export function waitForApplication(window: BrowserWindow): boolean {
  waiting?.add(window);
  return waiting !== null;
}

export const leaveHidden = (window: BrowserWindow) => void waiting?.delete(window);
