/*
 * Signs in by email, from mistyped addresses and failed requests to a link opened from the
 * mailbox. The sign-in window, the backend's outbox and the local callback address are driven
 * together: a link leads to a callback address, and that address carries a state belonging to one
 * sign-in attempt. The order matters, because links and states get used up along the way and a new
 * request needs a new window.
 */
import assert from 'node:assert/strict';
import { existsSync } from 'node:fs';
import path from 'node:path';
import { followToNewTab, openDesktopPage, withOwnBrowser } from '../support/browser/own-browser';
import { scenario } from '../support/scenario';

const button = (name: string) => ({ role: 'button', name });
const FIELD = { role: 'textbox', name: 'Email' };
const CAPTCHA_BOX = { css: 'iframe[title=Captcha]' };
const EMAIL = 'ada@gmail.com';
/**
 * The status can't tell the outcomes apart, since a used link also gets a page with status 200.
 * The text of the page decides instead.
 */
const FAILURE_PAGE = /Something went wrong/;

await scenario('email-sign-in', async (machine) => {
  const { backend } = machine.cloud;
  backend.captcha.isRequired = true;
  const lumarek = await machine.start({ isSignedOut: true });
  let signIn = await lumarek.window('/auth');
  await signIn.waitUntilShown();

  // The messages expected one after another all differ, so a message left from the previous
  // attempt can't satisfy the wait.
  const expectRefusal = async (message: string) => {
    await signIn.click(button('Send Code'));
    await signIn.waitFor({ text: message });
  };
  /**
   * Requests a sign-in link from a new window, because an open one makes the person wait between two mails. Returns the
   * link.
   */
  const requestLinkAnew = async () => {
    await signIn.click(button('Close'));
    await signIn.waitUntilClosed();
    await lumarek.desktop.call('activate');
    signIn = await lumarek.window('/auth');
    await signIn.fill(FIELD, `${EMAIL}\n`);
    await signIn.waitFor({ text: 'Check your email' });
    await signIn.waitFor({ text: `Check your email. We sent an email to ${EMAIL}.` });
    // The outbox holds the link without its origin, and its last entry belongs to the request just
    // made. Waiting for the confirmation first makes sure that the mail is there.
    return backend.origin + backend.signIn.outbox.at(-1)!.link;
  };
  // Reads the redirect without following it. Following it would open the callback at once and use
  // up its state, while the test wants to change that address or open it later. The fetch does use
  // up the link itself.
  const callbackOf = async (link: string) =>
    new URL((await fetch(link, { redirect: 'manual' })).headers.get('location')!);
  const open = async (address: URL | string) => {
    const response = await fetch(String(address).replace('//localhost:', '//127.0.0.1:'));
    return [response.status, FAILURE_PAGE.test(await response.text()) ? 'failure' : 'success'];
  };

  await signIn.fill(FIELD, 'ada@gmail');
  await expectRefusal("That doesn't look like a valid email address.");
  await signIn.fill(FIELD, 'ada@nowhere.invalid');
  // Leaving the field is enough to have the domain checked. Nothing has been submitted at this
  // point.
  await signIn.press('Tab');
  await signIn.waitFor({ text: "This domain doesn't appear to accept email — check for typos." });
  await signIn.fill(FIELD, 'ada@gmial.com\n');
  await signIn.waitFor(button('Send anyway'));
  machine.keep('mistyped.png', await lumarek.picture());
  // Accepting the suggestion puts the correct address in the field, which the following attempts
  // need in order to get past the address checks.
  await signIn.click(button(`Did you mean ${EMAIL}?`));

  backend.captcha.outcome = { errorCode: '600010' };
  await expectRefusal('Verification failed (600010). Please try again.');
  // The captcha has to succeed from here on. Otherwise the request wouldn't get as far as the
  // backend faults set next.
  backend.captcha.outcome = 'solved';
  backend.faults.set('POST /auth/v1/otp', { status: 429, body: { msg: 'email rate limit exceeded' } });
  await expectRefusal('email rate limit exceeded');
  backend.faults.set('POST /auth/v1/otp', 'cut');
  await expectRefusal('Failed to fetch');
  backend.faults.clear();
  // None of the refused attempts may have sent a mail.
  assert.deepEqual(backend.signIn.outbox, []);

  // Gets the first link only after a click in the captcha's box.
  backend.captcha.asksForClick = true;
  await signIn.click(button('Send Code'));
  await signIn.waitFor(CAPTCHA_BOX);
  await signIn.click(CAPTCHA_BOX);
  await signIn.waitFor({ text: 'Check your email' });
  backend.captcha.asksForClick = false;

  const oldCallback = await callbackOf(await requestLinkAnew());
  const link = await requestLinkAnew();
  const callback = await callbackOf(link);
  // Changes a copy, because the untouched callback is still needed for the successful attempt
  // below.
  const withState = (state: string | null) => {
    const changed = new URL(callback);
    if (state === null) changed.searchParams.delete('state');
    else changed.searchParams.set('state', state);
    return changed;
  };
  // The old callback comes from an earlier window. It gets the port of the current one, so that
  // the listener now waiting receives it and has to refuse it for its state. These refusals must
  // not end the waiting attempt, which still succeeds further down.
  assert.deepEqual(await open(Object.assign(oldCallback, { port: callback.port })), [403, 'failure']);
  for (const state of [null, '', 'guessed']) assert.deepEqual(await open(withState(state)), [403, 'failure']);
  assert.deepEqual(await open(await callbackOf(link)), [200, 'failure'], 'A link counts once.');

  const { id } = backend.accounts.ensure(EMAIL);
  backend.accounts.setAccess(id, 'locked');
  // The browser reports success because the state and the link are valid. The lock shows up only
  // in the application, which must then neither store the sign-in nor open another window.
  assert.deepEqual(await open(callback), [200, 'success']);
  await signIn.waitFor({ text: 'Access required' });
  assert.deepEqual(await open(callback), [403, 'failure'], 'A state counts once.');
  assert.equal(existsSync(path.join(machine.userData, 'auth.bin')), false);
  assert.equal(lumarek.desktop.state.windows.length, 1);

  backend.accounts.setAccess(id, 'active');
  // The last state has been used, so the real sign-in needs a fresh window and a fresh mail.
  await requestLinkAnew();
  machine.keep('sent.png', await lumarek.picture());
  await withOwnBrowser(async (browser) => {
    const mailbox = await followToNewTab(await openDesktopPage(browser, await lumarek.address), 'link', 'Mailbox');
    await mailbox.getByRole('link', { name: 'Sign in to Lumarek' }).first().click();
    await signIn.waitUntilClosed();
  });
  await (await lumarek.window('/permissions')).waitUntilShown();
  // The counterpart of the check after the locked attempt: this file exists only once a sign-in
  // has been accepted.
  assert.ok(existsSync(path.join(machine.userData, 'auth.bin')));
});
