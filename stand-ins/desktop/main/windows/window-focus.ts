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

/** Gives the focus of a closing window to the highest ordinary window, if the application is active. */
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

/** Activates the application. If it has an ordinary window to show, another application's full screen ends. */
export function activateApplication(): void {
  unhideApplication();
  const hasOwnPlace = desktop.state.windows.some(
    ({ isShown, isMinimized, isPanel }) => isShown && !isMinimized && !isPanel,
  );
  desktop.patch('application', { isActive: true, ...(hasOwnPlace && { isBehindFullScreen: false }) });
}

/** Takes the focus away when another application becomes active. */
export function blurApplication(): void {
  if (focused) blurWindow(focused);
  desktop.patch('application', { isActive: false });
}
