/*
 * Sends the requests of the sign-in page through doubles of Electron's windows and IPC, with a
 * real gate and a real store in a temporary folder. Verification of a session stays open until a
 * test answers it through `answerVerification`, so a test can decide what happens in the meantime.
 * The tests cover which addresses are opened in the browser, and what a handed-over session leaves
 * behind in the gate, the windows and the folder.
 */
import { readdirSync } from 'node:fs';
import { beforeEach, expect, test, vi } from 'vitest';
import { appState, appWindows } from '../../app-state';
import { markTrustedWindow } from '../../shell/ipc/trusted-senders';
import { BrowserWindow, ipcMain, shell } from '../../testing/electron-double';
import { providePartialServices } from '../../testing/provide-partial-services';
import { temporaryFolder } from '../../testing/temporary-folder';
import { AccountGate } from '../account-gate';
import { AUTH_STORAGE_KEY, AuthStore } from '../auth-store';
import { protectedStorage } from '../protected-storage';
import type { SessionVerificationResult } from '../verify-session-access';
import { registerSignInRequests } from './sign-in-requests';

/**
 * The answer to a hand-over that was overtaken by a newer one or whose window is gone, even if its
 * tokens were verified.
 */
const SUPERSEDED = { ok: false, reason: 'invalid', message: 'Sign-in was superseded.' };
const tokens = { access_token: 'access', refresh_token: 'refresh' };
const verified = (user_id: string): SessionVerificationResult => ({
  ok: true,
  session: { ...tokens, user_id, last_verified_at: '', access_status: 'active' },
});

let folder: string;
let store: AuthStore;
let gate: AccountGate;
let window: BrowserWindow;
/**
 * Holds the `resolve` function of each verification in the order of the requests: index 0 answers
 * the first one.
 */
let answerVerification: ((result: SessionVerificationResult) => void)[];
/**
 * Whether the sign-in window still existed at each start of the application. Without any window, the application would
 * end.
 */
let boots: boolean[];

providePartialServices({
  signIn: { setPendingAuthNotice() {} },
  sharing: { openShareThumbnailCache: async () => {} },
  lifecycle: { bootAuthenticatedApp: () => void boots.push(!window.isDestroyed()) },
});

/**
 * Sends a request as the page of the current window, with the channel prefix added.
 */
const ask = (name: string, argument: unknown) => ipcMain.request(window.webContents, `auth:${name}`, [argument]);

beforeEach(() => {
  folder = temporaryFolder();
  [answerVerification, boots, shell.opened] = [[], [], []];
  store = new AuthStore(() => folder, protectedStorage);
  // The verification promise only stores its `resolve` function, so a hand-over waits until the
  // test calls it.
  gate = new AccountGate(store, () => new Promise((resolve) => answerVerification.push(resolve)));
  // Each test registers the same channels for its own gate, so the handlers of the previous test
  // must go first.
  for (const channel of ipcMain.handledChannels()) ipcMain.removeHandler(channel);
  registerSignInRequests(gate);
  window = new BrowserWindow();
  // The requests are accepted only from the sign-in window, so the window gets its role and its
  // place in `appWindows` here.
  markTrustedWindow(window as never, 'auth');
  appWindows.auth = window as never;
  vi.stubEnv('VITE_SUPABASE_PUBLISHABLE_KEY', 'public');
});

test.each([
  ['https://backend.example', 'https://backend.example/auth/v1/authorize', false, true],
  ['https://backend.example', 'http://backend.example/auth/v1/authorize', true, false],
  ['https://backend.example', 'https://backend.example.org/', false, false],
  ['https://backend.example', 'https://backend.example@other.example/', false, false],
  ['https://backend.example', 'blob:https://backend.example/1', true, false],
  ['http://127.0.0.1:4690', 'http://127.0.0.1:4690/auth/v1/authorize', true, true],
  ['http://127.0.0.1:4690', 'http://127.0.0.1:4690/auth/v1/authorize', false, false],
])('backend %s, address %s, development %s: opened %s', async (backend, address, isDev, isOpened) => {
  vi.stubEnv('VITE_SUPABASE_URL', backend);
  appState.isDev = isDev;
  const opening = ask('open-external', address);
  await (isOpened ? opening : expect(opening).rejects.toThrow('rejected an unexpected origin'));
  expect(shell.opened).toEqual(isOpened ? [address] : []);
});

test('of two sign-ins the later one wins, whichever is verified first', async () => {
  const [first, second] = [ask('session-established', tokens), ask('session-established', tokens)];
  // The first session is verified successfully, but a second hand-over has begun, so the result no
  // longer counts.
  answerVerification[0]!(verified('ada'));
  expect(await first).toEqual(SUPERSEDED);
  answerVerification[1]!(verified('grace'));
  expect(await second).toEqual({ ok: true });
  expect([gate.getVerifiedUserId(), store.loadSession()?.user_id]).toEqual(['grace', 'grace']);
  // One start, made while the window still existed, and the window closed afterwards.
  expect([boots, window.isDestroyed()]).toEqual([[true], true]);
});

test('nobody is signed in when the window was closed during the verification', async () => {
  const handOver = ask('session-established', tokens);
  // The tokens are still being verified at this point. The later success must neither start the
  // application nor write a file.
  window.close();
  answerVerification[0]!(verified('ada'));
  expect(await handOver).toEqual(SUPERSEDED);
  expect([gate.hasVerifiedActiveSession(), boots, readdirSync(folder)]).toEqual([false, [], []]);
});

// Only "expired" is told to the page under another reason. After "locked" the folder is empty,
// while the other two keep the stored item. The window stays open in all three cases.
test.each([
  ['locked', 'locked', []],
  ['expired', 'invalid', ['auth-storage.bin']],
  ['unavailable', 'unavailable', ['auth-storage.bin']],
] as const)('a session that is "%s" is refused as "%s"', async (reason, told, files) => {
  // Puts a file into the folder, so that the test can see whether the refusal removes it.
  store.setAuthStorageItem(AUTH_STORAGE_KEY, '{}');
  const handOver = ask('session-established', tokens);
  answerVerification[0]!({ ok: false, reason, message: 'Why' });
  expect(await handOver).toEqual({ ok: false, reason: told, message: 'Why' });
  expect([gate.hasVerifiedActiveSession(), window.isDestroyed(), readdirSync(folder)]).toEqual([false, false, files]);
});
