import { SUPABASE_STORAGE_KEY } from '#contracts/account/account';
import { offeredBridge } from '../page-bridge';

/** The backend has ended the sign-in, and takes none of its tokens again. */
const FINAL_REFUSALS: unknown[] = [
  'refresh_token_not_found',
  'refresh_token_already_used',
  'session_not_found',
  'session_expired',
];

async function refreshSession(): Promise<boolean> {
  try {
    const { getSupabaseClient, isSupabaseConfigured } = await import('./supabase-client');
    if (!isSupabaseConfigured()) return false;
    const { auth } = getSupabaseClient();
    // For a minute the client would repeat its last failure, though that may only have been a missing network.
    Object.assign(auth, { lastRefreshFailure: null });
    const { error } = await auth.refreshSession();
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
