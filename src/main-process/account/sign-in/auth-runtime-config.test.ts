/*
 * These tests check when the captcha may be turned off by a document on the update server. Only a
 * successful JSON object with "turnstile" set to "disabled" does so, and everything else leaves it
 * on.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { getAuthRuntimeConfig } from './auth-runtime-config';

const DISABLED = '{"turnstile":"disabled","other":1}';

const fetchDocument = vi.fn<typeof fetch>();
/**
 * Creates a new Response for every call, because a body can be read only once.
 */
const serve = (body: string, status = 200) =>
  fetchDocument.mockImplementation(async () => new Response(body, { status }));
const isCaptchaOn = async (forceRefresh = false) => (await getAuthRuntimeConfig({ forceRefresh })).turnstileEnabled;

beforeEach(() => {
  // Only the date is faked, so promises and real timers keep working while the age of an answer is
  // controlled.
  vi.useFakeTimers({ toFake: ['Date'] });
  vi.stubGlobal('fetch', fetchDocument.mockReset());
  vi.stubEnv('LUMAREK_UPDATE_URL', 'https://updates.example/feed/');
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});
afterEach(() => void vi.useRealTimers());

test.each([
  [DISABLED, 200, false],
  [DISABLED, 404, true],
  ['{"turnstile":false}', 200, true],
  [`[${DISABLED}]`, 200, true],
  ['null', 200, true],
  ['<h1>Proxy</h1>', 200, true],
])('%s with status %i leaves the captcha on: %s', async (body, status, isOn) => {
  serve(body, status);
  expect(await isCaptchaOn(true)).toBe(isOn);
  // The path is replaced and not extended: "/feed/" doesn't appear in the address.
  expect(String(fetchDocument.mock.lastCall?.[0])).toBe('https://updates.example/app/auth-runtime-config.json');
});

test.each([
  ['an answer', 200, 60_000],
  ['a failure', 500, 5000],
])('%s is kept for a while, and callers at the same time share it', async (_, status, keptMs) => {
  serve('{}', status);
  await Promise.all([isCaptchaOn(true), isCaptchaOn(true)]);
  expect(fetchDocument).toHaveBeenCalledOnce();
  serve(DISABLED);
  // After 59,999 ms the old answer still counts, and at 60,000 ms the new one is fetched. A
  // failure is kept for only 5,000 ms.
  vi.advanceTimersByTime(keptMs - 1);
  expect(await isCaptchaOn()).toBe(true);
  vi.advanceTimersByTime(1);
  expect(await isCaptchaOn()).toBe(false);
});

test('an installed application does not believe a server without HTTPS', async () => {
  serve(DISABLED);
  vi.stubEnv('LUMAREK_UPDATE_URL', 'http://updates.example');
  // The served document would turn the captcha off, so staying on shows that the plain HTTP
  // address was not accepted.
  expect(await isCaptchaOn(true)).toBe(true);
});
