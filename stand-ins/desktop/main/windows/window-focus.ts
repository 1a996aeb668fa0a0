import { desktop } from '../../desktop-state';
import { lifecycle } from '../lifecycle';
import type { BrowserWindow } from './browser-window';

let focused: BrowserWindow | null = null;

export const focusedWindow = () => focused;

function tell(window: BrowserWindow, isFocused: boolean): void {
  desktop.changeWindow(window.id, { isFocused });
  window.webContents.changeFocus(isFocused);
  window.emit(isFocused ? 'focus' : 'blur');
  lifecycle.emit(isFocused ? 'windowFocused' : 'windowBlurred', window);
}

export function blurWindow(window: BrowserWindow): void {
  if (focused !== window) return;
  focused = null;
  tell(window, false);
}

export function focusWindow(window: BrowserWindow): void {
  if (focused === window) return;
  if (focused) blurWindow(focused);
  focused = window;
  tell(window, true);
}

/** Another application has the focus now. */
export function blurApplication(): void {
  if (focused) blurWindow(focused);
  desktop.patch('application', { isActive: false });
}
