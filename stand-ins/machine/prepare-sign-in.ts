import { existsSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Cloud } from '../cloud/cloud';

export const LOCAL_ACCOUNT = { email: 'you@lumarek.local', names: { first_name: 'Alex', last_name: 'Morgan' } };

const sessionFileIn = (folder: string) => path.join(folder, 'sign-in.json');

/**
 * Whether the local account has to be signed in: true before the first start, and after a start that ended before the
 * application had read the session.
 */
export const isSignInDue = ({ backend }: Cloud, folder: string): boolean =>
  backend.accounts.list().length === 0 || existsSync(sessionFileIn(folder));

/**
 * Signs in the local account and stores the session for the next start. Returns the environment variables that point to
 * it.
 */
export function prepareSignIn({ backend: { accounts } }: Cloud, folder: string): Record<string, string> {
  const user = accounts.ensure(LOCAL_ACCOUNT.email, LOCAL_ACCOUNT.names);
  accounts.revokeSignIns(user.id);
  const file = sessionFileIn(folder);
  writeFileSync(file, JSON.stringify(accounts.signIn(user.id)), { mode: 0o600 });
  return { LUMAREK_SIGN_IN: file };
}
