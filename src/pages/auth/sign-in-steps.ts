/** Requests of a sign-in. They reject with an error message for the user. */
import type { Session } from '@supabase/supabase-js';
import { type SessionHandOverResult, SUPABASE_STORAGE_KEY } from '#contracts/account/account';
import { getSupabaseClient, isSupabaseConfigured } from '#page-services/account/supabase-client';
import { getPageBridge } from '#page-services/page-bridge';
import type { Captcha } from './captcha';

/** Prepares the sign-in and returns the URL to which the backend must redirect the browser. */
async function beginFlow(): Promise<string> {
  if (!isSupabaseConfigured()) throw new Error('Sign-in is not configured yet.');
  const flow = await getPageBridge().authBeginFlow();
  if (flow.ok) return flow.redirectUrl;
  throw new Error(flow.message || 'Could not start the sign-in callback listener. Try again or restart the app.');
}

export async function openGoogleConsent(): Promise<void> {
  const options = { redirectTo: await beginFlow(), skipBrowserRedirect: true };
  const { data, error } = await getSupabaseClient().auth.signInWithOAuth({ provider: 'google', options });
  if (error) throw error;
  if (!data.url) throw new Error('Could not start Google sign-in.');
  await getPageBridge().authOpenExternal(data.url);
}

async function obtainCaptchaToken(captcha: Captcha): Promise<string | null> {
  const isRequired = async (forceRefresh: boolean) =>
    (await getPageBridge().authGetRuntimeConfig(forceRefresh)).turnstileEnabled;
  if (!captcha.isConfigured || !(await isRequired(false))) return null;
  try {
    return await captcha.getToken();
  } catch (error) {
    // Ignores the error if the backend has stopped requiring a captcha, maybe because the captcha service is broken.
    if (await isRequired(true)) throw error;
    return null;
  }
}

export async function sendSignInLink(email: string, captcha: Captcha): Promise<void> {
  try {
    const emailRedirectTo = await beginFlow();
    const captchaToken = await obtainCaptchaToken(captcha);
    const options = { emailRedirectTo, shouldCreateUser: true, ...(captchaToken && { captchaToken }) };
    const { error } = await getSupabaseClient().auth.signInWithOtp({ email, options });
    if (error) throw error;
  } finally {
    captcha.reset();
  }
}

export async function exchangeCode(code: string): Promise<Session> {
  const { data, error } = await getSupabaseClient().auth.exchangeCodeForSession(code);
  if (error) throw error;
  if (!data.session) throw new Error('No session returned from Supabase.');
  return data.session;
}

/** Returns a session from an earlier sign-in that was never passed to the main process. */
export async function findHeldSession(): Promise<Session | null> {
  return (await getSupabaseClient().auth.getSession()).data.session;
}

/** Passes the session to the main process, which then closes this window. */
export async function handOverSession(session: Session): Promise<SessionHandOverResult> {
  const { access_token, refresh_token, expires_at, user } = session;
  const result = await getPageBridge().authSessionEstablished({
    access_token,
    refresh_token,
    ...(expires_at !== undefined && { expires_at }),
    ...(user.email && { email: user.email }),
  });
  if (!result.ok) await forgetSession();
  return result;
}

/** Deletes a rejected session. Otherwise the next person in this window would be signed in with it. */
async function forgetSession(): Promise<void> {
  const { auth } = getSupabaseClient();
  // Signs out on this device only. The default scope would sign the user out on all devices.
  const { error } = await auth.signOut({ scope: 'local' }).catch((failure) => ({ error: failure }));
  // Removes the session from the storage itself, because the client keeps it while offline.
  if (error)
    await getPageBridge()
      .authStorageRemove(SUPABASE_STORAGE_KEY)
      .catch(() => {});
}
