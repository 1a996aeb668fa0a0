/*
 * Builds the session store over the user-data folder and hands that same store to the account
 * gate.
 */
import { app } from 'electron';
import { AccountGate } from './account-gate';
import { AuthStore } from './auth-store';
import { protectedStorage } from './protected-storage';

export const authStore = new AuthStore(() => app.getPath('userData'), protectedStorage);

/** The account that is signed in. */
export const account = new AccountGate(authStore);
