import { desktop } from '../../desktop-state';
import { shownWindows } from '../../shown-windows';
import { lifecycle, openWindows } from '../lifecycle';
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

/** For a window that is going away: the highest ordinary one that is left gets its focus. */
export function passFocusOn(window: BrowserWindow): void {
  if (focused !== window) return;
  blurWindow(window);
  const next = shownWindows(desktop.state.windows).findLast(
    ({ id, level, isFocusable }) => id !== window.id && level === 0 && isFocusable,
  );
  const heir = [...openWindows].find(({ id }) => id === next?.id);
  if (heir) focusWindow(heir);
}

/** Another application has the focus now. */
export function blurApplication(): void {
  if (focused) blurWindow(focused);
  desktop.patch('application', { isActive: false });
}
