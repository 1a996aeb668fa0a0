/*
 * Runs one long session through the account dialog: rename, picture, signing out with unsaved
 * work, signing in as someone else and deleting that account. The steps share one machine and its
 * cloud backend, so each relies on the state that the earlier ones left. The helpers act on
 * whatever window the variable for the dock holds at that moment, which is why it is reassigned
 * after the second sign-in. Local accounts, shares and files are compared with the screen along
 * the way.
 */
import assert from 'node:assert/strict';
import { readdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import sharp from 'sharp';
import { until } from '../../stand-ins/desktop/remote/deadline';
import type { RemoteWindow } from '../../stand-ins/desktop/remote/remote-window';
import { LOCAL_ACCOUNT } from '../../stand-ins/machine/prepare-sign-in';
import { withOwnBrowser } from '../support/browser/own-browser';
import { makeRecording } from '../support/editor-projects';
import { openEditor } from '../support/open-editor';
import { scenario } from '../support/scenario';
import { ScreenshotEditor } from '../support/screenshot-editor';
import { seedShare } from '../support/shares';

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
  await desktop.click({ x: 20, y: 100 });
  let dock = await openAccount(LOCAL_ACCOUNT.email);

  // Only the first name is typed, so "Ada Morgan" also shows that the last name was kept. The
  // check after it reads the backend, because the dialog alone wouldn't prove that the name was
  // stored.
  await dock.fill({ role: 'textbox', name: 'First name' }, 'Ada\n');
  await dock.waitFor({ text: 'Ada Morgan' });
  assert.equal(accounts.ensure(LOCAL_ACCOUNT.email).user_metadata.full_name, 'Ada Morgan');

  // Writes the content to the same me.png each time, so the file name says nothing about whether
  // the content is a real picture. The dialog is expected before the click that opens it and
  // awaited after it. Awaiting it first would block, as nothing would have opened it yet.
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
  // The file is still called me.png, so the refusal must come from its content. After the message
  // is dismissed, the orange picture must still be there: a refused file doesn't replace the last
  // good one.
  await chooseAvatar('GIF89a');
  await dock.waitFor({ text: "That file doesn't look like a valid PNG, JPG, or WEBP image." });
  await dock.click(button('Dismiss'));
  await dock.waitFor(AVATAR);
  machine.keep('account.png', await lumarek.picture());
  await dock.click(button('Close account'));

  const openFromMenu = async (editor: RemoteWindow, name: 'Settings' | 'Account') => {
    await editor.click({ css: 'button[aria-label^=Lumarek][aria-label$=menu]' });
    await editor.click({ role: 'menuitem', name });
    await editor.waitFor({ role: 'dialog', name });
  };
  const visitSettingsThenAccount = async (editor: RemoteWindow) => {
    await openFromMenu(editor, 'Settings');
    await editor.press('Escape');
    // The next step opens another dialog from the menu of the same window, so the first one has to
    // be gone before that.
    await editor.waitUntilGone({ role: 'dialog' });
    await openFromMenu(editor, 'Account');
    // The name was changed in the dock. Finding it here shows that the editors' windows display
    // the new name too.
    await editor.waitFor({ text: 'Ada Morgan' });
  };
  const screenshotEditor = (await ScreenshotEditor.take(lumarek, { x: 100, y: 100, width: 640, height: 480 })).editor;
  await visitSettingsThenAccount(screenshotEditor.window);
  const editor = await openEditor(lumarek, await makeRecording(machine, 1));
  await visitSettingsThenAccount(editor);

  // Deletes several links, which takes some seconds, and signs out before the last one has gone.
  const { shareService } = machine.cloud;
  const links = [1, 2, 3].map(() => seedShare(shareService, accounts.ensure(LOCAL_ACCOUNT.email).id, {}));
  // The void operator drops the promise, so evaluate returns without waiting for the deletion.
  // Awaiting it would finish the deletions before the sign-out and leave nothing to test.
  for (const { id } of links) await editor.evaluate(`void pageBridge.libraryDeletePermanently('${id}')`);

  // Signs out, which closes every window. An editor with an unsaved recording must ask first, over the account dialog.
  await editor.click(button('Sign out'));
  const signIn = await lumarek.window('/auth');
  await editor.waitFor({ text: 'Discard unsaved changes?' });
  // The two that remain are the sign-in window and the editor with the recording. The dock and the
  // screenshot editor have closed by then.
  await desktop.until('everything else to close', () => desktop.state.windows.length === 2);
  // The window exists before its page has content. A false result is turned into undefined, which
  // stands for "not yet" in these waits.
  await until('the sign-in page', async () => (await signIn.count(button('Continue with Google'))) === 1 || undefined);
  assert.ok(!signIn.record.isShown, 'It would cover the question.');
  machine.keep('question.png', await lumarek.picture());
  // Keeping the editor answers the question, and only then may the sign-in window appear. The
  // editor stays open, but its account dialog must be gone, so no "Sign out" button is left in it.
  await editor.click(button('Keep Editing'));
  await signIn.waitUntilShown();
  machine.keep('kept-editor.png', await editor.picture());
  assert.equal(await editor.count(button('Sign out')), 0);

  await desktop.call('focusWindow', signIn.id);
  await signIn.click(button('Continue with Google'));
  await withOwnBrowser(async (browser) => {
    const consent = await browser.newPage();
    // The list of opened addresses may still be empty, in which case at(-1) gives undefined and
    // the wait goes on until the application has opened the consent page.
    await consent.goto(await desktop.until('the consent page', () => desktop.state.openedAddresses.at(-1)));
    await consent.getByLabel('Another address').fill(OTHER_EMAIL);
    await consent.keyboard.press('Enter');
    await signIn.waitUntilClosed();
  });
  // The three deletions began under the first account. They must still reach the backend although
  // another account has signed in since.
  await until('the links to be deleted', () => shareService.records.shares.length === 0 || undefined);
  // This editor was opened under the first account and outlived the change of account, so it must
  // not be able to overwrite the presets of the second one.
  await assert.rejects(editor.request('replacePresetCache', 'recording', 0, [], null), /presets of another account/);
  await desktop.call('focusWindow', editor.id);
  await editor.close();
  await editor.click(button('Discard'));
  await editor.waitUntilClosed();
  dock = await openAccount(OTHER_EMAIL);
  await dock.waitFor({ text: 'GR' });
  // Counts at once instead of waiting, after the letters "GR" have shown that the dialog displays
  // the new account. The first account's picture must not carry over to it.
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
  // The backend answers with status 200 but says that nothing was deleted, so the application has
  // to read the body and not just the status. The fault stays in force until it is cleared, which
  // must happen before the second attempt.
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
  // Both accounts chose a picture, so one remaining file means that deleting the second account
  // also removed its local copy. A file kept from the refused GIF would make this fail as well.
  assert.equal(
    readdirSync(path.join(machine.userData, 'avatars')).length,
    1,
    "Only the first account's picture is left.",
  );
});
