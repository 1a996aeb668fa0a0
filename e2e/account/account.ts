import assert from 'node:assert/strict';
import { readdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import sharp from 'sharp';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { LOCAL_ACCOUNT } from '../../stand-ins/machine/prepare-sign-in';
import { withOwnBrowser } from '../support/own-browser';
import { scenario } from '../support/scenario';

const button = (name: string) => ({ role: 'button', name });
const AVATAR = { css: '[role=dialog] img' };
const OTHER_EMAIL = 'grace@example.org';

await scenario('account', async (machine) => {
  const { accounts } = machine.cloud.backend;
  const lumarek = await machine.start();
  const { desktop } = lumarek;
  const openAccount = async (email: string) => {
    const window = await lumarek.window('/dock');
    await window.waitUntilShown();
    await desktop.statusMenu('Account');
    await window.waitFor({ text: email });
    return window;
  };
  let dock = await openAccount(LOCAL_ACCOUNT.email);

  await dock.fill({ role: 'textbox', name: 'First name' }, 'Ada\n');
  await dock.waitFor({ text: 'Ada Morgan' });
  assert.equal(accounts.ensure(LOCAL_ACCOUNT.email).user_metadata.full_name, 'Ada Morgan');

  const chooseAvatar = async (content: Buffer | string) => {
    const file = path.join(machine.home, 'me.png');
    writeFileSync(file, content);
    const chooser = desktop.expectDialog();
    await dock.click(button('Change photo'));
    await (await chooser).choosePaths(file);
  };
  await chooseAvatar(
    await sharp({ create: { width: 64, height: 64, channels: 3, background: 'orange' } })
      .png()
      .toBuffer(),
  );
  await dock.waitFor(AVATAR);
  await chooseAvatar('GIF89a');
  await dock.waitFor({ text: "That file doesn't look like a valid PNG, JPG, or WEBP image." });
  await dock.click(button('Dismiss'));
  await dock.waitFor(AVATAR);
  machine.keep('account.png', await lumarek.picture());
  await dock.click(button('Close account'));

  // Sign out from an editor.
  const shot = await dock.request('captureTake', { mode: 'area', rect: { x: 100, y: 100, width: 640, height: 480 } });
  assert.ok(shot.ok);
  const card = await lumarek.window('/capture-preview');
  await card.waitUntilShown();
  await card.hover({ css: 'article' });
  await card.click(button('Edit'));
  const editor = await lumarek.window('/capture-editor');
  await editor.click(button('Lumarek Capture menu'));
  await editor.click({ role: 'menuitem', name: 'Account' });
  await editor.click(button('Sign out'));
  const signIn = await lumarek.window('/auth');
  await desktop.until('everything else to close', () => desktop.state.windows.length === 1);

  await signIn.click(button('Continue with Google'));
  await withOwnBrowser(async (browser) => {
    const consent = await browser.newPage();
    await consent.goto(await desktop.until('the consent page', () => desktop.state.openedAddresses.at(-1)));
    await consent.getByLabel('Another address').fill(OTHER_EMAIL);
    await consent.keyboard.press('Enter');
    await signIn.waitUntilClosed();
  });
  dock = await openAccount(OTHER_EMAIL);
  await dock.waitFor({ text: 'GR' });
  assert.equal(await dock.count(AVATAR), 0);
  await chooseAvatar(
    await sharp({ create: { width: 8, height: 8, channels: 3, background: 'teal' } })
      .png()
      .toBuffer(),
  );
  await dock.waitFor(AVATAR);

  const deleteAccount = async () => {
    await dock.click(button('Delete account'));
    await dock.click({ css: '[role=alertdialog] [data-tone=destructive]' });
  };
  machine.cloud.backend.faults.set('POST /functions/v1/delete-account', { status: 200, body: { deleted: false } });
  await deleteAccount();
  await dock.waitFor({ text: 'Could not delete your account. Please try again.' });
  machine.cloud.backend.faults.clear();
  await deleteAccount();
  await (await lumarek.window('/auth')).waitUntilShown();
  await until('the dock to close', () => !dock.isOpen || undefined);
  assert.deepEqual(
    accounts.list().map(({ email }) => email),
    [LOCAL_ACCOUNT.email],
  );
  assert.equal(
    readdirSync(path.join(machine.userData, 'avatars')).length,
    1,
    "Only the first account's picture is left.",
  );
});
