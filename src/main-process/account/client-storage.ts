import { registerIpc } from '../shell/ipc/register-ipc';
import { isAuthWindowSender } from '../shell/ipc/sender-windows';
import type { AccountGate } from './account-gate';
import { AUTH_STORAGE_KEY, type AuthStore, isAuthStorageUnlockError } from './auth-store';

/** Answers the pages' backend clients, which keep their session here, and hears of every change to it. */
export function registerClientStorage(store: AuthStore, account: AccountGate): void {
  /** Storage that can't be unlocked is empty for the page, and the sign-in in it lost. */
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
    // A refresh that ends after the sign-out must not bring the session back.
    if (!account.hasVerifiedActiveSession() && !isAuthWindowSender(sender)) return;
    withStorage(() => {
      store.setAuthStorageItem(key, value);
      // Before the answer: whoever waits for the page's refresh reads the new tokens right after it.
      if (key === AUTH_STORAGE_KEY) account.adoptClientSession(value);
    });
  });

  registerIpc('auth:storage-remove', ({ sender }, key) => {
    if (typeof key !== 'string') return;
    withStorage(() => {
      store.removeAuthStorageItem(key);
      // A client does so when it signs out, and when the backend has ended the sign-in.
      const hasEnded = key === AUTH_STORAGE_KEY && account.hasVerifiedActiveSession() && !isAuthWindowSender(sender);
      if (hasEnded) account.returnToAuthGateFromRevokedSession('invalid');
    });
  });
}
