import { BrowserWindow, type BrowserWindowConstructorOptions, dialog, type RenderProcessGoneDetails } from 'electron';
import type { TrustedWindowRole } from '#contracts/channels/define';
import { logMainError } from '../diagnostics/error-log';
import { showInFront } from './show-in-front';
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

/** Options of a transparent window that shows only what its page draws. */
export const seeThrough = {
  frame: false,
  transparent: true,
  backgroundColor: '#00000000',
  hasShadow: false,
  resizable: false,
} satisfies BrowserWindowConstructorOptions;

const bridgeScriptPathOf: Record<TrustedWindowRole, () => string> = {
  app: getBridgeScriptPath,
  auth: getAuthBridgeScriptPath,
  permissions: getPermissionsBridgeScriptPath,
  export: getExportBridgeScriptPath,
};

export interface AppWindowOptions extends Omit<BrowserWindowConstructorOptions, 'webPreferences' | 'show'> {
  title: string;
  route: string;
  query?: Record<string, string>;
  /** Address of the page, if it can't be derived from the route. */
  address?: Promise<string>;
  /** Title and text of the error message if the page fails to load. */
  loadFailure?: [title: string, text: string];
  role?: TrustedWindowRole;
  /** False if the page must continue to draw while the window is hidden. */
  backgroundThrottling?: boolean;
  /** Called when the page's process has crashed. Without this function, the window is closed. */
  onPageLost?: (window: BrowserWindow, details: RenderProcessGoneDetails) => void;
}

/**
 * Time after an error message in which further broken windows aren't reported, since they mostly have the same cause.
 */
const QUIET_AFTER_BROKEN_WINDOW_MS = 10_000;
let quietUntil = 0;

function destroyBrokenWindow(window: BrowserWindow, route: string, error: unknown): void {
  console.error(`[window] ${route} is broken:`, error);
  logMainError(`window.${route}`, error);
  if (!window.isDestroyed()) window.destroy();
}

function tellOfBrokenWindow({ title, loadFailure }: AppWindowOptions): void {
  if (Date.now() < quietUntil) return;
  const [heading, text] = loadFailure ?? [
    `Couldn’t open “${title}”`,
    'Quit Lumarek and try again. If the problem continues, install the latest update.',
  ];
  // Shows an error message, which blocks until the user closes it.
  void showInFront(() => dialog.showErrorBox(heading, text));
  quietUntil = Date.now() + QUIET_AFTER_BROKEN_WINDOW_MS;
}

/** Creates a hidden window for one of the application's pages. Its restrictions apply before the page loads. */
export function createAppWindow(options: AppWindowOptions): BrowserWindow {
  const {
    route,
    query,
    address,
    loadFailure: _,
    role = 'app',
    backgroundThrottling = true,
    onPageLost,
    ...windowOptions
  } = options;
  const window = new BrowserWindow({
    ...windowOptions,
    show: false,
    webPreferences: { ...buildAppWebPreferences(bridgeScriptPathOf[role]()), backgroundThrottling },
  });
  hardenWindow(window, role);
  tellPageWhenShown(window);
  let hasLoaded = false;
  const markLoaded = () => {
    hasLoaded = true;
  };
  // Counts a window's page as loaded once its scripts have run. An editor may still load its video afterwards.
  window.webContents.once('dom-ready', markLoaded);

  window.webContents.on('render-process-gone', (_event, details) => {
    if (details.reason === 'clean-exit') return;
    onPageLost?.(window, details);
    if (hasLoaded && onPageLost) return;
    destroyBrokenWindow(window, route, new Error(`Its process is gone: ${details.reason} (${details.exitCode}).`));
    if (!hasLoaded) tellOfBrokenWindow(options);
  });
  const load = (url: string) => window.loadURL(url);
  (address?.then(load) ?? load(getAppUrl(route, query))).then(markLoaded, (error) => {
    // Ignores failures that are no errors: loading a page also fails if its window is closed or the page reloads
    // itself.
    if (window.isDestroyed() || hasLoaded) return;
    destroyBrokenWindow(window, route, error);
    tellOfBrokenWindow(options);
  });
  return window;
}
