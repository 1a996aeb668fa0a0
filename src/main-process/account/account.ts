import { app } from 'electron';
import { AccountGate } from './account-gate';
import { AuthStore } from './auth-store';
import { protectedStorage } from './protected-storage';

export const authStore = new AuthStore(() => app.getPath('userData'), protectedStorage);

/** The account that this run of the application is signed in with. */
export const account = new AccountGate(authStore);
