/*
 * Checks a session against a real HTTP server on this computer. The server looks up each call by
 * method and path in a table of answers, which is reset before each test and changed by the tests
 * that need a failure. It also records each call with its credentials, so that the tests can tell
 * what was asked and in which order.
 */
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { UNREACHABLE_MESSAGE } from '#contracts/base/unreachable-message';
import { verifySessionAccess } from './verify-session-access';

/** Status 0 means that the connection is cut. */
type Answer = [status: number, body: unknown];

let backend: Server;
let answers: Record<string, Answer>;
let received: { call: string; key: unknown; authorization: unknown }[];

const USER = 'GET /auth/v1/user';
const ACCESS = 'POST /rest/v1/rpc/get_account_access';

beforeAll(async () => {
  backend = createServer(({ method, url, headers, socket }, response) => {
    const call = `${method} ${url}`;
    received.push({ call, key: headers.apikey, authorization: headers.authorization });
    // A call that isn't in the table gets status 404, so a wrong path shows up as a failed check.
    const [status, body] = answers[call] ?? [404, {}];
    if (status === 0) return void socket.destroy();
    // Text is sent as an HTML page, as a proxy would do. Everything else becomes JSON, including
    // null.
    const isPage = typeof body === 'string';
    response.writeHead(status, { 'Content-Type': isPage ? 'text/html' : 'application/json' });
    response.end(isPage ? body : JSON.stringify(body));
  });
  await new Promise<void>((listening) => backend.listen(0, '127.0.0.1', listening));
});
afterAll(() => {
  // Closing the server waits for open connections, so they are ended first.
  backend.closeAllConnections();
  backend.close();
});

beforeEach(() => {
  received = [];
  // The spaces around the first name must be trimmed. The blank last name must become undefined,
  // which toEqual treats like a missing field.
  const user = { id: 'ada', email: 'ada@example.com', user_metadata: { first_name: ' Ada ', last_name: ' ' } };
  answers = { [USER]: [200, user], [ACCESS]: [200, { status: 'active' }] };
  // The system chose the port, so the address is known only once the server listens.
  vi.stubEnv('VITE_SUPABASE_URL', `http://127.0.0.1:${(backend.address() as AddressInfo).port}`);
  vi.stubEnv('VITE_SUPABASE_PUBLISHABLE_KEY', 'public');
});

/**
 * Only the middle part has to be readable, because the expiry time is taken from it.
 */
const accessToken = `head.${Buffer.from('{"exp":4000000000}').toString('base64url')}.signature`;
const verify = () => verifySessionAccess({ access_token: accessToken, refresh_token: 'refresh' });

test('a good session comes back with what the backend knows of the account', async () => {
  expect(await verify()).toEqual({
    ok: true,
    session: {
      access_token: accessToken,
      refresh_token: 'refresh',
      expires_at: 4_000_000_000,
      email: 'ada@example.com',
      user_id: 'ada',
      first_name: 'Ada',
      last_verified_at: expect.stringMatching(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/),
      access_status: 'active',
    },
  });
  // Checks that all requests use the user's access token, and that none refreshes a token.
  const authorization = `Bearer ${accessToken}`;
  expect(received).toEqual([USER, ACCESS].map((call) => ({ call, key: 'public', authorization })));
});

// Each row replaces the answer to one call and gives the expected reason and a part of the
// message. An empty part matches any text. Status 401 means "expired" only for the user call: from
// the procedure, the same status gives "unavailable", and the backend's own message isn't passed
// on.
test.each<[string, string, Answer, string, string]>([
  ['a refused token', USER, [401, { msg: 'token is expired' }], 'expired', 'token is expired'],
  ['a forbidden call', USER, [403, { msg: 'no' }], 'unavailable', 'no'],
  ['a proxy’s page', USER, [403, '<h1>Proxy</h1>'], 'unavailable', ''],
  ['a broken server', USER, [500, {}], 'unavailable', ''],
  ['a broken connection', USER, [0, null], 'unavailable', UNREACHABLE_MESSAGE],
  ['a locked account', ACCESS, [200, { status: 'locked' }], 'locked', 'does not have permission yet'],
  ['an unknown status', ACCESS, [200, { status: 'new' }], 'unavailable', 'unexpected response'],
  ['no record', ACCESS, [200, null], 'unavailable', 'unexpected response'],
  ['a connection that breaks later', ACCESS, [0, null], 'unavailable', 'Could not verify account permissions'],
  ['a failing procedure', ACCESS, [401, { message: 'no' }], 'unavailable', 'Could not verify account permissions'],
])('%s', async (_, call, answer, reason, message) => {
  answers[call] = answer;
  expect(await verify()).toEqual({ ok: false, reason, message: expect.stringContaining(message) });
});

test('without a backend or a token nothing is asked', async () => {
  expect(await verifySessionAccess({ access_token: accessToken })).toMatchObject({ reason: 'invalid' });
  // The configuration is checked before the tokens, so an empty key gives "unconfigured" even for
  // a complete session.
  vi.stubEnv('VITE_SUPABASE_PUBLISHABLE_KEY', '');
  expect(await verify()).toMatchObject({ reason: 'unconfigured', message: 'Sign-in is not configured yet.' });
  expect(received).toEqual([]);
});
