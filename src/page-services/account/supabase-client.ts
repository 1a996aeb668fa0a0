import { createClient, NavigatorLockAcquireTimeoutError, type SupabaseClient } from '@supabase/supabase-js';
import { SUPABASE_STORAGE_KEY } from '#contracts/account/account';
import { offeredBridge } from '../page-bridge';
import { removeStoredTexts } from '../page-storage';

/** Import this module dynamically, with `import()`, because the client is larger than most pages. */

const url: string | undefined = import.meta.env.VITE_SUPABASE_URL;
const publishableKey: string | undefined = import.meta.env.VITE_SUPABASE_PUBLISHABLE_KEY;

const LOCK_TIMEOUT_MS = 5000;

let hasWarned = false;

function warnOfMissingStorage(): void {
  if (!hasWarned) console.warn('[auth] IPC auth storage unavailable; session persistence disabled');
  hasWarned = true;
}

/** Stores the session in the main process, encrypted, for all windows. The page's own storage never has it. */
const bridgeAuthStorage = {
  async getItem(key: string): Promise<string | null> {
    const { authStorageGet } = offeredBridge();
    if (authStorageGet) return authStorageGet(key);
    warnOfMissingStorage();
    return null;
  },
  async setItem(key: string, value: string): Promise<void> {
    const { authStorageSet } = offeredBridge();
    if (authStorageSet) return authStorageSet(key, value);
    warnOfMissingStorage();
  },
  async removeItem(key: string): Promise<void> {
    await offeredBridge().authStorageRemove?.(key);
  },
};

type AuthLock = <Result>(name: string, timeoutMs: number, operation: () => Promise<Result>) => Promise<Result>;

/** Returns a lock across all windows, since a refresh token can be used only once. */
function bridgeAuthLock(): AuthLock | undefined {
  const { authLockAcquire, authLockRelease } = offeredBridge();
  if (!authLockAcquire || !authLockRelease) return undefined;
  return async (_name, timeoutMs, operation) => {
    const lock = await authLockAcquire(timeoutMs);
    if (!lock.ok) throw new NavigatorLockAcquireTimeoutError('Auth lock is busy.');
    try {
      return await operation();
    } finally {
      await authLockRelease(lock.token);
    }
  };
}

/** Refreshes the session automatically only while the main process has chosen this window for it. */
function followRefreshOwner({ auth }: SupabaseClient): void {
  const { authRefreshRegister, onAuthRefreshOwner } = offeredBridge();
  if (!authRefreshRegister) return;
  // Subscribes before this window registers for refreshing the tokens, because the main process sends the first event
  // before it replies.
  onAuthRefreshOwner?.((isOwner) => void (isOwner ? auth.startAutoRefresh() : auth.stopAutoRefresh()));
  authRefreshRegister().catch((error) => console.error('[auth] refresh registration failed', error));
}

/** Error codes with which the backend ends a session for good, instead of refreshing its tokens. */
const SESSION_ENDS: unknown[] = [
  'refresh_token_not_found',
  'refresh_token_already_used',
  'session_not_found',
  'session_expired',
  'user_banned',
  'validation_failed',
];

/** Error code of a refresh after which the session is over, whatever the backend's own reason was. */
export const SESSION_ENDED = 'refresh_token_not_found';

async function endsSession(response: Response): Promise<boolean> {
  if (response.status !== 400) return false;
  const body = await response.json().catch(() => null);
  return [body?.error_code, body?.code].some((code) => SESSION_ENDS.includes(code));
}

/**
 * Calls the backend. The client ends the session after any failed refresh with a status below 500. Most of them say
 * nothing about the session, such as those of a proxy or a busy backend, so they are passed on as a server error, after
 * which the client tries again.
 */
async function fetchFromBackend(input: RequestInfo | URL, init?: RequestInit): Promise<Response> {
  // Refuses redirects, which could send the tokens to another host.
  const response = await fetch(input, { ...init, redirect: 'error' });
  if (response.ok || !String(input).includes('grant_type=refresh_token')) return response;
  return (await endsSession(response))
    ? Response.json({ error_code: SESSION_ENDED }, { status: 400 })
    : new Response(null, { status: 503 });
}

function openClient(): SupabaseClient {
  if (!url || !publishableKey) {
    throw new Error(
      'Supabase is not configured. Build the pages with VITE_SUPABASE_URL and VITE_SUPABASE_PUBLISHABLE_KEY.',
    );
  }
  const bridge = offeredBridge();
  if (bridge.authStorageGet) removeStoredTexts([SUPABASE_STORAGE_KEY]);
  const lock = bridgeAuthLock();
  const opened = createClient(url, publishableKey, {
    global: { fetch: fetchFromBackend },
    auth: {
      storageKey: SUPABASE_STORAGE_KEY,
      storage: bridgeAuthStorage,
      flowType: 'pkce',
      detectSessionInUrl: false,
      persistSession: true,
      autoRefreshToken: !bridge.authRefreshRegister,
      // Skips the client's initialisation, because all later calls would fail if another window held the lock at that
      // time.
      skipAutoInitialize: lock !== undefined,
      lockAcquireTimeout: LOCK_TIMEOUT_MS,
      ...(lock && { lock }),
    },
  });
  followRefreshOwner(opened);
  return opened;
}

let client: SupabaseClient | undefined;

export const isSupabaseConfigured = (): boolean => Boolean(url && publishableKey);

/** Returns the page's only client of the hosted backend. */
export function getSupabaseClient(): SupabaseClient {
  client ??= openClient();
  return client;
}

/** Returns the signed-in user's id, or null if nobody is signed in or the session can't be read. */
export async function getCurrentUserId(): Promise<string | null> {
  if (!isSupabaseConfigured()) return null;
  try {
    const { data } = await getSupabaseClient().auth.getSession();
    return data.session?.user.id ?? null;
  } catch {
    return null;
  }
}
