/*
 * Runs the page's token refresh against a fake bridge to the main process and a fake backend. Each
 * test opens a page with a stored session, pushes a refresh request through the bridge, and reads
 * the result that the page reports under the same request id. The stored session, the recorded
 * bridge calls and the number of backend calls then show what happened on the way. The environment
 * variables have to be stubbed before a page is opened if its refresh is to succeed.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { SUPABASE_STORAGE_KEY } from '#contracts/account/account';
import { type BridgeAnswers, installFakePageBridge } from '../testing/fake-page-bridge';

/**
 * The number tells the sessions apart: 1 is stored at the start, 2 comes from the backend. The
 * expiry is in whole seconds, so a life of -60 gives a session that ran out a minute ago.
 */
const session = (number: number, lifeSeconds: number) => ({
  access_token: `access-${number}`,
  refresh_token: `refresh-${number}`,
  token_type: 'bearer',
  expires_in: lifeSeconds,
  expires_at: Math.round(Date.now() / 1000) + lifeSeconds,
  user: { id: 'ada' },
});

/** Opens a signed-in page whose backend refreshes tokens or refuses to. */
async function openPage({ status = 200, code = '', lifeSeconds = 3600, answers = {} as BridgeAnswers } = {}) {
  // Plays the storage behind the bridge. The page reads and writes its session here, so a
  // successful refresh shows up as a changed token.
  const stored = new Map([[SUPABASE_STORAGE_KEY, JSON.stringify(session(1, lifeSeconds))]]);
  const askBackend = vi.fn(async (..._call: unknown[]) =>
    Response.json(status === 200 ? session(2, 3600) : { error_code: code }, { status }),
  );
  vi.stubGlobal('fetch', askBackend);
  // Stubs `WebSocket`, which the backend's client requires but never uses in these tests.
  vi.stubGlobal('WebSocket', class {});
  const main = installFakePageBridge({
    authStorageGet: (key) => stored.get(key) ?? null,
    authStorageSet: (key, value) => void stored.set(key, value),
    authStorageRemove: (key) => void stored.delete(key),
    authLockAcquire: () => ({ ok: true, token: 'lock' }),
    authLockRelease: () => {},
    authRefreshRegister: () => true,
    ...answers,
  });
  // Loads the modules afresh for this page. Otherwise a second page in the same test would share
  // module state, such as the backend's client, with the first. The import has to follow the
  // stubs, so that the modules find them when they load.
  vi.resetModules();
  const { initializeShareTokenRefreshBridge } = await import('./share-token-refresh');
  initializeShareTokenRefreshBridge();
  /** Asks the page to refresh the session, and returns its messages to the main process. */
  const refresh = async () => {
    const answers = () => main.callsOf('completeShareTokenRefresh');
    // Ids count up with the answers, so after one answer the next request is "n2". Waiting for
    // that id keeps an earlier answer from being taken for the new one.
    const nudgeId = `n${answers().length + 1}`;
    main.push('share:token-refresh-requested', { nudgeId });
    await expect.poll(() => answers().at(-1)?.[0]).toBe(nudgeId);
    return answers().at(-1)?.[1];
  };
  return {
    main,
    refresh,
    askBackend,
    accessToken: () => JSON.parse(stored.get(SUPABASE_STORAGE_KEY)!).access_token,
  };
}

const configure = () => {
  vi.stubEnv('VITE_SUPABASE_URL', 'https://backend.test');
  vi.stubEnv('VITE_SUPABASE_PUBLISHABLE_KEY', 'key');
};

// The tests rely on a fresh start: one of them first opens a page without a configured backend,
// and a clock left fake would stop the timers of the next test.
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
  vi.unstubAllEnvs();
  vi.unstubAllGlobals();
});

test('a page refreshes the session that all windows share, under their lock, before it says so', async () => {
  configure();
  const removeItem = vi.fn();
  vi.stubGlobal('localStorage', { removeItem });
  const { main, refresh, accessToken, askBackend } = await openPage();
  expect(await refresh()).toBe(true);
  expect(accessToken()).toBe('access-2');
  expect(askBackend).toHaveBeenCalledWith(expect.anything(), expect.objectContaining({ redirect: 'error' }));
  // Deletes the copy of the session that older versions may have left in the page.
  expect(removeItem).toHaveBeenCalledWith(SUPABASE_STORAGE_KEY);

  const steps = main.calls.map(({ member }) => member).filter((member) => /Lock|Set|complete/.test(member));
  // Looks at the steps before the last write of the session. The lock is held at that moment if it
  // was acquired after its last release; with no release yet, the index -1 also passes.
  const written = steps.lastIndexOf('authStorageSet');
  expect(steps.slice(0, written).lastIndexOf('authLockAcquire')).toBeGreaterThan(
    steps.slice(0, written).lastIndexOf('authLockRelease'),
  );
  expect(steps.at(-1)).toBe('completeShareTokenRefresh');
});

test('a refresh that does not work is reported as that', async () => {
  // This page opens before the backend is configured, so its refresh has to report a failure
  // instead of leaving the main process without an answer.
  expect(await (await openPage()).refresh()).toBe(false);
  configure();
  expect(await (await openPage({ status: 400, code: 'refresh_token_not_found' })).refresh()).toBe(false);

  // Read anew at each attempt to take the lock, so the same page can go from a free lock to a busy
  // one and back.
  let isBusy = false;
  const busy = await openPage({
    answers: { authLockAcquire: () => (isBusy ? { ok: false, reason: 'busy' } : { ok: true, token: 'lock' }) },
  });
  expect(await busy.refresh()).toBe(true);
  isBusy = true;
  expect(await busy.refresh()).toBe(false);
  isBusy = false;
  expect(await busy.refresh()).toBe(true);
  // Three refreshes but two calls: the one that didn't get the lock never reached the backend.
  expect(busy.askBackend).toHaveBeenCalledTimes(2);
});

// The sign-in ends when the backend says that the token, session or user is no longer accepted,
// whether the code is in "error_code" or "code". Conflicts, rate limits, unexpected failures and
// answers from something in between, such as a network's sign-in page, keep the session even
// though its token has already run out.
test.each([
  [400, { error_code: 'refresh_token_not_found' }, 3600, true],
  [400, { error_code: 'refresh_token_not_found' }, -60, true],
  [400, { error_code: 'session_not_found' }, 3600, true],
  [400, { code: 'user_banned' }, -60, true],
  [400, { error_code: 'unexpected_failure' }, -60, false],
  [409, { error_code: 'conflict' }, -60, false],
  [429, { error_code: 'over_request_rate_limit' }, -60, false],
  [403, '<h1>Blocked by your company', -60, false],
  [511, { error: 'Sign in to the network.' }, -60, false],
])(
  'a refusal with %i %j, %i s before the tokens run out, ends the sign-in: %s',
  async (status, body, lifeSeconds, isEnded) => {
    vi.useFakeTimers({ shouldAdvanceTime: true });
    vi.spyOn(console, 'error').mockImplementation(() => {});
    configure();
    const { main, refresh, askBackend } = await openPage({ lifeSeconds });
    askBackend.mockImplementation(async () =>
      typeof body === 'string' ? new Response(body, { status }) : Response.json(body, { status }),
    );
    // Not awaited yet, so that the clock can jump 30 s while the refresh is pending and waiting
    // times inside it pass quickly.
    const refreshing = refresh();
    await vi.advanceTimersByTimeAsync(30_000);
    expect(await refreshing).toBe(false);
    // Checks the key, since the removal of another entry doesn't end the sign-in.
    expect(main.callsOf('authStorageRemove').some(([key]) => key === SUPABASE_STORAGE_KEY)).toBe(isEnded);
  },
);

test('a network that is back is used at once, whatever failed before', async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true });
  vi.spyOn(console, 'error').mockImplementation(() => {});
  configure();
  const { refresh, askBackend } = await openPage();
  askBackend.mockRejectedValue(new TypeError('Failed to fetch'));
  const refreshing = refresh();
  await vi.advanceTimersByTimeAsync(30_000);
  expect(await refreshing).toBe(false);
  // The clock isn't moved forward for the second refresh, so a waiting time left over from the
  // failure would show here.
  askBackend.mockResolvedValue(Response.json(session(2, 3600)));
  expect(await refresh()).toBe(true);
});

test('a page refreshes by itself only when the main process has chosen it', async () => {
  configure();
  // Opens a page whose token is still valid, but about to expire.
  const { main, accessToken, askBackend } = await openPage({ lifeSeconds: 110 });
  const { getSupabaseClient } = await import('./supabase-client');
  // Repeated calls have to return one client, which registers once with the main process, as the
  // next check shows.
  expect(getSupabaseClient()).toBe(getSupabaseClient());
  await expect.poll(() => main.callsOf('authRefreshRegister')).toHaveLength(1);
  // With 110 s left, reading the session doesn't refresh it yet, but the automatic refresh does as
  // soon as the page is chosen.
  await getSupabaseClient().auth.getSession();
  expect(askBackend).not.toHaveBeenCalled();

  main.push('auth:refresh-owner', true);
  await expect.poll(accessToken).toBe('access-2');
  main.push('auth:refresh-owner', false);
});

test('a refresh outlasts that of another window, which holds the lock while the network comes back', async () => {
  configure();
  let busyAnswers = 0;
  const { refresh } = await openPage({
    answers: {
      authLockAcquire() {
        // Counts down at each attempt: from 2, two attempts throw and the third gets the lock.
        // From 0 the count turns negative and the lock is granted at once, as in the first
        // refresh.
        if (busyAnswers-- > 0) throw new Error('Auth lock timed out.');
        return { ok: true, token: 'lock' };
      },
    },
  });
  expect(await refresh()).toBe(true);
  busyAnswers = 2;
  expect(await refresh()).toBe(true);
});
