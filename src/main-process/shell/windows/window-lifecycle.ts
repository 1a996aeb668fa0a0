import path from 'node:path';
import { app, type BrowserWindow, session, type WebContents, type WebPreferences } from 'electron';
import { APP_SCHEME_ORIGIN } from '#contracts/application/addresses';
import { APP_ZOOM_FACTOR } from '#contracts/base/geometry';
import type { BridgeName, TrustedWindowRole } from '#contracts/channels/define';
import { isTrustedWebContents, markTrustedWindow } from '../ipc/trusted-senders';

/** Returns the path of a window's bridge script, which is beside the main process's scripts. */
const bridgeScriptPath = (bridge: BridgeName) => path.join(import.meta.dirname, `${bridge}-bridge.cjs`);

export const getBridgeScriptPath = () => bridgeScriptPath('main');
export const getAuthBridgeScriptPath = () => bridgeScriptPath('auth');
export const getPermissionsBridgeScriptPath = () => bridgeScriptPath('permissions');
export const getExportBridgeScriptPath = () => bridgeScriptPath('export');

/** Returns the origin of the development server for pages. */
export function getDevelopmentPageOrigin(): string {
  const { PORT, CONDUCTOR_PORT } = process.env;
  return `http://localhost:${PORT || CONDUCTOR_PORT || 3000}`;
}

/** Returns a page's address: `getAppUrl('/export-runner', { jobId })`. */
export function getAppUrl(route: string, query: Record<string, string> = {}): string {
  const origin = app.isPackaged ? APP_SCHEME_ORIGIN : getDevelopmentPageOrigin();
  const search = new URLSearchParams(query).toString();
  return `${origin}${route}${search && `?${search}`}`;
}

export function buildAppWebPreferences(bridgeScript?: string): WebPreferences {
  return {
    ...(bridgeScript && { preload: bridgeScript }),
    contextIsolation: true,
    nodeIntegration: false,
    sandbox: true,
    zoomFactor: APP_ZOOM_FACTOR,
  };
}

/** Prevents a page from navigating and opening windows. Links are opened by requests that check them first. */
function confinePage(page: WebContents): void {
  page.setWindowOpenHandler(() => ({ action: 'deny' }));
  page.on('will-navigate', (event) => {
    // Allows reloading, which a page offers after an error.
    if (event.url !== page.getURL()) event.preventDefault();
  });
  page.on('will-attach-webview', (event) => event.preventDefault());
}

/** Applies the restrictions for a window's page. Call this before the window loads anything. */
export function hardenWindow(window: BrowserWindow, role: TrustedWindowRole = 'app'): void {
  markTrustedWindow(window, role);
  confinePage(window.webContents);
}

/** Restricts every page that is created, including developer tools. */
export function confineEveryPage(): void {
  app.on('web-contents-created', (_event, page) => confinePage(page));
}

/**
 * Whether a page may use a feature such as the camera. Only the main frames of our own pages may. Copying is excluded,
 * because pages copy through the main process.
 */
const mayUse = (page: WebContents | null, permission: string, { isMainFrame }: { isMainFrame?: boolean }) =>
  isTrustedWebContents(page) && isMainFrame !== false && !permission.startsWith('clipboard');

export function installPagePermissionHandlers(): void {
  const { defaultSession } = session;
  defaultSession.setPermissionRequestHandler((page, permission, answer, details) =>
    answer(mayUse(page, permission, details)),
  );
  defaultSession.setPermissionCheckHandler((page, permission, _origin, details) => mayUse(page, permission, details));
}
