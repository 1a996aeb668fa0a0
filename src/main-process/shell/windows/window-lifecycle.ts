import path from 'node:path';
import { app, type BrowserWindow, session, type WebContents, type WebPreferences } from 'electron';
import { APP_SCHEME_ORIGIN } from '#contracts/application/addresses';
import { APP_ZOOM_FACTOR } from '#contracts/base/geometry';
import type { BridgeName, TrustedWindowRole } from '#contracts/channels/define';
import { isTrustedWebContents, markTrustedWindow } from '../ipc/trusted-senders';

/** The build lays the bridge scripts beside the main process's own. */
const bridgeScriptPath = (bridge: BridgeName) => path.join(import.meta.dirname, `${bridge}-bridge.cjs`);

export const getBridgeScriptPath = () => bridgeScriptPath('main');
export const getAuthBridgeScriptPath = () => bridgeScriptPath('auth');
export const getPermissionsBridgeScriptPath = () => bridgeScriptPath('permissions');
export const getExportBridgeScriptPath = () => bridgeScriptPath('export');

/** The server that gives an unpackaged application its pages. */
export function getDevelopmentPageOrigin(): string {
  const { PORT, CONDUCTOR_PORT } = process.env;
  return `http://localhost:${PORT || CONDUCTOR_PORT || 3000}`;
}

/** The address of a page: `getAppUrl('/export-runner', { jobId })`. */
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

/** A page stays on its route: links leave through requests that check them first. */
function confinePage(page: WebContents): void {
  page.setWindowOpenHandler(() => ({ action: 'deny' }));
  page.on('will-navigate', (event) => {
    // A broken page offers to load itself again.
    if (event.url !== page.getURL()) event.preventDefault();
  });
  page.on('will-attach-webview', (event) => event.preventDefault());
}

/** To be called right after a window is made, before it loads anything. */
export function hardenWindow(window: BrowserWindow, role: TrustedWindowRole = 'app'): void {
  markTrustedWindow(window, role);
  confinePage(window.webContents);
}

/** Confines every page that comes to be, developer tools included. */
export function confineEveryPage(): void {
  app.on('web-contents-created', (_event, page) => confinePage(page));
}

/** Camera, microphone and the rest are for our own pages only, not for frames in them; pages copy through the main process. */
const mayUse = (page: WebContents | null, permission: string, { isMainFrame }: { isMainFrame?: boolean }) =>
  isTrustedWebContents(page) && isMainFrame !== false && !permission.startsWith('clipboard');

export function installPagePermissionHandlers(): void {
  const { defaultSession } = session;
  defaultSession.setPermissionRequestHandler((page, permission, answer, details) =>
    answer(mayUse(page, permission, details)),
  );
  defaultSession.setPermissionCheckHandler((page, permission, _origin, details) => mayUse(page, permission, details));
}
