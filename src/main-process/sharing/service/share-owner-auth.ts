import { ShareApiAuthExpiredError } from './share-api-error';

/** What sharing needs to know about the signed-in account. Each value is read when it is used. */
export interface ShareOwner {
  getOwnerId(): string | null;
  getAccessToken(): string | null;
  getRefreshToken(): string | null;
  /** Asks a page to refresh the tokens. Returns true if that succeeded. */
  requestRefresh(): Promise<boolean>;
}

interface OwnerAccessTokenHooks extends Pick<ShareOwner, 'getAccessToken' | 'requestRefresh'> {
  onTokenExpired?(): void;
  onRefreshed?(): void;
}

/**
 * Calls the share service as the owner. If the token is missing or refused, it is refreshed once and the call repeated.
 */
export async function withOwnerAccessToken<Result>(
  hooks: OwnerAccessTokenHooks,
  call: (accessToken: string) => Promise<Result>,
): Promise<Result> {
  const token = hooks.getAccessToken();
  try {
    if (token) return await call(token);
  } catch (error) {
    if (!(error instanceof ShareApiAuthExpiredError)) throw error;
  }
  hooks.onTokenExpired?.();
  const refreshedToken = (await hooks.requestRefresh()) && hooks.getAccessToken();
  if (!refreshedToken) throw new ShareApiAuthExpiredError('Sign-in expired and could not be refreshed.');
  hooks.onRefreshed?.();
  return call(refreshedToken);
}
