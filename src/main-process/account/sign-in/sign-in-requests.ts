/*
 * Answers the sign-in page's requests for the captcha setting, the check of an email domain, the
 * opening of the consent page and the hand-over of a finished session. The last two accept only
 * the sign-in window as sender. A hand-over goes through the gate, and only its success starts the
 * application and closes the sign-in window.
 */
import { shell, type WebContents } from 'electron';
import type { SessionHandOverResult } from '#contracts/account/account';
import { isJsonObject } from '#contracts/base/json';
import { appState, appWindows } from '../../app-state';
import { services } from '../../services';
import { registerIpc } from '../../shell/ipc/register-ipc';
import { isAuthWindowSender } from '../../shell/ipc/sender-windows';
import type { AccountGate } from '../account-gate';
import { readSupabaseConfig } from '../supabase-config';
import { getAuthRuntimeConfig } from './auth-runtime-config';
import { checkEmailDomain } from './email-domain-check';
import { INVALID_SENDER } from './sign-in-window';

/** Opens the backend's consent page in the user's browser, and refuses all other addresses. */
async function openConsentPage(sender: WebContents, address: unknown): Promise<void> {
  if (!isAuthWindowSender(sender)) throw new Error(INVALID_SENDER.message);
  const backend = readSupabaseConfig()?.url;
  if (typeof address !== 'string' || !backend) throw new Error('auth:open-external requires a configured Supabase URL');
  if (!URL.canParse(address) || !URL.canParse(backend)) throw new Error('auth:open-external requires a valid URL');
  // `new URL` resolves tricks of spelling, such as a user name before the host. What is compared
  // and opened comes from this one parsed address.
  const { origin, protocol, href } = new URL(address);
  const isSecure = protocol === 'https:' || (protocol === 'http:' && appState.isDev);
  if (origin !== new URL(backend).origin || !isSecure)
    throw new Error('auth:open-external rejected an unexpected origin');
  await shell.openExternal(href);
}

/**
 * Turns the tokens from the page into a verified session and then swaps the sign-in window for the
 * application. A refusal leaves the window open, so the user can try again.
 */
async function handOverSession(
  gate: AccountGate,
  sender: WebContents,
  session: unknown,
): Promise<SessionHandOverResult> {
  if (!isAuthWindowSender(sender)) return { ...INVALID_SENDER, reason: 'invalid' };
  // A value that is no object becomes an empty one, and the check below refuses it. Only the two
  // tokens are passed on; other fields are dropped.
  const { access_token, refresh_token } = isJsonObject(session) ? session : {};
  if (typeof access_token !== 'string' || typeof refresh_token !== 'string') {
    return { ok: false, reason: 'invalid', message: 'Missing Supabase session tokens.' };
  }
  // Verification takes time, and the window may close meanwhile. The gate gets a function instead
  // of a result so that it can ask again afterwards.
  const result = await gate.establishSession({ access_token, refresh_token }, () => isAuthWindowSender(sender));
  if (!result.ok) return result;
  const window = appWindows.auth;
  // Code that looks for a sign-in window during the start finds none. The local variable keeps the
  // window for closing it.
  appWindows.auth = null;
  // Starts the application before the sign-in window closes. On systems other than macOS, closing the last window
  // quits.
  services.lifecycle.bootAuthenticatedApp();
  window?.close();
  return result;
}

export function registerSignInRequests(gate: AccountGate): void {
  // Only a literal `true` skips the cached setting; other values count as no.
  registerIpc('auth:get-runtime-config', (_event, force) => getAuthRuntimeConfig({ forceRefresh: force === true }));
  registerIpc('auth:check-email-domain', async (_event, email) => ({ status: await checkEmailDomain(email) }));
  registerIpc('auth:open-external', ({ sender }, address) => openConsentPage(sender, address));
  registerIpc('auth:session-established', ({ sender }, session) => handOverSession(gate, sender, session));
}
