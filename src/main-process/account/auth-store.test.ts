/*
 * Runs AuthStore against real files in a temporary folder, with a double for the system's
 * encryption. A store caches what it has read or written, so the tests write with one store and
 * read with another from nextRun, which shows that the data reached the disk. The double's two
 * switches, available and keyLost, make encryption fail or make existing files undecryptable; they
 * are shared by the tests and therefore reset before each one.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import type { StoredSession } from '../services';
import { safeStorage } from '../testing/electron-double';
import { temporaryFolder } from '../testing/temporary-folder';
import { AUTH_STORAGE_KEY, AuthStore } from './auth-store';
import { protectedStorage } from './protected-storage';

let folder: string;
/** Simulates the next start of the application: a new store without cached data. */
const nextRun = () => new AuthStore(() => folder, protectedStorage);
const file = (name: string) => path.join(folder, name);

beforeEach(() => {
  folder = temporaryFolder();
  safeStorage.available = true;
  safeStorage.keyLost = false;
  for (const method of ['error', 'warn', 'info'] as const) vi.spyOn(console, method).mockImplementation(() => {});
});

/**
 * The expiry of 100 is the mark that the client sessions below are measured against: 101 is newer,
 * 100 is equally old.
 */
const session: StoredSession = {
  access_token: 'secret-access',
  refresh_token: 'secret-refresh',
  expires_at: 100,
  user_id: 'ada',
  last_verified_at: '2026-01-01T00:00:00.000Z',
  access_status: 'active',
};
/** Creates the text that a page's client stores after refreshing the tokens. */
const clientSession = (expires_at: unknown, userId = 'ada') =>
  JSON.stringify({ access_token: 'new-access', refresh_token: 'new-refresh', expires_at, user: { id: userId } });
const rotated = { access_token: 'new-access', refresh_token: 'new-refresh' };

test('what was saved comes back in the next run, and no secret is readable on disk', () => {
  const store = nextRun();
  expect(store.loadSession()).toBeNull();
  store.saveSession(session);
  store.setAuthStorageItem(AUTH_STORAGE_KEY, 'secret-client');
  store.setAuthStorageItem(`${AUTH_STORAGE_KEY}-code-verifier`, 'secret-verifier');
  // The key has the right beginning but no hyphen after it, so the store ignores the write without
  // an error.
  store.setAuthStorageItem(`${AUTH_STORAGE_KEY}x`, 'not allowed');

  const next = nextRun();
  expect(next.loadSession()).toEqual(session);
  expect(next.getAuthStorageItem(AUTH_STORAGE_KEY)).toBe('secret-client');
  expect(next.getAuthStorageItem(`${AUTH_STORAGE_KEY}x`)).toBeNull();
  next.removeAuthStorageItem(AUTH_STORAGE_KEY);
  expect(nextRun().getAuthStorageItem(AUTH_STORAGE_KEY)).toBeNull();
  expect(nextRun().getAuthStorageItem(`${AUTH_STORAGE_KEY}-code-verifier`)).toBe('secret-verifier');

  // The exact list also shows that writing leaves no temporary file behind.
  expect(readdirSync(folder)).toEqual(['auth-storage.bin', 'auth.bin']);
  for (const name of readdirSync(folder)) expect(readFileSync(file(name), 'utf8')).not.toContain('secret');
});

// The last column is the expiry expected after the merge; undefined means that the stored session
// comes back unchanged. A session without an expiry counts as 0, so even a client expiry of 1 is
// newer.
test.each<[string, Partial<StoredSession>, string, number | undefined]>([
  ['newer tokens win', {}, clientSession(101), 101],
  ['also over a session without an expiry', { expires_at: undefined }, clientSession(1), 1],
  ['equally old ones do not', {}, clientSession(100), undefined],
  ["another user's do not", {}, clientSession(101, 'bob'), undefined],
  ['an expiry must be a number', {}, clientSession('101'), undefined],
  ['a damaged client session is ignored', {}, '{', undefined],
  ['an inactive session is given as it is', { access_status: 'locked' }, clientSession(101), undefined],
])('the freshest session: %s', (_, changes, stored, expires_at) => {
  const store = nextRun();
  store.saveSession({ ...session, ...changes });
  store.setAuthStorageItem(AUTH_STORAGE_KEY, stored);
  const expected = { ...session, ...changes, ...(expires_at !== undefined && { ...rotated, expires_at }) };
  expect(nextRun().loadFreshestSession()).toEqual(expected);
});

test('tokens that a page rotated go into the stored session of the same user', () => {
  const store = nextRun();
  // Without a stored session there is nothing to update, and the tokens alone must not create one.
  expect(store.mirrorAuthStorageSessionIntoStoredSession(clientSession(50))).toBeNull();
  expect(existsSync(file('auth.bin'))).toBe(false);

  store.saveSession(session);
  expect(store.mirrorAuthStorageSessionIntoStoredSession(clientSession(50, 'bob'))).toBeNull();
  const updated = { ...session, ...rotated, expires_at: 50 };
  // Unlike loadFreshestSession, mirroring doesn't compare expiries: 50 replaces 100 because the
  // tokens differ.
  expect(store.mirrorAuthStorageSessionIntoStoredSession(clientSession(50))).toEqual(updated);
  // Both tokens are already stored, so the call reports no change although the expiry differs, and
  // the file keeps 50.
  expect(store.mirrorAuthStorageSessionIntoStoredSession(clientSession(60))).toBeNull();
  expect(nextRun().loadSession()).toEqual(updated);
});

test('a plain file of an old version is read and encrypted', () => {
  writeFileSync(file('auth.bin'), `plain:${JSON.stringify({ ...session, first_name: 'Zoë' })}`);
  // The plain file can still be read, but encrypting it fails; the store logs that error, returns
  // the session and leaves the file as it was.
  safeStorage.available = false;
  expect(nextRun().loadSession()?.first_name).toBe('Zoë');
  expect(readFileSync(file('auth.bin'), 'utf8')).toContain('secret');

  safeStorage.available = true;
  expect(nextRun().loadSession()?.first_name).toBe('Zoë');
  expect(readFileSync(file('auth.bin'), 'utf8')).not.toContain('secret');
  // This run reads the encrypted file, so the name with its non-ASCII letter has survived the
  // conversion.
  expect(nextRun().loadSession()?.first_name).toBe('Zoë');
});

test('without the encryption of the system nothing is written', () => {
  const store = nextRun();
  safeStorage.available = false;
  store.saveSession(session);
  // The cache is set only after a successful write, so a session that couldn't be saved isn't
  // returned in this run either.
  expect(store.loadSession()).toBeNull();
  expect(() => store.setAuthStorageItem(AUTH_STORAGE_KEY, 'x')).toThrow(
    'OS-backed encryption is required to persist packaged auth data.',
  );
  expect(store.getAuthStorageItem(AUTH_STORAGE_KEY)).toBeNull();
  expect(readdirSync(folder)).toEqual([]);
});

test('a lost key is reported, and the files stay until they are cleared', () => {
  const before = nextRun();
  before.saveSession(session);
  before.setAuthStorageItem(AUTH_STORAGE_KEY, clientSession(101));

  safeStorage.keyLost = true;
  const store = nextRun();
  expect(() => store.loadFreshestSession()).toThrow('Could not unlock encrypted auth storage.');
  // The first call marked the session as read before it failed, so this one returns null instead
  // of throwing again.
  expect(store.loadSession()).toBeNull();
  expect(() => store.getAuthStorageItem(AUTH_STORAGE_KEY)).toThrow('Could not unlock encrypted auth storage.');
  expect(store.canUnlockSession()).toBe(false);
  safeStorage.keyLost = false;
  // The failed read left the storage uncached, so the same store tries the file again and succeeds
  // now that the key is back.
  expect(store.getAuthStorageItem(AUTH_STORAGE_KEY)).toBe(clientSession(101));
  expect(store.canUnlockSession()).toBe(true);

  store.clearSession();
  expect(store.canUnlockSession()).toBe(false);
  expect(readdirSync(folder)).toEqual([]);
  expect(store.getAuthStorageItem(AUTH_STORAGE_KEY)).toBeNull();
});

// A decoding failure would leave loadSession as an unlock error, so null shows that broken JSON
// isn't mistaken for a lost key.
test.each(['plain:', 'plain:{"access_'])('a file that holds no JSON (%s) counts as none', (content) => {
  writeFileSync(file('auth.bin'), content);
  expect(nextRun().loadSession()).toBeNull();
});
