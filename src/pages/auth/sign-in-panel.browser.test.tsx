/*
 * Tests the whole sign-in panel in a browser, from the keys pressed to the calls made. The
 * Supabase client and the captcha are replaced by mocks, and a fake bridge plays the main process,
 * with answers that each test can override. Promises resolved by hand hold a request open, so that
 * a test can act while it is running.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { SUPABASE_STORAGE_KEY } from '#contracts/account/account';
import { type BridgeAnswers, installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { Announcer } from '#ui-kit/layout/announcer.tsx';
import { SignInPanel } from './sign-in-panel';

/**
 * Hoisted because Vitest moves `vi.mock` above the imports, and the mock factories use these
 * objects. The captcha counts as configured but rejects every request for a token.
 */
const { auth, captcha } = vi.hoisted(() => ({
  auth: { getSession: vi.fn(), signInWithOtp: vi.fn(), exchangeCodeForSession: vi.fn(), signOut: vi.fn() },
  captcha: { isConfigured: true, getToken: () => Promise.reject(new Error('Verification failed.')), reset() {} },
}));
vi.mock('#page-services/account/supabase-client', () => ({
  isSupabaseConfigured: () => true,
  getSupabaseClient: () => ({ auth }),
}));
vi.mock('./captcha', () => ({ useTurnstileToken: () => captcha }));

const session = { access_token: 'access', refresh_token: 'refresh', user: { email: 'ada@example.org' } };
const field = page.getByRole('textbox');
const button = (name: string | RegExp) => page.getByRole('button', { name });

/**
 * The answers of a test replace the usual ones by name. The bridge is installed before the render,
 * because the effects of the panel call it at once.
 */
async function open(answers: BridgeAnswers) {
  const usual: BridgeAnswers = {
    authConsumeNotice: () => null,
    authBeginFlow: () => ({ ok: true, redirectUrl: 'http://localhost/back' }),
  };
  const main = installFakePageBridge({ ...usual, ...answers }, 'auth');
  await render(
    <>
      <SignInPanel />
      <Announcer />
    </>,
  );
  return main;
}

beforeEach(() => {
  // Must come first, since it also discards the default answers set below. It keeps one-time
  // answers of one test from reaching the next.
  vi.resetAllMocks();
  auth.getSession.mockResolvedValue({ data: { session: null } });
  auth.exchangeCodeForSession.mockResolvedValue({ data: { session } });
  auth.signInWithOtp.mockResolvedValue({});
  auth.signOut.mockResolvedValue({});
});

test('a captcha that fails does not keep the link back once it is switched off, and the next link must wait', async () => {
  // The first question about the configuration is not fresh and gets true, so a token is requested
  // and fails. The fresh question after that gets false, and the link is sent without a token.
  await open({ authGetRuntimeConfig: (isFresh) => ({ turnstileEnabled: !isFresh }) });
  await field.fill('ada@example.org');
  await userEvent.keyboard('{Enter}');
  await button('Use a different email').click();
  expect(auth.signInWithOtp).toHaveBeenCalledExactlyOnceWith({
    email: 'ada@example.org',
    options: { emailRedirectTo: 'http://localhost/back', shouldCreateUser: true },
  });
  // The cooldown belongs to the panel's sign-in state, so it keeps running while the form is
  // replaced and shown again.
  await expect.element(button(/^Try again in \d+s$/)).toBeDisabled();
});

test('a link that could not be sent is asked for again with the same key', async () => {
  await open({ authGetRuntimeConfig: () => ({ turnstileEnabled: false }) });
  const refusal = Promise.withResolvers<{ error: Error }>();
  auth.signInWithOtp.mockReturnValueOnce(refusal.promise);
  await field.fill('ada@example.org');
  await userEvent.keyboard('{Enter}');
  // Waits until the disabled field has lost the focus. Otherwise the later check for focus could
  // pass without anything having been restored.
  await expect.element(field).not.toHaveFocus();
  refusal.resolve({ error: new Error('Too many links') });
  await expect.element(page.getByRole('alert')).toHaveTextContent('Too many links');
  await expect.element(field).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByText('Check your email', { exact: true })).toBeVisible();
  const announcement = 'Check your email. We sent an email to ada@example.org.';
  await expect.element(page.getByRole('status')).toHaveTextContent(announcement);
});

test('the answer about a domain is not shown for another address, but is remembered', async () => {
  const answer = Promise.withResolvers<{ status: 'no-mx' }>();
  const main = await open({ authCheckEmailDomain: () => answer.promise });
  const warning = page.getByText("This domain doesn't appear to accept email");
  await field.fill('ada@nowhere.example');
  // Leaving the field starts the domain check. The next `fill` counts as an edit, so the late
  // answer belongs to an outdated check and must show nothing.
  await userEvent.tab();
  await field.fill('ada@example.org');
  answer.resolve({ status: 'no-mx' });
  await field.click();
  expect(warning.query()).toBeNull();

  // The capitals show that the remembered answer is found whatever the case of the domain. The
  // single call counted below proves that it was not requested again.
  await field.fill('grace@NOWHERE.example');
  await userEvent.tab();
  await expect.element(warning).toBeVisible();
  expect(main.callsOf('authCheckEmailDomain')).toHaveLength(1);
});

test('one code is exchanged at a time, and a refused session is forgotten on this machine only', async () => {
  // A failed sign-out makes the panel remove the stored session itself, which the check of
  // `authStorageRemove` below relies on.
  auth.signOut.mockResolvedValueOnce({ error: new Error('Failed to fetch') });
  const main = await open({ authSessionEstablished: () => ({ ok: false, reason: 'unavailable', message: 'Offline' }) });
  main.push('auth:callback-code', 'first');
  // Arrives while the first code is still being handled, so it is dropped and not queued. The
  // third is accepted, because the refusal has ended the handling of the first.
  main.push('auth:callback-code', 'second');
  await expect.element(page.getByRole('alert')).toHaveTextContent('Offline');
  expect(auth.signOut).toHaveBeenCalledExactlyOnceWith({ scope: 'local' });
  expect(main.callsOf('authStorageRemove')).toEqual([[SUPABASE_STORAGE_KEY]]);

  main.answers.authSessionEstablished = () => ({ ok: false, reason: 'locked', message: '' });
  main.push('auth:callback-code', 'third');
  await expect.element(page.getByText('Access required')).toBeVisible();
  expect(auth.exchangeCodeForSession.mock.calls).toEqual([['first'], ['third']]);
});
