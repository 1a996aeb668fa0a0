import type { SupabaseClient } from '@supabase/supabase-js';
import { SUPABASE_STORAGE_KEY } from '#contracts/account/account';
import { offeredBridge } from '../page-bridge';

/**
 * Number of attempts to get the lock, each of which waits 5 s. In total, this is as long as the main process waits for
 * new tokens.
 */
const LOCK_ATTEMPTS = 3;

/**
 * Refreshes the session, and waits until no other window is doing so. After sleep, another window may hold the lock for
 * many seconds until the network is back. Giving up earlier would look like the end of the session.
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
    const { getSupabaseClient, isSupabaseConfigured, SESSION_ENDED } = await import('./supabase-client');
    if (!isSupabaseConfigured()) return false;
    const { auth } = getSupabaseClient();
    // Clears the client's last error, which it would repeat for a minute, although the network may be back.
    Object.assign(auth, { lastRefreshFailure: null });
    const { error } = await refreshUnderLock(auth);
    // Removes a session that the backend has ended. The client itself would keep it until the access token expires.
    if (error?.code === SESSION_ENDED) await offeredBridge().authStorageRemove?.(SUPABASE_STORAGE_KEY);
    return error === null;
  } catch {
    return false;
  }
}

/**
 * Refreshes the backend session when the main process asks for it. The main process then reads the new tokens from the
 * client's storage. Returns a function that stops this.
 */
export function initializeShareTokenRefreshBridge(): () => void {
  const { onShareTokenRefreshRequested, completeShareTokenRefresh } = offeredBridge();
  if (!onShareTokenRefreshRequested || !completeShareTokenRefresh) return () => {};
  return onShareTokenRefreshRequested(async ({ nudgeId }) => {
    completeShareTokenRefresh(nudgeId, await refreshSession());
  });
}
