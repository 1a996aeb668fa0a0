/*
 * These tests send requests of the account panel through the registered message handlers to a real
 * AccountGate and AuthStore in a temporary folder, while the backend is a mocked fetch. Each test
 * starts with a new folder, a new gate and "ada" signed in, so what it checks is the session file,
 * the avatar or the answer to the page. Several tests change the sign-in while a backend request
 * is still open, since the result must then not reach the wrong session.
 */
import { readdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { createDefaultAppPreferences } from '#contracts/application/preferences';
import { appState } from '../../app-state';
import { markTrustedWindow } from '../../shell/ipc/trusted-senders';
import { app, BrowserWindow, ipcMain } from '../../testing/electron-double';
import { providePartialServices } from '../../testing/provide-partial-services';
import { temporaryFolder } from '../../testing/temporary-folder';
import { AccountGate } from '../account-gate';
import { AuthStore } from '../auth-store';
import { protectedStorage } from '../protected-storage';
import { registerAccountRequests } from './account-requests';
import { loadAvatarDataUrl, saveAvatarForUser } from './avatar-store';

const UNREACHABLE = 'Could not reach the account service. Check your connection and try again.';

let folder: string;
let gate: AccountGate;
const backend = vi.fn<typeof fetch>();
/**
 * Kept as a mock of its own, so that a test can make it fail and check which account it was called
 * for.
 */
const clearShareThumbnailCache = vi.fn(async (_userId: string) => {});

providePartialServices({
  globalShortcuts: { registerDockGlobalShortcuts() {} },
  editorWindows: { closeEditors: async () => {} },
  sharing: { clearShareThumbnailCache },
  shell: { buildApplicationMenu() {}, isFullyAuthorized: () => false, removeStatusMenu() {} },
  signIn: { createAuthWindow() {}, setPendingAuthNotice() {} },
});

/**
 * Sends a request as a page would. Each call opens a new window and marks it as trusted first, so
 * the requests of one test come from different pages.
 */
function ask(name: string, ...args: unknown[]) {
  const window = new BrowserWindow();
  markTrustedWindow(window as never);
  return ipcMain.request(window.webContents, `auth:${name}`, args);
}

/**
 * Stores a session without names or an expiry, so that any name found later must come from the
 * request under test.
 */
const signIn = (user_id: string) =>
  gate.persistVerifiedSession({
    access_token: 'access-1',
    refresh_token: 'refresh-1',
    user_id,
    last_verified_at: '',
    access_status: 'active',
  });
/**
 * Reads through a new AuthStore, so the result is what is on disk and not what the gate holds in
 * memory.
 */
const storedSession = () => new AuthStore(() => folder, protectedStorage).loadSession();

/** Delays the backend's next answer until `meanwhile` has run. */
const answerAfter = (meanwhile: () => unknown) =>
  backend.mockImplementationOnce(async () => {
    // Runs while updateProfile is waiting for callBackend, thus after it has read the access token
    // and started to watch the sign-in.
    await meanwhile();
    return Response.json({});
  });
/**
 * The default first name has spaces around it and the last name is empty, which also tests the
 * trimming.
 */
const rename = (firstName = ' Augusta ', lastName = '') => ask('update-profile', { firstName, lastName });

beforeEach(() => {
  vi.stubEnv('LUMAREK_PLATFORM', 'darwin');
  vi.stubEnv('VITE_SUPABASE_URL', 'https://backend.example');
  vi.stubEnv('VITE_SUPABASE_PUBLISHABLE_KEY', 'public');
  // Resetting also drops the calls and the unused one-time answers of the test before.
  vi.stubGlobal('fetch', backend.mockReset());
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  appState.preferences = createDefaultAppPreferences(false);
  folder = temporaryFolder();
  app.setPath('userData', folder);
  // The second argument returns a promise that never settles, so nothing that waits for it can
  // continue during a test.
  gate = new AccountGate(new AuthStore(() => folder, protectedStorage), () => new Promise(() => {}));
  // Handlers outlive a test and are bound to its gate. Electron accepts one handler per channel,
  // so the old ones go before the new gate's are registered.
  for (const channel of ipcMain.handledChannels()) ipcMain.removeHandler(channel);
  registerAccountRequests(gate);
  signIn('ada');
});

test('a new name leaves the tokens that were rotated while it was stored', async () => {
  const rotated = { access_token: 'access-2', refresh_token: 'refresh-2', expires_at: 200 };
  // The tokens change from "access-1" to "access-2" while the name is on its way. Writing back a
  // session that was read before the request would restore the old tokens.
  answerAfter(() => gate.adoptClientSession(JSON.stringify({ ...rotated, user: { id: 'ada' } })));
  expect(await rename()).toEqual({ ok: true, firstName: 'Augusta', lastName: '' });
  // With an empty last name, joining gives "Augusta " and the trim removes the space at the end.
  expect(JSON.parse(String(backend.mock.lastCall?.[1]?.body)).data.full_name).toBe('Augusta');
  expect(storedSession()).toMatchObject({ ...rotated, first_name: 'Augusta' });
});

test('a name that is stored after the sign-out brings no session back', async () => {
  answerAfter(() => ask('logout'));
  await rename();
  // The sign-out leaves the folder empty. A late setNames that saved the session would create a
  // file here again.
  expect(readdirSync(folder)).toEqual([]);
  expect(await ask('get-status')).toMatchObject({ loggedIn: false, firstName: null });
});

test('nor does it go to whoever has signed in since', async () => {
  // Both the sign-out and the new sign-in finish before the backend answers. A check for just any
  // active session would pass here and give Grace the name Augusta.
  answerAfter(() => ask('logout').then(() => signIn('grace')));
  await rename();
  expect(await ask('get-status')).toMatchObject({ loggedIn: true, firstName: null });
});

// The rows lie on both sides of the limit: 33 characters are refused, while a first name of 32
// passes, so that the third row reaches the check of the last name.
test.each([
  ['  ', '', 'First name must be between 1 and 32 characters.'],
  ['a'.repeat(33), '', 'First name must be between 1 and 32 characters.'],
  ['a'.repeat(32), 'b'.repeat(33), 'Last name must be at most 32 characters.'],
])('the names "%s" and "%s" are not sent', async (firstName, lastName, message) => {
  expect(await rename(firstName, lastName)).toEqual({ ok: false, message });
  expect(backend).not.toHaveBeenCalled();
});

// A message in the backend's JSON is shown as it is, an answer without one gives the general text,
// and a rejected fetch is reported as a connection problem.
test.each<[string, () => Promise<Response>, string]>([
  ['a refusal', async () => Response.json({ msg: 'No such name' }, { status: 422 }), 'No such name'],
  ['a page', async () => new Response('<h1>', { status: 502 }), 'Could not update your name. Please try again.'],
  ['no network', () => Promise.reject(new TypeError('fetch failed')), UNREACHABLE],
])('after %s the name stays', async (_, answer, message) => {
  backend.mockImplementation(answer);
  expect(await rename()).toEqual({ ok: false, message });
  expect(storedSession()?.first_name).toBeUndefined();
});

test("what the machine keeps of an account goes only on the backend's word, and can't undo that", async () => {
  const picture = path.join(folder, 'me.jpg');
  // These three bytes are the whole JPEG signature that the avatar store checks, so they count as
  // a picture.
  writeFileSync(picture, Buffer.from('ffd8ff', 'hex'));
  const avatar = saveAvatarForUser(folder, 'ada', picture);

  // The text "true" is no confirmation, because only the boolean true is accepted. The avatar must
  // survive this answer and the failed request after it.
  backend.mockResolvedValueOnce(Response.json({ deleted: 'true' }));
  expect(await ask('delete-account')).toMatchObject({ ok: false });
  backend.mockRejectedValueOnce(new TypeError('fetch failed'));
  expect(await ask('delete-account')).toEqual({ ok: false, message: UNREACHABLE });
  expect(loadAvatarDataUrl(folder, 'ada')).toBe(avatar);

  backend.mockResolvedValueOnce(Response.json({ deleted: true }));
  // The share cache fails after the avatar has been deleted. The answer is still a success,
  // because the account no longer exists on the backend.
  clearShareThumbnailCache.mockClear().mockRejectedValueOnce(new Error('EACCES'));
  expect(await ask('delete-account')).toEqual({ ok: true });
  expect(loadAvatarDataUrl(folder, 'ada')).toBeNull();
  expect(clearShareThumbnailCache).toHaveBeenCalledWith('ada');
});
