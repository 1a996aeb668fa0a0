import { useCallback, useEffect, useRef, useState } from 'react';
import type { AccountResult, AuthStatus, ProfileNames } from '#contracts/account/account';
import { getPageBridge, offeredBridge } from '#page-services/page-bridge';
import { shownNamesOf } from './shown-names';

export const NAME_NOT_UPDATED = "Couldn't update your name.";

/** Loads the signed-in account. Provides functions to rename it and to sign out. */
export function useAccount() {
  const [status, setStatus] = useState<AuthStatus | null>(null);
  const [hasArrived, setArrived] = useState(false);
  /**
   * Names of the last request. Each request contains both names, so it must include changes that are still being saved.
   */
  const requestedNames = useRef(shownNamesOf(null));
  const lastRequest = useRef<Promise<unknown>>(Promise.resolve());
  const change = (changes: Partial<AuthStatus>) => setStatus((current) => current && { ...current, ...changes });

  const load = useCallback(async () => {
    const receive = (answer: AuthStatus | null) => {
      requestedNames.current = shownNamesOf(answer);
      setStatus(answer);
      setArrived(true);
    };
    await offeredBridge()
      .authGetStatus?.()
      .then(receive, () => receive(null));
  }, []);
  useEffect(() => void load(), [load]);

  /** Signs the user out. This window may stay open, since an editor asks about unsaved work first. */
  async function signOut(): Promise<void> {
    await getPageBridge()
      .authLogout()
      .catch(() => {});
    await load();
  }

  /** Saves the first or last name. Never rejects. */
  async function saveNames(changes: Partial<ProfileNames>): Promise<AccountResult> {
    const names = { ...requestedNames.current, ...changes };
    requestedNames.current = names;
    const request = lastRequest.current
      .then(() => getPageBridge().authUpdateProfile(names))
      .catch(() => ({ ok: false, message: NAME_NOT_UPDATED }) as const);
    lastRequest.current = request;
    const result = await request;
    if (result.ok && requestedNames.current === names)
      change({ firstName: result.firstName, lastName: result.lastName });
    return result;
  }

  return {
    hasArrived,
    isLoggedIn: status?.loggedIn ?? false,
    isSignedOut: status?.loggedIn === false,
    email: status?.email ?? null,
    names: shownNamesOf(status),
    avatarDataUrl: status?.avatarDataUrl ?? null,
    showAvatar: (avatarDataUrl: string | null) => change({ avatarDataUrl }),
    saveNames,
    signOut,
  };
}
