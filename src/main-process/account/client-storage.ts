import { registerIpc } from '../shell/ipc/register-ipc';
import { isAuthWindowSender } from '../shell/ipc/sender-windows';
import type { AccountGate } from './account-gate';
import { AUTH_STORAGE_KEY, type AuthStore, isAuthStorageUnlockError } from './auth-store';

/** Handles storage requests of the pages' backend clients, and informs the account of every change to their session. */
export function registerClientStorage(store: AuthStore, account: AccountGate): void {
  /**
   * Calls a function that uses the encrypted storage. If the storage can't be decrypted, it counts as empty, and the
   * stored sign-in is lost.
   */
  const withStorage = <Result>(use: () => Result): Result | null => {
    try {
      return use();
    } catch (error) {
      if (!isAuthStorageUnlockError(error)) throw error;
      account.clearAuthAfterStorageUnlockFailure(error);
      return null;
    }
  };

  registerIpc('auth:storage-get', (_event, key) =>
    typeof key === 'string' ? withStorage(() => store.getAuthStorageItem(key)) : null,
  );

  registerIpc('auth:storage-set', ({ sender }, key, value) => {
    if (typeof key !== 'string' || typeof value !== 'string') return;
    // Ignores a refresh that finishes after the sign-out, which would restore the session.
    if (!account.hasVerifiedActiveSession() && !isAuthWindowSender(sender)) return;
    withStorage(() => {
      store.setAuthStorageItem(key, value);
      // Adopts the new tokens before answering the page, because they are read as soon as the page's refresh is
      // finished.
      if (key === AUTH_STORAGE_KEY) account.adoptClientSession(value);
    });
  });

  registerIpc('auth:storage-remove', ({ sender }, key) => {
    if (typeof key !== 'string') return;
    withStorage(() => {
      store.removeAuthStorageItem(key);
      // Signs out if a page removes the session while it is in use. The page's client does so when the user signs out,
      // and when the backend has ended the sign-in.
      const hasEnded = key === AUTH_STORAGE_KEY && account.hasVerifiedActiveSession() && !isAuthWindowSender(sender);
      if (hasEnded) account.returnToAuthGateFromRevokedSession('invalid');
    });
  });
}
