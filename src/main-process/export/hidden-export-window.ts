import { BrowserWindow } from 'electron';
import { appState } from '../app-state';
import { seeThrough } from '../shell/windows/app-window';
import { buildAppWebPreferences, hardenWindow } from '../shell/windows/window-lifecycle';

export const shouldOpenDevTools = (): boolean =>
  appState.isDev && appState.preferences.alwaysOpenExportTelemetryDevTools;

/** A window that only works: never shown, and never slowed down for that. */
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

/** A developer who reads the window's console keeps it until they close the tools. */
export function closeWindowWithDevToolsGrace(window: BrowserWindow): void {
  if (window.isDestroyed()) return;
  if (shouldOpenDevTools() && window.webContents.isDevToolsOpened()) {
    window.webContents.once('devtools-closed', () => window.destroy());
  } else {
    window.destroy();
  }
}
