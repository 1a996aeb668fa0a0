import type { BrowserWindow } from 'electron';
import { type AppWindowOptions, createAppWindow, seeThrough } from '../shell/windows/app-window';

export function showOnAllWorkspaces(window: BrowserWindow): void {
  // Changing the process type would hide the application's Dock icon.
  window.setVisibleOnAllWorkspaces(true, { visibleOnFullScreen: true, skipTransformProcessType: true });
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
  showOnAllWorkspaces(window);
  return window;
}
