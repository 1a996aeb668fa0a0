/*
 * The code opens the sign-in window and passes notices and sign-in codes to its page. Either can
 * arrive before the page is able to receive it, so both are kept in module variables. The page
 * fetches a notice itself, and gets a waiting code once it reports that it is ready.
 */
import { appWindows, isLiveWindow } from '../app-state';
import type { SignInService } from '../services';
import { registerIpc, registerIpcEvent, sendToPage } from '../shell/ipc/register-ipc';
import { isAuthWindowSender } from '../shell/ipc/sender-windows';
import { bringGateForward, openGateWindow } from '../shell/windows/gate-window';

let pendingNotice: string | null = null;
/** The code of a finished browser sign-in that came before the page could take it. */
let pendingCode: string | null = null;

function createAuthWindow(): void {
  if (bringGateForward(appWindows.auth)) return;
  const window = openGateWindow('/auth', 'auth', 'Sign in');
  appWindows.auth = window;
  window.once('closed', () => {
    // A newer window may have taken the place by the time this one closes, and its reference must
    // stay.
    if (appWindows.auth === window) appWindows.auth = null;
  });
}

function setPendingAuthNotice(message: string | null): void {
  pendingNotice = message;
  // An open page is told at once. The notice also stays stored until a sign-in page asks for it,
  // and null clears it.
  if (message && isLiveWindow(appWindows.auth)) sendToPage(appWindows.auth.webContents, 'auth:notice', message);
}

function forwardAuthCode(code: string): void {
  // Without a window to bring forward, the code waits for "auth:ready". A later code replaces one
  // that is still waiting.
  if (!bringGateForward(appWindows.auth) || !appWindows.auth) pendingCode = code;
  else sendToPage(appWindows.auth.webContents, 'auth:callback-code', code);
}

export const signIn: SignInService = {
  createAuthWindow,
  setPendingAuthNotice,
  // No sign-in goes through the browser yet, so no answer to one can be genuine.
  consumeAuthFlowState: () => false,
  forwardAuthCode,
};

export function registerSignInWindow(): void {
  registerIpc('auth:consume-notice', (event) => {
    if (!isAuthWindowSender(event.sender)) return null;
    const notice = pendingNotice;
    // Cleared on reading, so that a reload doesn't show the same notice again.
    pendingNotice = null;
    return notice;
  });
  registerIpcEvent('auth:ready', (event) => {
    if (!isAuthWindowSender(event.sender) || pendingCode === null) return;
    sendToPage(event.sender, 'auth:callback-code', pendingCode);
    // A code is handed over once, so a page that reports ready again doesn't receive it twice.
    pendingCode = null;
  });
}
