/*
 * Signs out and in with mouse and keyboard input on the desktop page in a browser, while a
 * RemoteDesktop connection to the same address tells where controls are and when windows have
 * changed. The message with the sign-in link is opened in a second tab, and following that link
 * closes the sign-in window. A second start on the same machine then shows that the account
 * outlives the application.
 */
import assert from 'node:assert/strict';
import type { ElementQuery } from '../../stand-ins/desktop/remote/element-query';
import { RemoteDesktop } from '../../stand-ins/desktop/remote/remote-desktop';
import type { RemoteWindow } from '../../stand-ins/desktop/remote/remote-window';
import { LOCAL_ACCOUNT } from '../../stand-ins/machine/prepare-sign-in';
import { followToNewTab, openDesktopPage, withOwnBrowser } from '../support/browser/own-browser';
import { npmStart } from '../support/npm-start';
import { scenario } from '../support/scenario';

const EMAIL = 'grace@example.org';

/**
 * Returns only once the dock shows this email, so each call also checks which account is signed
 * in.
 */
async function openAccount(desktop: RemoteDesktop, email: string): Promise<RemoteWindow> {
  const dock = await desktop.window('/dock');
  await dock.waitUntilShown();
  await desktop.statusMenu('Account');
  await dock.waitFor({ text: email });
  return dock;
}

/** Tests signing out and in after "npm start". */
await scenario('sign-in-at-the-desktop-page', async (machine) => {
  const start = npmStart(machine);
  const address = await start.address();
  const desktop = await RemoteDesktop.connect(address);

  await withOwnBrowser(async (browser) => {
    const page = await openDesktopPage(browser, address);
    const reached: string[] = [];
    // Listening on the context instead of the page also records what the mailbox tab requests.
    page.context().on('request', (request) => reached.push(request.url()));
    const click = async (window: RemoteWindow, query: ElementQuery) => {
      const { x, y } = await window.place(query);
      // The pointer moves there first, and the click waits until the window's record says that it
      // takes the mouse. An earlier click could miss the window.
      await page.mouse.move(x, y, { steps: 5 });
      await desktop.until('the window to take the mouse', () => window.record.takesMouse);
      await page.mouse.click(x, y);
    };

    await click(await openAccount(desktop, LOCAL_ACCOUNT.email), { role: 'button', name: 'Sign out' });
    const signIn = await desktop.window('/auth');
    await signIn.waitUntilShown();
    // A place read while the window is still changing its size would be out of date by the time of
    // the click.
    await desktop.until('the window to fit its panel', () => signIn.record.bounds.height === 630);
    await click(signIn, { role: 'textbox', name: 'Email' });
    await signIn.waitFor({ css: 'input:focus' });
    // The line break at the end is typed as Enter, which submits the form.
    await page.keyboard.type(`${EMAIL}\n`);
    await signIn.waitFor({ text: 'Check your email' });
    machine.keep('sent.png', await page.screenshot());

    const mailbox = await followToNewTab(page, 'link', 'Mailbox');
    machine.keep('mailbox.png', await mailbox.screenshot());
    await mailbox.getByRole('link', { name: 'Sign in to Lumarek' }).click();
    await signIn.waitUntilClosed();
    await openAccount(desktop, EMAIL);
    // Blob addresses are exempt, because their content comes from the browser itself and not from
    // another server.
    assert.deepEqual(
      reached.filter((url) => !url.startsWith(address) && !url.startsWith('blob:')),
      [],
    );
  });
  // Quitting can cut the connection before the call is answered, so its failure is ignored and the
  // end of the process decides.
  desktop.call('quit').catch(() => {});
  await start.succeeded();

  // Starts again: the local services have stored the new account and its sign-in.
  const next = npmStart(machine);
  const nextDesktop = await RemoteDesktop.connect(await next.address());
  const dock = await openAccount(nextDesktop, EMAIL);
  assert.ok((await dock.request('authUpdateProfile', { firstName: 'Grace', lastName: '' })).ok);
  nextDesktop.call('quit').catch(() => {});
  await next.succeeded();
});
