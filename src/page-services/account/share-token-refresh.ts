import type { SupabaseClient } from '@supabase/supabase-js';
import { SUPABASE_STORAGE_KEY } from '#contracts/account/account';
import { offeredBridge } from '../page-bridge';

/** The backend has ended the sign-in, and takes none of its tokens again. */
const FINAL_REFUSALS: unknown[] = [
  'refresh_token_not_found',
  'refresh_token_already_used',
  'session_not_found',
  'session_expired',
];

/** Each attempt waits for 5 s. Together they take as long as the main process waits for the new tokens. */
const LOCK_ATTEMPTS = 3;

/**
 * After a sleep, another window that refreshes the same session can hold the lock for many seconds, until the network is
 * back. To give up before it does would pass for the end of the sign-in.
 */
async function refreshUnderLock(auth: SupabaseClient['auth']) {
  for (let attempt = 1; ; attempt++) {
    try {
      return await auth.refreshSession();
    } catch (error) {
      if (attempt === LOCK_ATTEMPTS) throw error;
    }
  }
}

async function refreshSession(): Promise<boolean> {
  try {
    const { getSupabaseClient, isSupabaseConfigured } = await import('./supabase-client');
    if (!isSupabaseConfigured()) return false;
    const { auth } = getSupabaseClient();
    // For a minute the client would repeat its last failure, though that may only have been a missing network.
    Object.assign(auth, { lastRefreshFailure: null });
    const { error } = await refreshUnderLock(auth);
    // The client itself keeps the session until its access token runs out, which nobody accepts any more.
    if (FINAL_REFUSALS.includes(error?.code)) await offeredBridge().authStorageRemove?.(SUPABASE_STORAGE_KEY);
    return error === null;
  } catch {
    return false;
  }
}

/**
 * Refreshes the backend session whenever the main process asks this window to: it never does so itself, and finds the
 * new tokens where the client stores them. Gives the function that ends this.
 */
export function initializeShareTokenRefreshBridge(): () => void {
  const { onShareTokenRefreshRequested, completeShareTokenRefresh } = offeredBridge();
  if (!onShareTokenRefreshRequested || !completeShareTokenRefresh) return () => {};
  return onShareTokenRefreshRequested(async ({ nudgeId }) => {
    completeShareTokenRefresh(nudgeId, await refreshSession());
  });
}
