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

/** For a window of which only what its page draws is to be seen. */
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
  /** For a page that isn't loaded from the route's usual address. */
  address?: Promise<string>;
  /** The title and text of the error box when the page can't be loaded. */
  loadFailure?: [title: string, text: string];
  role?: TrustedWindowRole;
  /** False lets the page go on drawing while the window is hidden. */
  backgroundThrottling?: boolean;
  /**
   * What to do when the page's process is gone. Without it the window goes too, as it does in any case when the page
   * had not loaded yet: it would stay blank.
   */
  onPageLost?: (window: BrowserWindow, details: RenderProcessGoneDetails) => void;
}

/** One broken page mostly means that all are: the user hears it once, not for each window. */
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
  // Blocks until the user has closed the box.
  void showInFront(() => dialog.showErrorBox(heading, text));
  quietUntil = Date.now() + QUIET_AFTER_BROKEN_WINDOW_MS;
}

/** Creates a hidden window with the bridge of its role, hardened before its page loads. */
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
  // A page works as soon as its scripts have run, and an editor may go on loading its video for a while.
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
    // A window that is closed while it loads fails too, as does a page that loads itself again; that is no fault.
    if (window.isDestroyed() || hasLoaded) return;
    destroyBrokenWindow(window, route, error);
    tellOfBrokenWindow(options);
  });
  return window;
}
