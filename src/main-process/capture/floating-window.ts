import { app, type BrowserWindow, Menu } from 'electron';
import { isMac } from '../platform';
import { type AppWindowOptions, createAppWindow, seeThrough } from '../shell/windows/app-window';

/** The person goes on in the application that they use. */
export function showWithoutFocus(window: BrowserWindow): void {
  // Of a hidden application, nothing would appear. "app.show()" would take the focus.
  if (isMac() && app.isHidden()) Menu.sendActionToFirstResponder('unhideWithoutActivation');
  window.showInactive();
}

/** A window that has the keyboard would keep it on macOS, although it can't get it any more. */
export function releaseKeyboard(window: BrowserWindow): void {
  const hasKeyboard = window.isFocused();
  window.setFocusable(false);
  if (!hasKeyboard) return;
  // This also lays the window below all others.
  window.blur();
  window.moveTop();
}

/**
 * Makes a hidden window that floats over every application, on every workspace and over full screens. Those of the
 * level "screen-saver" lie above the overlays on which a person selects and draws.
 */
export function createFloatingWindow(level: 'floating' | 'screen-saver', options: AppWindowOptions): BrowserWindow {
  const window = createAppWindow({
    ...seeThrough,
    // Of a kind that neither makes the application active nor leaves another one's full screen.
    type: 'panel',
    acceptFirstMouse: true,
    alwaysOnTop: true,
    ...options,
  });
  window.setAlwaysOnTop(true, level);
  // Changing the process type would hide the application's Dock icon.
  window.setVisibleOnAllWorkspaces(true, { visibleOnFullScreen: true, skipTransformProcessType: true });
  return window;
}
