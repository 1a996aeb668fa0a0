import { createClient, NavigatorLockAcquireTimeoutError, type SupabaseClient } from '@supabase/supabase-js';
import { SUPABASE_STORAGE_KEY } from '#contracts/account/account';
import { offeredBridge } from '../page-bridge';
import { removeStoredTexts } from '../page-storage';

/** Load this module only when it is needed, with `import()`: the client is larger than most pages. */

const url: string | undefined = import.meta.env.VITE_SUPABASE_URL;
const publishableKey: string | undefined = import.meta.env.VITE_SUPABASE_PUBLISHABLE_KEY;

const LOCK_TIMEOUT_MS = 5000;

let hasWarned = false;

function warnOfMissingStorage(): void {
  if (!hasWarned) console.warn('[auth] IPC auth storage unavailable; session persistence disabled');
  hasWarned = true;
}

/** The main process keeps the session, encrypted, for all windows; a page's own storage never holds it. */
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

/** Windows would otherwise use up each other's refresh tokens. */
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

/** Refreshes the session by itself only while the main process has chosen this window for that. */
function followRefreshOwner({ auth }: SupabaseClient): void {
  const { authRefreshRegister, onAuthRefreshOwner } = offeredBridge();
  if (!authRefreshRegister) return;
  // Subscribed before the registration, because the first push arrives before the registration's reply.
  onAuthRefreshOwner?.((isOwner) => void (isOwner ? auth.startAutoRefresh() : auth.stopAutoRefresh()));
  authRefreshRegister().catch((error) => console.error('[auth] refresh registration failed', error));
}

/** The backend has given its refusals several forms. The page or the JSON of a proxy has none of them. */
async function isRefusalOfBackend(response: Response): Promise<boolean> {
  const body = await response
    .clone()
    .json()
    .catch(() => null);
  return ['error_code', 'code', 'error_description'].some((field) => typeof body?.[field] === 'string');
}

/**
 * The client ends the sign-in after any refusal of a refresh but a server's fault. One that comes from a proxy, or for
 * too many requests, says nothing about the session, so it is passed on as such a fault.
 */
async function fetchFromBackend(input: RequestInfo | URL, init?: RequestInit): Promise<Response> {
  // A redirect would take the tokens to another host.
  const response = await fetch(input, { ...init, redirect: 'error' });
  if (response.ok || !String(input).includes('grant_type=refresh_token')) return response;
  const isFinal = response.status !== 429 && (await isRefusalOfBackend(response));
  return isFinal ? response : new Response(null, { status: 503 });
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
      // A start that finds the lock taken would fail every later call too. Each call loads the session by itself.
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

/** The page's one client of the hosted backend. */
export function getSupabaseClient(): SupabaseClient {
  client ??= openClient();
  return client;
}

/** Who is signed in to the backend in this page; null if that is nobody or can't be told. */
export async function getCurrentUserId(): Promise<string | null> {
  if (!isSupabaseConfigured()) return null;
  try {
    const { data } = await getSupabaseClient().auth.getSession();
    return data.session?.user.id ?? null;
  } catch {
    return null;
  }
}
