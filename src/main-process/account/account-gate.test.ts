/*
 * Tests the account gate with a real `AuthStore` in a temporary folder, mocked services and a fake
 * clock. `nextRun` creates a new store and gate for the same folder, so a session passes from one
 * run to the next only through the files. Most tests begin with `start`, which saves a session,
 * simulates a restart and restores the application. This leaves a verification open in
 * `verifications`, which the test answers at the moment it wants to examine. `calls` then shows
 * which services the gate used, and in which order.
 */
import { existsSync, readdirSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createDefaultAppPreferences } from '#contracts/application/preferences';
import { appState } from '../app-state';
import type { StoredSession } from '../services';
import { markTrustedWindow } from '../shell/ipc/trusted-senders';
import { BrowserWindow, safeStorage } from '../testing/electron-double';
import { providePartialServices } from '../testing/provide-partial-services';
import { temporaryFolder } from '../testing/temporary-folder';
import { AccountGate } from './account-gate';
import { AUTH_STORAGE_KEY, AuthStore } from './auth-store';
import { protectedStorage } from './protected-storage';
import type { SessionVerificationResult } from './verify-session-access';

/**
 * Must equal the time that the gate waits for a refresh before it verifies an expired session
 * anyway.
 */
const FIVE_MINUTES_MS = 300_000;

let folder: string;
let store: AuthStore;
let gate: AccountGate;
/** Calls to mocked services, in order. */
let calls: string[];
/** Running verifications: the refresh token that each checks, and a function that answers it. */
let verifications: { token: string; answer: (result: Partial<SessionVerificationResult>) => Promise<void> }[];
/**
 * Settles the latest token refresh that the gate requested; a further request replaces this
 * function.
 */
let answerRefresh: (succeeded: boolean) => void;
let refreshRequests: number;

const record = (call: string) => () => void calls.push(call);
/**
 * The tests start and end a recording by assigning `recording`, which the gate reads again at each
 * check.
 */
const screenRecorder: { recording: object | null } = { recording: null };
providePartialServices({
  screenRecorder: screenRecorder as never,
  editorRecovery: { markAllActiveRecoverable: record('keep edits') },
  globalShortcuts: { registerDockGlobalShortcuts: record('register shortcuts') },
  sharing: {
    // Must return a promise, because the gate attaches a `catch` to the result.
    openShareThumbnailCache: async (userId) => record(`open thumbnails of ${userId}`)(),
    clearShareThumbnailCache: async (userId) => record(`clear thumbnails of ${userId}`)(),
  },
  lifecycle: { bootAuthenticatedApp: record('boot') },
  editorWindows: { closeEditors: async () => {} },
  shell: {
    buildApplicationMenu: record('build menu'),
    isFullyAuthorized: () => false,
    removeStatusMenu: record('remove status menu'),
  },
  signIn: {
    createAuthWindow: record('open sign-in'),
    // Skips null, which the gate passes to remove a notice whenever it adopts a session.
    setPendingAuthNotice: (notice) => notice && calls.push(notice),
  },
});

const session: StoredSession = {
  access_token: 'access-1',
  refresh_token: 'refresh-1',
  expires_at: 100,
  user_id: 'ada',
  last_verified_at: '2026-01-01T00:00:00.000Z',
  access_status: 'active',
};

/** Simulates the next start of the application. */
function nextRun(): void {
  store = new AuthStore(() => folder, protectedStorage);
  verifications = [];
  refreshRequests = 0;
  const verify = ({ refresh_token }: { refresh_token?: unknown }) =>
    new Promise<SessionVerificationResult>((resolve) => {
      // Advancing the fake clock by 0 ms lets the gate's pending promise callbacks run, so a test
      // sees the effects of the answer as soon as it has awaited it.
      const answer = async (result: Partial<SessionVerificationResult>) => {
        resolve(result as SessionVerificationResult);
        await vi.advanceTimersByTimeAsync(0);
      };
      verifications.push({ token: refresh_token as string, answer });
    });
  const requestRefresh = () =>
    new Promise<boolean>((resolve) => {
      refreshRequests += 1;
      answerRefresh = resolve;
    });
  gate = new AccountGate(store, verify, requestRefresh);
}

/** Simulates a page's client that has refreshed the tokens and stored the new ones. */
function rotateTokens(): void {
  const tokens = { access_token: 'access-2', refresh_token: 'refresh-2', expires_at: 200 };
  const clientSession = JSON.stringify({ ...tokens, user: { id: 'ada' } });
  // Stored before the gate hears of it, because the gate may read the freshest session from the
  // store during the next call.
  store.setAuthStorageItem(AUTH_STORAGE_KEY, clientSession);
  gate.adoptClientSession(clientSession);
}

const verified = (changes: Partial<StoredSession> = {}) => ({ ok: true, session: { ...session, ...changes } }) as const;
const refused = (reason: string) => ({ ok: false, reason, message: '' }) as Partial<SessionVerificationResult>;

/**
 * With null, nothing is saved and the run starts with whatever the folder holds. The restart
 * empties `verifications`, so index 0 is the check that this start began, but it keeps `calls`.
 */
async function start(stored: StoredSession | null = session): Promise<void> {
  if (stored) store.saveSession(stored);
  nextRun();
  await gate.restoreAuthenticatedApp();
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubEnv('LUMAREK_PLATFORM', 'darwin');
  for (const method of ['error', 'warn', 'info'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  appState.preferences = createDefaultAppPreferences(false);
  folder = temporaryFolder();
  safeStorage.keyLost = false;
  calls = [];
  // Comes last, because the new store needs the folder of this test.
  nextRun();
});
afterEach(() => {
  vi.useRealTimers();
  for (const window of BrowserWindow.getAllWindows()) window.destroy();
});

test('a stored session boots the application before the backend is asked', async () => {
  await start();
  expect(calls).toEqual(['open thumbnails of ada', 'boot']);
  expect(gate.getVerifiedUserId()).toBe('ada');
  expect(verifications).toHaveLength(1);

  await verifications[0]?.answer(verified({ first_name: 'Ada' }));
  // Reading through a new store and gate proves that the name was saved, not just kept in memory.
  nextRun();
  expect(gate.loadFreshestSession()).toEqual({ ...session, first_name: 'Ada' });
});

test.each([
  ['no session', null],
  ['a locked one', { ...session, access_status: 'locked' }],
  ['one without a refresh token', { ...session, refresh_token: '' }],
])('with %s only the sign-in window opens', async (_, stored) => {
  await start(stored);
  expect(calls).toEqual(['open sign-in']);
  expect(verifications).toEqual([]);
  // A session that can't be used is left in its file; the gate only declines to start with it.
  expect(existsSync(path.join(folder, 'auth.bin'))).toBe(stored !== null);
  expect(() => gate.getVerifiedUserId()).toThrow('Authentication required.');
});

test('whoever asks for the application while a sign-in is checked does not end it', async () => {
  await start(null);
  const established = gate.establishSession(session, () => true);
  // Finds no stored session and no verified one, so it must leave the generation alone. If it
  // increased it, the sign-in below would end as superseded.
  await gate.restoreAuthenticatedApp();
  expect(calls.at(-1)).toBe('open sign-in');
  await verifications[0]?.answer(verified());
  expect(await established).toEqual({ ok: true });
});

test('a session that cannot be unlocked leads to the sign-in, with a notice', async () => {
  store.saveSession(session);
  // The key is lost only after saving, so that the next run finds a session that it can't unlock.
  safeStorage.keyLost = true;
  nextRun();
  await gate.restoreAuthenticatedApp();
  const notice = "We couldn't unlock your saved session. Sign in again to continue.";
  expect(calls[0]).toBe(notice);
  expect(calls.at(-1)).toBe('open sign-in');
  expect(readdirSync(folder)).toEqual([]);
});

// None of these reasons is a clear refusal: for "expired" the gate requests new tokens, and for
// the other two it just logs a warning.
test.each(['unavailable', 'unconfigured', 'expired'])('"%s" ends no session', async (reason) => {
  await start();
  await verifications[0]?.answer(refused(reason));
  expect(gate.hasVerifiedActiveSession()).toBe(true);
  expect(calls).not.toContain('open sign-in');
});

test.each(['locked', 'invalid'])('"%s" signs out and closes every window, but keeps the edits', async (reason) => {
  await start();
  const editor = new BrowserWindow();
  // Drops the calls of the start, so that the list below holds only those of the sign-out.
  calls = [];
  await verifications[0]?.answer(refused(reason));

  expect(gate.hasVerifiedActiveSession()).toBe(false);
  // The edits are marked before the windows close, and the thumbnails are cleared while the gate
  // still knows the user's id.
  expect(calls).toEqual([
    'keep edits',
    'clear thumbnails of ada',
    'register shortcuts',
    'remove status menu',
    'build menu',
    'open sign-in',
  ]);
  expect(editor.isDestroyed()).toBe(true);
  expect(readdirSync(folder)).toEqual([]);
});

test('a recording goes on to its end before a refused sign-in closes its dock', async () => {
  await start();
  const dock = new BrowserWindow();
  screenRecorder.recording = {};
  await verifications[0]?.answer(refused('locked'));
  // A second refusal during the recording starts a second series of checks. The first series to
  // sign out increases the generation, which stops the other, so the sign-in window opens once.
  gate.returnToAuthGateFromRevokedSession('invalid');
  await vi.advanceTimersByTimeAsync(FIVE_MINUTES_MS);
  expect([dock.isDestroyed(), calls.includes('open sign-in')]).toEqual([false, false]);
  // The stored session is removed at once, although the windows stay open, so a restart during the
  // recording would ask for a sign-in.
  expect(readdirSync(folder)).toEqual([]);

  screenRecorder.recording = null;
  // One interval between the gate's checks is enough for it to notice the end of the recording.
  await vi.advanceTimersByTimeAsync(5000);
  expect([dock.isDestroyed(), calls.filter((call) => call === 'open sign-in').length]).toEqual([true, 1]);
});

test('a name that was changed during a verification stays, until a later verification knows better', async () => {
  await start();
  // The running verification began before this change, so the gate prefers these names to the ones
  // in its answer.
  gate.setNames('Augusta', 'King');
  await verifications[0]?.answer(verified({ first_name: 'Ada' }));
  expect(gate.loadFreshestSession()).toMatchObject({ first_name: 'Augusta', last_name: 'King' });

  // Starts a second verification, which forgets the names set above, so this time the backend's
  // name wins.
  rotateTokens();
  await verifications[1]?.answer(verified({ refresh_token: 'refresh-2', first_name: 'Countess' }));
  expect(gate.session?.first_name).toBe('Countess');
});

test('a sign-out closes every window but the one that renders an export', async () => {
  await start();
  const [editor, runner] = [new BrowserWindow(), new BrowserWindow()];
  markTrustedWindow(editor as never);
  // Only the mark as an export page spares this window when the gate closes the others.
  markTrustedWindow(runner as never, 'export');
  gate.tearDownToAuthGate();
  expect([editor.isDestroyed(), runner.isDestroyed()]).toEqual([true, false]);
  runner.destroy();
});

test('an answer that comes after the sign-out is dropped', async () => {
  await start();
  gate.tearDownToAuthGate();
  // Edits are kept for recovery only if the session was refused or couldn't be unlocked, not if
  // the gate is torn down directly.
  expect(calls).not.toContain('keep edits');
  await verifications[0]?.answer(verified());
  expect(gate.hasVerifiedActiveSession()).toBe(false);
  expect(readdirSync(folder)).toEqual([]);
  // The outdated answer doesn't start a follow-up check either, because that depends on the same
  // generation.
  expect(verifications).toHaveLength(1);
});

test('tokens that a page stores during a check are checked next, and are never replaced by older ones', async () => {
  await start();
  // No second verification starts yet, because one is still running; the gate looks for newer
  // tokens when that one ends.
  rotateTokens();
  // This answer still carries "refresh-1". The gate takes the name from it, but the tokens from
  // the store.
  await verifications[0]?.answer(verified({ first_name: 'Ada' }));
  expect(verifications.map(({ token }) => token)).toEqual(['refresh-1', 'refresh-2']);
  const rotated = { access_token: 'access-2', refresh_token: 'refresh-2', expires_at: 200, first_name: 'Ada' };
  expect(new AuthStore(() => folder, protectedStorage).loadSession()).toMatchObject(rotated);

  // The answer now has the same refresh token as the store, so no third check follows.
  await verifications[1]?.answer(verified(rotated));
  expect(verifications).toHaveLength(2);
});

test('an expired session is checked again after five minutes', async () => {
  await start();
  await verifications[0]?.answer(refused('expired'));
  // A failed refresh starts no verification, which leaves only the timer: nothing happens at
  // 299,999 ms, and the check comes at 300,000 ms.
  answerRefresh(false);
  await vi.advanceTimersByTimeAsync(FIVE_MINUTES_MS - 1);
  expect(verifications).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(1);
  expect(verifications).toHaveLength(2);
});

test('an expired session is checked as soon as a page has new tokens, once', async () => {
  await start();
  await verifications[0]?.answer(refused('expired'));
  // The new tokens start the second check and cancel the timer, so neither the successful refresh
  // nor the five minutes below add a third.
  rotateTokens();
  answerRefresh(true);
  await vi.advanceTimersByTimeAsync(FIVE_MINUTES_MS);
  expect(verifications.map(({ token }) => token)).toEqual(['refresh-1', 'refresh-2']);
});

test('a backend that refuses new tokens too is not asked for more of them at once', async () => {
  await start();
  await verifications[0]?.answer(refused('expired'));
  rotateTokens();
  answerRefresh(true);
  // The gate has already asked for a refresh and no session was confirmed since, so this refusal
  // only sets the timer.
  await verifications[1]?.answer(refused('expired'));
  expect([verifications.length, refreshRequests]).toEqual([2, 1]);

  // The timer permits one more request and starts a third check, whose refusal then leads to the
  // second refresh.
  await vi.advanceTimersByTimeAsync(FIVE_MINUTES_MS);
  await verifications[2]?.answer(refused('expired'));
  expect(refreshRequests).toBe(2);
});

test('a session of an old version names its user by its access token, until it was checked', async () => {
  // A JWT holds its claims as base64url-encoded JSON between two dots, and `sub` names the user.
  const payload = Buffer.from('{"sub":"grace"}').toString('base64url');
  await start({ ...session, user_id: undefined, access_token: `head.${payload}.signature` });
  expect(gate.getVerifiedUserId()).toBe('grace');
  await verifications[0]?.answer(verified({ user_id: 'grace' }));
  expect(store.loadSession()?.user_id).toBe('grace');

  // "access-1" isn't a JWT, so neither the session nor its token yields a user id.
  await start({ ...session, user_id: undefined });
  expect(() => gate.getVerifiedUserId()).toThrow('Verified account is missing its user id.');
});
