import { isJsonObject } from '#contracts/base/json';
import type { StoredSession } from '../services';
import { callBackend, messageOfAnswer } from './call-backend';
import { decodeJwtExpiry } from './jwt-claims';
import { readSupabaseConfig } from './supabase-config';

/**
 * "expired": the backend refused the access token. "locked": the account exists, but has no access. "unavailable":
 * there was no clear answer, so the session may be valid.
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

/** Asks the backend whether the session is valid and the account may use the application. Never rejects. */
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
  const { isOk, status: userStatus, answer: user } = await callBackend(access_token, 'GET', '/auth/v1/user');
  if (!isOk || typeof user.id !== 'string') {
    // Treats only status 401 as an expired token. Other errors may come from a proxy or a faulty server.
    return failure(
      userStatus === 401 ? 'expired' : 'unavailable',
      messageOfAnswer(user) ?? 'Could not verify Supabase user.',
    );
  }

  const access = await callBackend(access_token, 'POST', `/rest/v1/rpc/${ACCOUNT_ACCESS_PROCEDURE}`, {}).catch(
    () => null,
  );
  if (!access?.isOk) {
    return failure('unavailable', 'Could not verify account permissions; keeping the current session and retrying.');
  }
  const { status } = access.answer;
  if (status === 'locked') {
    return failure('locked', 'Your account is registered, but it does not have permission yet.');
  }
  if (status !== 'active') {
    return failure(
      'unavailable',
      'Account verification returned an unexpected response; keeping the current session and retrying.',
    );
  }

  const names = isJsonObject(user.user_metadata) ? user.user_metadata : {};
  return {
    ok: true,
    session: {
      access_token,
      refresh_token,
      expires_at: decodeJwtExpiry(access_token) ?? undefined,
      email: typeof user.email === 'string' && user.email ? user.email : undefined,
      user_id: user.id,
      first_name: trimmedName(names.first_name),
      last_name: trimmedName(names.last_name),
      last_verified_at: new Date().toISOString(),
      access_status: 'active',
    },
  };
}
