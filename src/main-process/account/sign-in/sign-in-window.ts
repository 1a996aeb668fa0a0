/*
 * Opens the sign-in window, runs the local servers it needs and passes codes and notices to its
 * page. A code comes from the callback server to `forwardAuthCode`, which sends it at once or
 * keeps it until the page reports `auth:ready`. Notices are kept until the page fetches them. The
 * window's state is shared through `appWindows.auth`, and the servers stop when the last sign-in
 * window closes.
 */
import { app, type WebContents } from 'electron';
import { appWindows, isLiveWindow } from '../../app-state';
import type { SignInService } from '../../services';
import { registerIpc, registerIpcEvent, sendToPage } from '../../shell/ipc/register-ipc';
import { isAuthWindowSender } from '../../shell/ipc/sender-windows';
import type { AppWindowOptions } from '../../shell/windows/app-window';
import { bringGateForward, fitGateWindow, openGateWindow, setGateClickThrough } from '../../shell/windows/gate-window';
import { getAppUrl } from '../../shell/windows/window-lifecycle';
import { createAuthCallbackServer } from './callback-server';
import { consumeAuthFlowState } from './flow-state';
import { startLocalAuthRendererServer, stopLocalAuthRendererServer } from './local-auth-renderer-server';

const ROUTE = '/auth';
export const INVALID_SENDER = { ok: false, message: 'Invalid auth window sender.' } as const;

/**
 * `forwardAuthCode` can be passed here because function declarations are hoisted. It reads the
 * variables below only when a code arrives.
 */
const { ensureAuthCallbackServer, stopAuthCallbackServer, beginFlow } = createAuthCallbackServer(forwardAuthCode);

/**
 * Message for the sign-in page, kept until the page consumes it or a newer value replaces it.
 */
let pendingAuthNotice: string | null = null;
/** Code of a finished browser sign-in that arrived before the page was ready. */
let pendingAuthCode: string | null = null;
/** The sign-in page once it can receive codes. Codes sent to a loading page are lost. */
let readyPage: WebContents | null = null;

/**
 * Starts the page server and returns the page's address on it. If the start fails, the
 * application's own address is used, so the window still has a page to load.
 */
async function findPackagedPageAddress(): Promise<string> {
  try {
    return `${(await startLocalAuthRendererServer()).origin}${ROUTE}`;
  } catch (error) {
    console.error('[auth] failed to start local auth renderer:', error);
    return getAppUrl(ROUTE);
  }
}

function createAuthWindow(answers?: Promise<unknown>): void {
  // There is one sign-in window at a time. If one can be brought forward, no server is started and
  // `answers` is not used.
  if (bringGateForward(appWindows.auth)) return;
  // Needs no waiting and no `catch`: a failed start comes back as a result with `ok: false`, and
  // `beginFlow` tries again.
  void ensureAuthCallbackServer();
  const options: AppWindowOptions = {
    route: ROUTE,
    role: 'auth',
    title: 'Sign in',
    ...(app.isPackaged && { address: findPackagedPageAddress() }),
    loadFailure: [
      'Couldn’t open sign in',
      'Lumarek could not load its sign-in screen. Quit Lumarek and try again. If the problem continues, install the latest update.',
    ],
  };
  const window = openGateWindow(options, answers);
  appWindows.auth = window;
  window.once('closed', () => {
    // Keeps the two local servers of the sign-in running if a newer sign-in window needs them.
    if (appWindows.auth !== window && isLiveWindow(appWindows.auth)) return;
    // Also reached after a successful hand-over, which has already set this to null: the closed
    // window is no longer the current one, but no live one has replaced it, so the servers stop.
    appWindows.auth = null;
    stopLocalAuthRendererServer();
    stopAuthCallbackServer();
  });
}

/**
 * Stores the notice for a page that loads later and also sends it to an open window. Sending
 * doesn't clear the stored notice, and null removes it without telling the page.
 */
function setPendingAuthNotice(message: string | null): void {
  pendingAuthNotice = message;
  if (message && isLiveWindow(appWindows.auth)) sendToPage(appWindows.auth.webContents, 'auth:notice', message);
}

/**
 * Delivers a code to the page, or keeps it if no page can take it yet. Only the newest code is
 * kept.
 */
function forwardAuthCode(code: string): void {
  const window = appWindows.auth;
  // Comparing with `readyPage` also covers a new window: until its page reports in, the variable
  // still holds the page of an earlier window or null.
  if (!isLiveWindow(window) || window.webContents !== readyPage) {
    pendingAuthCode = code;
    return;
  }
  sendToPage(readyPage, 'auth:callback-code', code);
  // The user is in the browser when the code arrives, so the window is brought back to the front.
  if (!window.isVisible()) window.show();
  window.focus();
}

export const signIn: SignInService = {
  createAuthWindow,
  setPendingAuthNotice,
  consumeAuthFlowState,
  forwardAuthCode,
};

/**
 * Registers the requests of the sign-in page that concern its window, the callback server and the
 * waiting messages. Each handler checks the sender before it does anything.
 */
export function registerSignInWindow(): void {
  // The check must come before `beginFlow`, which creates a new `state` value and so makes a
  // sign-in that is already under way invalid.
  registerIpc('auth:begin-flow', ({ sender }) => (isAuthWindowSender(sender) ? beginFlow() : INVALID_SENDER));
  registerIpc('auth:ensure-callback-server', ({ sender }) =>
    isAuthWindowSender(sender) ? ensureAuthCallbackServer() : INVALID_SENDER,
  );
  registerIpc('auth:set-ignore-mouse-events', ({ sender }, isIgnored, options) => {
    if (isAuthWindowSender(sender)) setGateClickThrough(appWindows.auth!, isIgnored, options);
  });
  registerIpc('auth:fit-window-to-panel', ({ sender }, width, height) => {
    if (isAuthWindowSender(sender)) fitGateWindow(appWindows.auth!, width, height);
  });
  registerIpc('auth:consume-notice', (event) => {
    if (!isAuthWindowSender(event.sender)) return null;
    // Reading and clearing belong together, so a notice is handed out once even if the page
    // reloads.
    const notice = pendingAuthNotice;
    pendingAuthNotice = null;
    return notice;
  });
  registerIpcEvent('auth:ready', (event) => {
    if (!isAuthWindowSender(event.sender)) return;
    // Must be set even if no code is waiting, since it lets later codes go straight to this page.
    readyPage = event.sender;
    if (pendingAuthCode === null) return;
    sendToPage(event.sender, 'auth:callback-code', pendingAuthCode);
    // Without this, another `auth:ready`, for example after a reload, would send the same code
    // again.
    pendingAuthCode = null;
  });
}
