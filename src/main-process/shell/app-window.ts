import { BrowserWindow, type BrowserWindowConstructorOptions, dialog, type RenderProcessGoneDetails } from 'electron';
import type { TrustedWindowRole } from '#contracts/channels/define';
import { logMainError } from './error-log';
import {
  buildAppWebPreferences,
  getAppUrl,
  getAuthBridgeScriptPath,
  getBridgeScriptPath,
  getExportBridgeScriptPath,
  getPermissionsBridgeScriptPath,
  hardenWindow,
} from './window-lifecycle';
import { tellPageWhenShown } from './window-shown';

const bridgeScriptPathOf: Record<TrustedWindowRole, () => string> = {
  app: getBridgeScriptPath,
  auth: getAuthBridgeScriptPath,
  permissions: getPermissionsBridgeScriptPath,
  export: getExportBridgeScriptPath,
};

interface AppWindowOptions extends Omit<BrowserWindowConstructorOptions, 'webPreferences' | 'show'> {
  title: string;
  route: string;
  query?: Record<string, string>;
  role?: TrustedWindowRole;
  /** False lets the page go on drawing while the window is hidden. */
  backgroundThrottling?: boolean;
  /** What to do when the page's process is gone. Unless told otherwise, the window goes too: it would stay blank. */
  onPageLost?: (window: BrowserWindow, details: RenderProcessGoneDetails) => void;
}

let hasToldOfBrokenWindow = false;

function destroyBrokenWindow(window: BrowserWindow, route: string, error: unknown): void {
  console.error(`[window] ${route} is broken:`, error);
  logMainError(`window.${route}`, error);
  if (!window.isDestroyed()) window.destroy();
}

/** One broken page mostly means that all are: the user hears it once. */
function tellOfBrokenWindow(title: string): void {
  if (hasToldOfBrokenWindow) return;
  hasToldOfBrokenWindow = true;
  dialog.showErrorBox(
    `Couldn’t open “${title}”`,
    'Quit Lumarek and try again. If the problem continues, install the latest update.',
  );
}

/** Creates a hidden window with the bridge of its role, hardened before its page loads. */
export function createAppWindow(options: AppWindowOptions): BrowserWindow {
  const { route, query, role = 'app', backgroundThrottling = true, onPageLost, ...windowOptions } = options;
  const window = new BrowserWindow({
    ...windowOptions,
    show: false,
    webPreferences: { ...buildAppWebPreferences(bridgeScriptPathOf[role]()), backgroundThrottling },
  });
  hardenWindow(window, role);
  tellPageWhenShown(window);
  let hasLoaded = false;

  window.webContents.on('render-process-gone', (_event, details) => {
    if (details.reason === 'clean-exit') return;
    if (hasLoaded && onPageLost) {
      onPageLost(window, details);
      return;
    }
    destroyBrokenWindow(window, route, new Error(`Its process is gone: ${details.reason} (${details.exitCode}).`));
    if (!hasLoaded) tellOfBrokenWindow(options.title);
  });
  window.loadURL(getAppUrl(route, query)).then(
    () => {
      hasLoaded = true;
    },
    (error) => {
      // A window that is closed while it loads fails too; that is no fault.
      if (window.isDestroyed()) return;
      destroyBrokenWindow(window, route, error);
      tellOfBrokenWindow(options.title);
    },
  );
  return window;
}
