/*
 * Runs the callback server for real and plays the browser with `fetch`, so port, state and page
 * are tested together. `beginFlow` starts a sign-in and returns a function that sends its
 * redirect; the answer is reduced to the status and the page's heading. Codes that the server
 * accepts collect in `forwarded`. The tests share one server object, which is stopped after each
 * test and started again by the next flow.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createAuthCallbackServer } from './callback-server';

/**
 * Equals the lifetime of a `state` value in flow-state.ts. The expiry test needs the exact number.
 */
const TEN_MINUTES_MS = 600_000;
const SIGNED_IN = [200, "You're signed in"];
/**
 * Has the same heading as `REFUSED`, so only the status tells a failed sign-in from a wrong state.
 */
const FAILED = [200, 'Sign-in link received'];
const REFUSED = [403, 'Sign-in link received'];

/**
 * Replaced before each test. The server's callback reads the variable at each call, so it fills
 * the current array.
 */
let forwarded: string[];
const server = createAuthCallbackServer((code) => forwarded.push(code));

/**
 * Starts a sign-in. Returns a function that simulates the browser's redirect; `STATE` in its target is replaced by the
 * real state.
 */
async function beginFlow() {
  const flow = await server.beginFlow();
  if (!flow.ok) throw new Error(flow.message);
  // The port is known only from the redirect address, since the system chooses it.
  const { port, searchParams } = new URL(flow.redirectUrl);
  return async (target = '/auth-callback?code=good&state=STATE') => {
    const response = await fetch(`http://127.0.0.1:${port}${target.replace('STATE', searchParams.get('state')!)}`);
    const text = await response.text();
    return [response.status, /<h1>(.*)<\/h1>/.exec(text)?.[1] ?? text];
  };
}

beforeEach(() => {
  forwarded = [];
  // The string "0" is truthy, so it replaces the default port, and port 0 lets the system pick a
  // free one.
  vi.stubEnv('LUMAREK_AUTH_CALLBACK_PORT', '0');
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
});
afterEach(() => {
  vi.useRealTimers();
  server.stopAuthCallbackServer();
});

test('only the newest flow counts, and only once', async () => {
  const [older, newer] = await Promise.all([beginFlow(), beginFlow()]);
  expect([await older(), await newer(), await newer()]).toEqual([REFUSED, SIGNED_IN, REFUSED]);
  // The state is used up by now. A missing `state` gives null, which differs from the undefined of
  // an absent flow, so the request is still refused.
  expect(await newer('/auth-callback?code=stateless')).toEqual(REFUSED);
  expect(forwarded).toEqual(['good']);
});

// The flow must survive each of these requests: path, code and error are checked before the state
// is consumed, and a wrong state consumes nothing.
test.each([
  ['/auth-callback?code=bad', REFUSED],
  ['/auth-callback?code=bad&state=', REFUSED],
  ['/auth-callback?code=bad&state=guessed', REFUSED],
  ['/auth-callback?code=&state=STATE', FAILED],
  ['/auth-callback?code=bad&state=STATE&error_description=expired', FAILED],
  ['/auth-callback/?code=bad&state=STATE', [404, 'Not found']],
  ['//elsewhere/auth-callback?code=bad&state=STATE', [404, 'Not found']],
])('%s lets nobody in and leaves the flow to its owner', async (target, answer) => {
  const comeBack = await beginFlow();
  expect(await comeBack(target)).toEqual(answer);
  expect(await comeBack()).toEqual(SIGNED_IN);
  expect(forwarded).toEqual(['good']);
});

// The limit itself still counts: a state expires only when the time is greater than `expiresAt`,
// so 600000 ms passes and 600001 ms doesn't.
test.each([
  [TEN_MINUTES_MS, SIGNED_IN],
  [TEN_MINUTES_MS + 1, REFUSED],
])('a browser that comes back after %i ms', async (delayMs, answer) => {
  // Only the clock is faked. The real timers stay available to the network calls.
  vi.useFakeTimers({ toFake: ['Date'] });
  const comeBack = await beginFlow();
  vi.setSystemTime(Date.now() + delayMs);
  expect(await comeBack()).toEqual(answer);
});

test('a port that is taken is reported, and tried again at the next attempt', async () => {
  const other = createServer().listen(0, '127.0.0.1');
  await once(other, 'listening');
  const { port } = other.address() as AddressInfo;
  vi.stubEnv('LUMAREK_AUTH_CALLBACK_PORT', String(port));
  await expect(beginFlow()).rejects.toThrow(/^Could not start the sign-in callback listener: listen EADDRINUSE/);

  // The failed start was forgotten, so the same port can be tried again once it is free.
  await once(other.close(), 'close');
  const comeBack = await beginFlow();
  expect(await comeBack()).toEqual(SIGNED_IN);
});

// `beginFlow` begins to listen before it first waits, so the stop falls into the start. The caller
// still gets its address, but nothing answers there.
test('a listener that is stopped while it starts answers its caller and holds no port', async () => {
  const starting = beginFlow();
  server.stopAuthCallbackServer();
  const comeBack = await starting;
  await expect(comeBack()).rejects.toThrow('fetch failed');
});
