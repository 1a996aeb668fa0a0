import { BrowserWindow, type BrowserWindowConstructorOptions } from 'electron';
import type { TrustedWindowRole } from '#contracts/channels/define';
import {
  buildAppWebPreferences,
  getAppUrl,
  getAuthBridgeScriptPath,
  getBridgeScriptPath,
  getExportBridgeScriptPath,
  getPermissionsBridgeScriptPath,
  hardenWindow,
} from './window-lifecycle';

const bridgeScriptPathOf: Record<TrustedWindowRole, () => string> = {
  app: getBridgeScriptPath,
  auth: getAuthBridgeScriptPath,
  permissions: getPermissionsBridgeScriptPath,
  export: getExportBridgeScriptPath,
};

interface AppWindowOptions extends Omit<BrowserWindowConstructorOptions, 'webPreferences' | 'show'> {
  route: string;
  query?: Record<string, string>;
  role?: TrustedWindowRole;
}

/** Creates a hidden window with the bridge of its role, hardened before its page loads. */
export function createAppWindow({ route, query, role = 'app', ...options }: AppWindowOptions): BrowserWindow {
  const window = new BrowserWindow({
    ...options,
    show: false,
    webPreferences: buildAppWebPreferences(bridgeScriptPathOf[role]()),
  });
  hardenWindow(window, role);
  window.loadURL(getAppUrl(route, query)).catch((error) => {
    // A window that is closed while it loads fails too; that is no fault.
    if (!window.isDestroyed()) console.error(`[window] failed to load ${route}:`, error);
  });
  return window;
}
