import { app, type BrowserWindow, Menu } from 'electron';
import { isMac } from '../platform';
import { type AppWindowOptions, createAppWindow, seeThrough } from '../shell/windows/app-window';

/** Shows a window without taking the focus from the application that the user works in. */
export function showWithoutFocus(window: BrowserWindow): void {
  // Unhides the application first, because a hidden application can't show windows. `app.show()` would take the focus.
  if (isMac() && app.isHidden()) Menu.sendActionToFirstResponder('unhideWithoutActivation');
  window.showInactive();
}

/** Makes a window unfocusable and removes its focus, which macOS would otherwise leave there. */
export function releaseKeyboard(window: BrowserWindow): void {
  const hasKeyboard = window.isFocused();
  window.setFocusable(false);
  if (!hasKeyboard) return;
  // Moves the window back to the top afterwards, because on macOS `blur()` also moves it below all others.
  window.blur();
  window.moveTop();
}

/**
 * Creates a hidden window that floats above all applications, on every workspace and above full-screen windows. The
 * level "screen-saver" is above the overlays for selecting and drawing.
 */
export function createFloatingWindow(level: 'floating' | 'screen-saver', options: AppWindowOptions): BrowserWindow {
  const window = createAppWindow({
    ...seeThrough,
    // Makes the window a panel, which doesn't activate the application and can appear above another application's
    // full-screen window.
    type: 'panel',
    acceptFirstMouse: true,
    alwaysOnTop: true,
    ...options,
  });
  window.setAlwaysOnTop(true, level);
  // Keeps the process type, whose change would hide the application's icon in the macOS Dock.
  window.setVisibleOnAllWorkspaces(true, { visibleOnFullScreen: true, skipTransformProcessType: true });
  return window;
}
