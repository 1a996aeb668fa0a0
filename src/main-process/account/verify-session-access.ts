import type { SupabaseClient } from '@supabase/supabase-js';
import { isJsonObject } from '#contracts/json';
import type { StoredSession } from '../services';
import { decodeJwtExpiry } from './jwt-claims';
import { readSupabaseConfig } from './supabase-config';

/**
 * "expired": the backend refused the access token. "locked": the account exists, but has no access.
 * "unavailable": no definite answer, so that the session may well be good.
 */
type SessionVerificationFailure = 'unconfigured' | 'invalid' | 'expired' | 'unavailable' | 'locked';

export type SessionVerificationResult =
  { ok: true; session: StoredSession } | { ok: false; reason: SessionVerificationFailure; message: string };

const ACCOUNT_ACCESS_PROCEDURE = 'get_account_access';

const failure = (reason: SessionVerificationFailure, message: string): SessionVerificationResult => ({
  ok: false,
  reason,
  message,
});

const trimmedName = (value: unknown) => (typeof value === 'string' && value.trim()) || undefined;

/** A client that calls as the user, but never takes the session over: refreshing it is for the pages alone. */
async function createSupabaseVerifierClient(accessToken: string): Promise<SupabaseClient> {
  const config = readSupabaseConfig();
  if (!config) throw new Error('Supabase auth is not configured.');
  // Loaded here, since they would hold up the first window.
  const [{ createClient }, { WebSocket }] = await Promise.all([import('@supabase/supabase-js'), import('ws')]);
  return createClient(config.url, config.anonKey, {
    auth: { persistSession: false, autoRefreshToken: false, detectSessionInUrl: false },
    global: { headers: { Authorization: `Bearer ${accessToken}` } },
    // Never opened; but without one the library refuses to start on older runtimes.
    realtime: { transport: WebSocket as never },
  });
}

/** Asks the backend whether the session is good and its account may use the application. Never fails. */
export async function verifySessionAccess(session: {
  access_token?: unknown;
  refresh_token?: unknown;
}): Promise<SessionVerificationResult> {
  if (!readSupabaseConfig()) return failure('unconfigured', 'Sign-in is not configured yet.');
  const { access_token, refresh_token } = session;
  if (typeof access_token !== 'string' || typeof refresh_token !== 'string') {
    return failure('invalid', 'Missing Supabase session tokens.');
  }
  try {
    return await askBackend(access_token, refresh_token);
  } catch (error) {
    return failure('unavailable', (error as Error)?.message || 'Could not verify Supabase session.');
  }
}

async function askBackend(access_token: string, refresh_token: string): Promise<SessionVerificationResult> {
  const client = await createSupabaseVerifierClient(access_token);
  const { data, error } = await client.auth.getUser(access_token);
  if (error || !data.user) {
    // Anything but a 401 can come from a proxy or a faulty server, and proves nothing about the token.
    return failure(
      error?.status === 401 ? 'expired' : 'unavailable',
      error?.message || 'Could not verify Supabase user.',
    );
  }

  const access = await client.rpc(ACCOUNT_ACCESS_PROCEDURE);
  if (access.error) {
    return failure('unavailable', 'Could not verify account permissions; keeping the current session and retrying.');
  }
  const status = isJsonObject(access.data) ? access.data.status : undefined;
  if (status === 'locked') {
    return failure('locked', 'Your account is registered, but it does not have permission yet.');
  }
  if (status !== 'active') {
    return failure(
      'unavailable',
      'Account verification returned an unexpected response; keeping the current session and retrying.',
    );
  }

  const { id, email, user_metadata } = data.user;
  return {
    ok: true,
    session: {
      access_token,
      refresh_token,
      expires_at: decodeJwtExpiry(access_token) ?? undefined,
      email: email || undefined,
      user_id: id,
      first_name: trimmedName(user_metadata?.first_name),
      last_name: trimmedName(user_metadata?.last_name),
      last_verified_at: new Date().toISOString(),
      access_status: 'active',
    },
  };
}
