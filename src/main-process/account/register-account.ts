/*
 * The code connects the account's parts at startup. It first provides the account and sign-in
 * services to the rest of the application, then registers the message handlers. Those that take an
 * argument share the same `account`, so they all act on one session.
 */
import { provideServices } from '../services';
import { account, authStore } from './account';
import { registerAuthLock } from './auth-lock';
import { registerClientStorage } from './client-storage';
import { registerAccountRequests } from './profile/account-requests';
import { registerRefreshOwner } from './refresh-owner';
import { registerSignInRequests } from './sign-in/sign-in-requests';
import { registerSignInWindow, signIn } from './sign-in/sign-in-window';
import { registerTokenRefresh } from './token-refresh';

/** Registers the account's services and message channels. */
export function registerAccount(): void {
  provideServices({ account, signIn });
  registerSignInWindow();
  registerSignInRequests(account);
  registerAccountRequests(account);
  registerAuthLock();
  registerRefreshOwner();
  registerTokenRefresh();
  registerClientStorage(authStore, account);
}
