/*
 * Drives the local backend over real HTTP, mostly through the Supabase client and with plain fetch
 * where a test needs a raw request. Before each test a new cloud starts, together with a client
 * that isn't signed in. Tests that need an account sign it in directly in the backend's account
 * store, then pass the access token to a further client or call. Two tests start a backend of
 * their own, because they need a failing save or a failing close. Tests about age replace only
 * Date, so network timers keep running.
 */
import { createClient, type SupabaseClient } from '@supabase/supabase-js';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import WebSocket from 'ws';
import { type Cloud, startCloud } from './cloud';
import { startHostedBackend } from './hosted-backend';

let cloud: Cloud;
let client: SupabaseClient;

/** Connects with the application's own client library: a response that it can't parse fails the test. */
const connect = (accessToken?: string) =>
  createClient(cloud.backend.origin, cloud.backend.publishableKey, {
    auth: { persistSession: false, autoRefreshToken: false },
    realtime: { transport: WebSocket as never },
    ...(accessToken && { global: { headers: { Authorization: `Bearer ${accessToken}` } } }),
  });

// Starts without a data folder, so accounts end with the test and the port is any free one.
beforeEach(async () => {
  cloud = await startCloud();
  client = connect();
});
afterEach(async () => {
  // Restores the real clock even after a test that failed halfway, so the next test doesn't
  // inherit a fake Date.
  vi.useRealTimers();
  await cloud.close();
});

/**
 * Skips the browser flow: the account store makes the account and returns its session with both
 * tokens.
 */
const signIn = () => {
  const { accounts } = cloud.backend;
  return accounts.signIn(accounts.ensure('ada@example.com', { first_name: 'Ada' }).id);
};

test('a signed-in client reads its user and its access', async () => {
  const session = signIn();
  const { data } = await client.auth.getUser(session.access_token);
  expect(data.user).toMatchObject({ id: session.user.id, user_metadata: { first_name: 'Ada' } });

  const account = connect(session.access_token);
  expect((await account.rpc('get_account_access')).data).toEqual({ status: 'active' });
  // Changes the account behind the client's back. The same token then reads the new status, so
  // access isn't fixed at sign-in.
  cloud.backend.accounts.setAccess(session.user.id, 'locked');
  expect((await account.rpc('get_account_access')).data).toEqual({ status: 'locked' });
});

test('a path that makes no address is refused, and the backend lives on', async () => {
  expect((await fetch(`${cloud.backend.origin}//`)).ok).toBe(false);
  // A normal call after the refused one shows that the server still answers.
  expect((await client.auth.getUser(signIn().access_token)).error).toBeNull();
});

test('an account keeps its presets in their order, and nobody else sees them', async () => {
  const session = signIn();
  const account = connect(session.access_token);
  // The names are in reverse alphabetical order, so a backend that sorted by name instead of by
  // position would fail the test.
  const presets = ['Second', 'First'].map((name) => ({ clientId: name, name, payload: { x: 1 }, schemaVersion: 1 }));
  expect((await account.rpc('replace_user_presets', { p_kind: 'area', p_presets: presets })).error).toBeNull();

  // The filter names the first account even when another one asks. An empty list for the other
  // account therefore shows that the token decides whose rows are read.
  const list = async (from: SupabaseClient, kind: string) => {
    const rows = from.from('user_presets').select('name, payload').eq('user_id', session.user.id).eq('kind', kind);
    return (await rows.order('sort_order')).data;
  };
  expect(await list(account, 'area')).toMatchObject([{ name: 'Second', payload: { x: 1 } }, { name: 'First' }]);
  expect(await list(account, 'capture')).toEqual([]);
  const { accounts } = cloud.backend;
  const other = connect(accounts.signIn(accounts.ensure('grace@example.com').id).access_token);
  expect(await list(other, 'area')).toEqual([]);
});

test('an account has one start-up preset for each kind, which nobody else can set', async () => {
  const session = signIn();
  const table = () => connect(session.access_token).from('user_preset_preferences');
  // The conflict target is the pair of user and kind, so a second call for the same pair replaces
  // the row instead of adding one.
  const store = (user_id: string, startup_client_id: string) =>
    table().upsert({ user_id, kind: 'recording', startup_client_id }, { onConflict: 'user_id,kind' });
  const read = async (kind: string) =>
    (await table().select('startup_client_id').eq('user_id', session.user.id).eq('kind', kind).maybeSingle()).data;

  await store(session.user.id, 'first');
  await store(session.user.id, 'second');
  expect((await store('somebody-else', 'third')).status).toBe(403);
  expect(await read('recording')).toEqual({ startup_client_id: 'second' });
  // No row was stored for this kind, and `maybeSingle` turns that into null instead of an error.
  expect(await read('capture')).toBeNull();
});

test('each refresh gives a new pair, and a stolen token ends the sign-in', async () => {
  // Fakes Date alone. With fake timeouts as well, the requests between the steps could hang.
  vi.useFakeTimers({ toFake: ['Date'] });
  const first = signIn();
  const refresh = async (refresh_token: string) => client.auth.refreshSession({ refresh_token });

  const second = (await refresh(first.refresh_token)).data.session!;
  expect(second.refresh_token).not.toBe(first.refresh_token);

  vi.advanceTimersByTime(9_000);
  // Nine seconds after the first refresh, the old token still returns the same second pair, as a
  // client needs that lost the first response.
  expect((await refresh(first.refresh_token)).data.session?.refresh_token).toBe(second.refresh_token);

  vi.advanceTimersByTime(2_000);
  // Now eleven seconds have passed, so the old token counts as stolen. That ends the whole
  // sign-in: the second refresh token is gone and its access token gets 401, although neither was
  // misused.
  expect((await refresh(first.refresh_token)).error).toMatchObject({ status: 400, code: 'refresh_token_already_used' });
  expect((await refresh(second.refresh_token)).error).toMatchObject({ status: 400, code: 'refresh_token_not_found' });
  expect((await client.auth.getUser(second.access_token)).error?.status).toBe(401);
});

test('an access token is refused when it is out of date or changed', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const { access_token } = signIn();
  const [head, , signature] = access_token.split('.');
  // The forged expiry lies far in the future, so only the signature, which belongs to the old
  // payload, can cause the refusal.
  const forged = Buffer.from(JSON.stringify({ sub: 'someone', exp: 9e9 })).toString('base64url');
  expect((await client.auth.getUser(`${head}.${forged}.${signature}`)).error?.status).toBe(401);

  expect((await client.auth.getUser(access_token)).error).toBeNull();
  // Moves the clock by 3,600,000 ms, which is one hour. The token that was accepted just before is
  // now out of date.
  vi.advanceTimersByTime(3_600_000);
  expect((await client.auth.getUser(access_token)).error?.status).toBe(401);
});

test('a fault replaces one call or all of them', async () => {
  const { access_token } = signIn();
  const { faults } = cloud.backend;
  const status = async () => (await client.auth.getUser(access_token)).error?.status;

  faults.set('GET /auth/v1/user', { status: 403, body: '<h1>Proxy</h1>' });
  expect((await client.auth.getUser(access_token)).error).not.toBeNull();
  faults.set('GET /auth/v1/user', { status: 500, body: {} });
  expect(await status()).toBe(500);
  // Needed before the next fault, because a fault for the exact call wins over `*`: without it,
  // the status would still be 500.
  faults.clear();
  faults.set('*', 'cut');
  // A cut connection brings no HTTP response, which the client reports as status 0.
  expect(await status()).toBe(0);
  faults.clear();
  expect(await status()).toBeUndefined();
});

test('a backend that can not keep its accounts takes the blame, and the sign-in outlives it', async () => {
  let isDiskFull = false;
  const backend = await startHostedBackend({
    save: () => {
      if (isDiskFull) throw new Error('ENOSPC');
    },
  });
  // Signs in while saving still works, so that only the refresh meets the full disk.
  const { refresh_token } = backend.accounts.signIn(backend.accounts.ensure('ada@example.com').id);
  const refresh = async (body: string) => {
    const headers = { apikey: backend.publishableKey };
    const url = `${backend.origin}/auth/v1/token?grant_type=refresh_token`;
    return (await fetch(url, { method: 'POST', headers, body })).status;
  };
  isDiskFull = true;
  // The failed save must give 500, not 400, because a 400 would blame the token. The same token
  // works again once there is space.
  expect(await refresh(JSON.stringify({ refresh_token }))).toBe(500);
  isDiskFull = false;
  expect(await refresh(JSON.stringify({ refresh_token }))).toBe(200);
  // This body isn't JSON, so the HTTP service refuses it before any route runs.
  expect(await refresh('{')).toBe(400);
  await backend.close();
});

test('an interceptor that fails is told to whoever closes the service', async () => {
  // Uses its own backend, because the error would otherwise make `afterEach` fail when it closes
  // the cloud.
  const backend = await startHostedBackend();
  backend.intercept(async () => {
    throw new Error('The interceptor is wrong.');
  });
  expect((await fetch(backend.origin)).status).toBe(500);
  await expect(backend.close()).rejects.toThrow('The interceptor is wrong.');
});
