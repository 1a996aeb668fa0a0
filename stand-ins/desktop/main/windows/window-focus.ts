import { desktop } from '../../desktop-state';
import { shownWindows } from '../../shown-windows';
import { lifecycle, openWindows } from '../lifecycle';
import type { BrowserWindow } from './browser-window';
import { unhideApplication } from './hidden-application';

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

/** For a window that is going away: the highest ordinary one of an active application gets its focus. */
export function passFocusOn(window: BrowserWindow): void {
  if (focused !== window) return;
  blurWindow(window);
  if (!desktop.state.application.isActive) return;
  const next = shownWindows(desktop.state).findLast(
    ({ id, level, isFocusable }) => id !== window.id && level === 0 && isFocusable,
  );
  const heir = [...openWindows].find(({ id }) => id === next?.id);
  if (heir) focusWindow(heir);
}

/** The system leaves another application's full screen for one that has an ordinary window to show. */
export function activateApplication(): void {
  unhideApplication();
  const hasOwnPlace = desktop.state.windows.some(
    ({ isShown, isMinimized, isPanel }) => isShown && !isMinimized && !isPanel,
  );
  desktop.patch('application', { isActive: true, ...(hasOwnPlace && { isBehindFullScreen: false }) });
}

/** Another application has the focus now. */
export function blurApplication(): void {
  if (focused) blurWindow(focused);
  desktop.patch('application', { isActive: false });
}
