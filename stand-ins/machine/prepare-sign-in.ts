import { writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Cloud } from '../cloud/cloud';

export const LOCAL_ACCOUNT = { email: 'you@lumarek.local', names: { first_name: 'Alex', last_name: 'Morgan' } };

/** Signs the local account in and leaves its session for the next start. Returns the settings that say where. */
export function prepareSignIn({ backend: { accounts } }: Cloud, folder: string): Record<string, string> {
  const user = accounts.ensure(LOCAL_ACCOUNT.email, LOCAL_ACCOUNT.names);
  accounts.revokeSignIns(user.id);
  const file = path.join(folder, 'sign-in.json');
  writeFileSync(file, JSON.stringify(accounts.signIn(user.id)), { mode: 0o600 });
  return { LUMAREK_SIGN_IN: file };
}
