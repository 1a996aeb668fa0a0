import { offeredBridge } from '../page-bridge';

async function refreshSession(): Promise<boolean> {
  try {
    const { getSupabaseClient, isSupabaseConfigured } = await import('./supabase-client');
    if (!isSupabaseConfigured()) return false;
    const { error } = await getSupabaseClient().auth.refreshSession();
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
