import { BrowserWindow } from 'electron';
import { appState } from '../app-state';
import { seeThrough } from '../shell/windows/app-window';
import { buildAppWebPreferences, hardenWindow } from '../shell/windows/window-lifecycle';

export const shouldOpenDevTools = (): boolean =>
  appState.isDev && appState.preferences.alwaysOpenExportTelemetryDevTools;

/** Creates a window that runs an export. It is never shown and isn't slowed down in the background. */
export function createHiddenExportWindow(bridgeScript?: string): BrowserWindow {
  const window = new BrowserWindow({
    ...seeThrough,
    width: 1,
    height: 1,
    show: false,
    skipTaskbar: true,
    webPreferences: { ...buildAppWebPreferences(bridgeScript), backgroundThrottling: false },
  });
  hardenWindow(window, 'export');
  return window;
}

/** Closes an export window. If a developer has its tools open, it closes with them. */
export function closeWindowWithDevToolsGrace(window: BrowserWindow): void {
  if (window.isDestroyed()) return;
  if (shouldOpenDevTools() && window.webContents.isDevToolsOpened()) {
    window.webContents.once('devtools-closed', () => window.destroy());
  } else {
    window.destroy();
  }
}
