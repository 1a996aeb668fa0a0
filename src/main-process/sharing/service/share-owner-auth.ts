import { ShareApiAuthExpiredError } from './share-api-error';

/** The signed-in account, as far as sharing needs it. Every value is read at the moment of use. */
export interface ShareOwner {
  getOwnerId(): string | null;
  getAccessToken(): string | null;
  getRefreshToken(): string | null;
  /** Has a page exchange the tokens. True when one has. */
  requestRefresh(): Promise<boolean>;
}

interface OwnerAccessTokenHooks extends Pick<ShareOwner, 'getAccessToken' | 'requestRefresh'> {
  onTokenExpired?(): void;
  onRefreshed?(): void;
}

/** Runs a call as the owner. A missing or rejected token gets one refresh, and the call one more try. */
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
