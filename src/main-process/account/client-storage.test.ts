/*
 * Exercises the auth:storage channels with a real AuthStore and AccountGate over a temporary
 * folder, while windows, encryption and the other services are doubles. A test first calls
 * nextRun, directly or through startSignedIn, which puts a session on disk beforehand. It then
 * sends requests as a page with the role app or auth, and checks the answers, the files and the
 * gate's state. The helpers share the folder, the account, the last notice and the list of
 * verified tokens.
 */
import { existsSync, readdirSync } from 'node:fs';
import path from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { createDefaultAppPreferences } from '#contracts/application/preferences';
import { appState, appWindows } from '../app-state';
import { markTrustedWindow } from '../shell/ipc/trusted-senders';
import { BrowserWindow, ipcMain, safeStorage } from '../testing/electron-double';
import { providePartialServices } from '../testing/provide-partial-services';
import { temporaryFolder } from '../testing/temporary-folder';
import { AccountGate } from './account-gate';
import { AUTH_STORAGE_KEY, AuthStore } from './auth-store';
import { registerClientStorage } from './client-storage';
import { protectedStorage } from './protected-storage';

let folder: string;
let account: AccountGate;
/**
 * The last message given to setPendingAuthNotice; null means that the user was told nothing.
 */
let notice: string | null;
/** Refresh tokens of all verifications. */
let verified: unknown[];

providePartialServices({
  screenRecorder: { recording: null },
  editorRecovery: { markAllActiveRecoverable() {} },
  globalShortcuts: { registerDockGlobalShortcuts() {} },
  editorWindows: { closeEditors: async () => {} },
  sharing: { openShareThumbnailCache: async () => {}, clearShareThumbnailCache: async () => {} },
  lifecycle: { bootAuthenticatedApp() {} },
  shell: {
    buildApplicationMenu() {},
    isFullyAuthorized: () => false,
    removeStatusMenu() {},
  },
  signIn: {
    createAuthWindow() {},
    setPendingAuthNotice: (message) => {
      notice = message;
    },
  },
});

function openPage(role: 'app' | 'auth') {
  const window = new BrowserWindow();
  markTrustedWindow(window as never, role);
  if (role === 'auth') appWindows.auth = window as never;
  // Keys and values are unknown, so that tests can also send what isn't text.
  const ask = (name: string, ...args: unknown[]) => ipcMain.request(window.webContents, `auth:storage-${name}`, args);
  return {
    window,
    get: (key: unknown) => ask('get', key),
    set: (key: unknown, value: unknown) => ask('set', key, value),
    remove: (key: unknown) => ask('remove', key),
  };
}

/**
 * The number sets both tokens and the expiry: 2 gives access-2, refresh-2 and 200. The user is the
 * one that startSignedIn stores, so the tokens count as that account's.
 */
const clientSession = (number: number) =>
  JSON.stringify({
    access_token: `access-${number}`,
    refresh_token: `refresh-${number}`,
    expires_at: number * 100,
    user: { id: 'ada' },
  });

/** Simulates the next start of the application. */
async function nextRun(): Promise<void> {
  const store = new AuthStore(() => folder, protectedStorage);
  verified = [];
  const verify = async ({ refresh_token }: { refresh_token?: unknown }) => {
    verified.push(refresh_token);
    // Gives no verdict on the session. The tests below still find the account signed in after this
    // answer.
    return { ok: false, reason: 'unavailable', message: '' } as const;
  };
  account = new AccountGate(store, verify, async () => false);
  // Electron accepts only one handler per channel, so those of the previous run must go before the
  // new store's are registered.
  for (const name of ['get', 'set', 'remove']) ipcMain.removeHandler(`auth:storage-${name}`);
  registerClientStorage(store, account);
  await account.restoreAuthenticatedApp();
}

async function startSignedIn(): Promise<void> {
  // Saves through a store of its own, so the run that follows has to read the session from disk.
  new AuthStore(() => folder, protectedStorage).saveSession({
    access_token: 'access-1',
    refresh_token: 'refresh-1',
    expires_at: 100,
    user_id: 'ada',
    last_verified_at: '2026-01-01T00:00:00.000Z',
    access_status: 'active',
  });
  await nextRun();
}

beforeEach(async () => {
  vi.stubEnv('LUMAREK_PLATFORM', 'darwin');
  for (const method of ['error', 'warn', 'info'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  for (const window of BrowserWindow.getAllWindows()) window.destroy();
  appState.preferences = createDefaultAppPreferences(false);
  folder = temporaryFolder();
  // The last test loses the key, and the double keeps that state until it is reset.
  safeStorage.keyLost = false;
  notice = null;
});

test('tokens that a page stores are the session of this run and of the next', async () => {
  await startSignedIn();
  const page = openPage('app');
  await page.set(AUTH_STORAGE_KEY, clientSession(2));
  // A new store has no cache, so this shows that the page's tokens went into the session file as
  // well as into the page's own storage.
  expect(new AuthStore(() => folder, protectedStorage).loadSession()).toMatchObject({
    access_token: 'access-2',
    refresh_token: 'refresh-2',
    expires_at: 200,
  });
  expect(await openPage('app').get(AUTH_STORAGE_KEY)).toBe(clientSession(2));
  // Polls, because the second verification may come after the page's write has been answered.
  await expect.poll(() => verified).toEqual(['refresh-1', 'refresh-2']);

  await page.set(`${AUTH_STORAGE_KEY}-user`, 'other');
  await page.set('elsewhere', 'refused');
  await page.set(AUTH_STORAGE_KEY, { not: 'text' });
  // get takes a single parameter, so the index that map also passes is dropped. The number 7 is
  // answered like a key that isn't allowed.
  expect(await Promise.all([`${AUTH_STORAGE_KEY}-user`, 'elsewhere', 7].map(page.get))).toEqual(['other', null, null]);
  expect(await page.get(AUTH_STORAGE_KEY)).toBe(clientSession(2));
  // Neither the other key nor the refused writes caused a further verification.
  expect(verified).toHaveLength(2);
});

test('while nobody is signed in, only the sign-in window stores a session, and it is not one yet', async () => {
  await nextRun();
  const late = openPage('app');
  // The write is dropped without an error, so a page left over from an earlier sign-in can't bring
  // a session back.
  await late.set(AUTH_STORAGE_KEY, clientSession(1));
  expect(readdirSync(folder)).toEqual([]);

  const signIn = openPage('auth');
  await signIn.set(AUTH_STORAGE_KEY, clientSession(2));
  // Only the pages' storage is written; without auth.bin there is no verified session.
  expect(readdirSync(folder)).toEqual(['auth-storage.bin']);
  expect(account.hasVerifiedActiveSession()).toBe(false);
});

test('a page that removes the session ends the sign-in; the sign-in window does not', async () => {
  await startSignedIn();
  const page = openPage('app');
  // Neither a different key from an app page nor the session key from the sign-in window ends the
  // sign-in.
  await page.remove(`${AUTH_STORAGE_KEY}-code-verifier`);
  await openPage('auth').remove(AUTH_STORAGE_KEY);
  expect(account.hasVerifiedActiveSession()).toBe(true);

  await page.remove(AUTH_STORAGE_KEY);
  expect(account.hasVerifiedActiveSession()).toBe(false);
  expect(page.window.isDestroyed()).toBe(true);
  expect(existsSync(path.join(folder, 'auth.bin'))).toBe(false);
});

test.each([
  ['read', 'get', []],
  ['written', 'set', ['new']],
  ['removed', 'remove', []],
])('what cannot be unlocked is %s as if it were not there, and the user hears why', async (_case, name, rest) => {
  const key = `${AUTH_STORAGE_KEY}-code-verifier`;
  // The item is encrypted while the key still works. No session file exists, so only the pages'
  // storage is affected by the lost key.
  new AuthStore(() => folder, protectedStorage).setAuthStorageItem(key, 'old');
  safeStorage.keyLost = true;
  await nextRun();
  const { window } = openPage('auth');
  // A write or removal may answer undefined, which is treated here like the null of a read.
  expect((await ipcMain.request(window.webContents, `auth:storage-${name}`, [key, ...rest])) ?? null).toBeNull();
  expect(notice).toMatch(/couldn't unlock your saved session/);
  // The locked file is deleted, and in the case of a write the new value isn't stored either.
  expect(readdirSync(folder)).toEqual([]);
  expect(window.isDestroyed()).toBe(false);
});
