/*
 * Drives the application through its library window, from recent files and shared links to
 * projects, settings and the account, and finally opens the library against a failing share
 * service. Steps act through the page and then check the outcome on disk, in the desktop's
 * recorded state or in the records of the local share service. The order matters because later
 * steps use what earlier ones leave behind: Chart is edited as Sales, and Demo is deleted as
 * Launch. The window itself is closed and opened again on the way, so the helper that opens
 * context menus reads the variable `library` anew on each call.
 */
import assert from 'node:assert/strict';
import { existsSync, readFileSync, rmSync, symlinkSync } from 'node:fs';
import path from 'node:path';
import sharp from 'sharp';
import { shareFailure } from '../../stand-ins/cloud/share-service/share-context';
import { DAY_MS, stateOf } from '../../stand-ins/cloud/share-service/share-records';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { LOCAL_ACCOUNT } from '../../stand-ins/machine/prepare-sign-in';
import { makeRecording, readProjectFile, saveAs } from '../support/editor-projects';
import { ownerIdOf, seedRecents, writeFileIn } from '../support/library-contents';
import { makeNumberedVideo } from '../support/numbered-video';
import { expectEditor, openEditor } from '../support/open-editor';
import { scenario } from '../support/scenario';
import { ScreenshotEditor } from '../support/screenshot-editor';
import { openLibrary, seedShare } from '../support/shares';

const button = (name: string) => ({ role: 'button', name });
/**
 * Looks only inside the scrolling list, so the same label elsewhere on the page doesn't count. The
 * title goes into the selector unescaped and must not contain quotation marks.
 */
const row = (title: string) => ({ css: `[data-scroll-area] [aria-label="${title}"]` });
const detail = (fact: string) => ({ text: fact });
/**
 * Time to wait for a video's properties. On a busy system, the application gives up earlier, and the video must be
 * selected again.
 */
const ANSWER_LIMIT_MS = 3000;
/**
 * Serves the rename dialogs of files, links and projects alike. The values typed into it end with
 * a line break, and no button is clicked afterwards.
 */
const NAME_FIELD = { role: 'textbox', name: 'Name' };

await scenario('library', async (machine) => {
  const { shareService } = machine.cloud;
  // The size shows up again as the text "640 × 400", and the same bytes later prove that a
  // neighbouring file was left alone.
  const png = await sharp({ create: { width: 640, height: 400, channels: 3, background: 'teal' } })
    .png()
    .toBuffer();
  // A folder that the application could access only in an earlier run.
  const folder = path.join(machine.home, 'Client');
  const [chart, logo, sketch, linked] = ['Chart', 'Logo', 'Sketch', 'Linked'].map((name) =>
    writeFileIn(folder, `${name}.png`, png),
  );
  // This file is left out of the recent files. Its name blocks a rename later, and it becomes the
  // target of a symbolic link.
  const neighbour = writeFileIn(folder, 'Taken.png', png);
  // The height differs from that of the pictures (360 instead of 400), so the details of a picture
  // can't be mistaken for those of the video.
  const tour = await makeNumberedVideo(path.join(folder, 'Tour.mp4'), { seconds: 2, width: 640, height: 360 });
  seedRecents(machine, [chart!, tour, logo!, sketch!, linked!]);
  const ownerId = ownerIdOf(machine);
  // Expires after one day, so that a renewal for 90 days is easy to tell apart. The returned
  // record is the one that the service changes, which is why later steps can read the new values
  // from it.
  const demo = seedShare(shareService, ownerId, { title: 'Demo', id: 'an_odd.id', expiresAtMs: Date.now() + DAY_MS });
  // Creates enough links that the last one, "Older 23", has to be loaded by scrolling.
  for (let index = 0; index < 24; index++) seedShare(shareService, ownerId, { title: `Older ${index}` });
  seedShare(shareService, 'somebody-else', { title: 'Foreign' });

  const lumarek = await machine.start();
  const { desktop } = lumarek;
  const editor = await openEditor(lumarek, await makeRecording(machine, 1));
  const projectDir = path.join(machine.home, 'Pitch.lumarek');
  await saveAs(lumarek, editor, projectDir, 'Save Project');
  // An open project can be neither renamed nor deleted, so the editor has to be gone before the
  // library works with Pitch.
  await editor.close();
  await editor.waitUntilClosed();

  let library = await openLibrary(lumarek);
  // Waits for menus and dialogs of the step before to disappear, since they could otherwise take
  // the right click that is meant for the row.
  async function choose(title: string, action: string): Promise<void> {
    await library.waitUntilGone({ css: '[role=menu], [role=dialog], [role=alertdialog]' });
    await library.click(row(title), { button: 'right' });
    await library.click({ role: 'menuitem', name: action });
  }
  // Starts to listen before it acts, so that the dialog can't be missed. The action is awaited
  // only after the dialog has been accepted, because it may not finish while the dialog is open.
  async function confirming(act: () => Promise<void>): Promise<string> {
    const asked = desktop.expectDialog();
    const acting = act();
    const dialog = await asked;
    await dialog.accept();
    await acting;
    return dialog.text;
  }

  // Copies, renames, pins, deletes and edits recent files, with the keyboard and the menus.
  await library.waitFor(detail('640 × 400'));
  await desktop.menu('Edit', 'Copy');
  await desktop.until('the picture to be copied', () => desktop.state.clipboard.image);
  // Selects the video repeatedly, because the application stops waiting for its size if the system is busy.
  await until(
    'the size of the video',
    async () => {
      // Moving up and down again leaves the video and returns to it, which makes the application
      // ask for its properties once more.
      for (const key of ['ArrowUp', 'ArrowDown']) await library.press(key);
      const facts = ['640 × 360', '0:02', 'MP4'].map(detail);
      // The inner wait ends after 3 seconds and the outer one after 60, which leaves room for
      // about 20 attempts. A result of `undefined` means that the facts aren't all there yet.
      return until(
        'an answer',
        async () => (await Promise.all(facts.map((fact) => library.count(fact)))).every(Boolean) || undefined,
        ANSWER_LIMIT_MS,
      );
    },
    60_000,
  );
  await library.click(button('Copy file'));
  await desktop.until('the file to be copied', () => desktop.state.clipboard.files?.[0] === tour);
  await library.click(button('Show in Finder'));
  await desktop.until('the file to be shown', () => desktop.state.revealedFiles.includes(tour));
  await choose('Chart', 'Rename');
  // The title has no extension, yet "Taken" must collide with Taken.png, which exists in the
  // folder although the library doesn't list it. The dialog stays open after the error, so the
  // next name goes into the same field.
  await library.fill(NAME_FIELD, 'Taken\n');
  await library.waitFor({ text: 'A file with that name already exists.' });
  await library.fill(NAME_FIELD, 'Sales\n');
  await choose('Sales', 'Pin');
  // The rename must move the file and keep its extension: Chart.png is gone and Sales.png is
  // there.
  assert.deepEqual([existsSync(chart!), existsSync(path.join(folder, 'Sales.png'))], [false, true]);
  await choose('Demo', 'Pin');
  machine.keep('recent.png', await library.picture());
  // Pins one file and one link before this filter is used. Tour isn't pinned and has to disappear,
  // and the filter itself must go once nothing is pinned any more.
  await library.click(button('Pinned'));
  await library.waitUntilGone(row('Tour'));
  for (const title of ['Sales', 'Demo']) await choose(title, 'Unpin');
  await library.waitUntilGone(button('Pinned'));

  // Replaces the listed file with a link to Taken.png. Deleting it must remove the link and not
  // follow it to the file behind.
  rmSync(linked!);
  symlinkSync(neighbour, linked!);
  assert.match(await confirming(() => choose('Linked', 'Delete locally')), /Delete "Linked" locally\?/);
  await library.waitUntilGone(row('Linked'));
  assert.deepEqual(readFileSync(neighbour), png);

  // Edits a screenshot twice. The first edit must be there when it is opened again.
  for (const layerCount of [0, 1]) {
    await choose('Sales', 'Edit');
    const editor = await ScreenshotEditor.find(lumarek);
    // The screenshot has 0 layers in the first round and 1 in the second. Nothing is saved
    // explicitly in between, so closing the window must be enough to keep the drawing.
    assert.equal(await editor.countLayers(), layerCount);
    await editor.draw('r', [0.2, 0.2], [0.5, 0.5]);
    await editor.window.close();
    await editor.window.waitUntilClosed();
  }

  // Renews, restricts, disables and renames a shared link.
  await library.click(button('Shares'));
  await choose('Demo', 'Copy link');
  await desktop.until('the link to be copied', () => desktop.state.clipboard.text?.endsWith(demo.slug));
  await choose('Demo', 'Renew link');
  await library.click(button('90 days'));
  await library.click(button('Renew'));
  await choose('Demo', 'Manage access');
  // The link had one day left before. The limit is 89 days and not 90, because some time has
  // passed since the renewal.
  assert.ok(demo.expiresAtMs > Date.now() + 89 * DAY_MS);
  await library.click(button('Private'));
  for (const email of ['grace@example.org', 'alan@example.org']) {
    await library.fill({ role: 'textbox', name: 'Add viewer email' }, `${email}\n`);
    await library.waitFor({ text: email });
  }
  machine.keep('access.png', await library.picture());
  await library.click(button('Remove grace@example.org'));
  await library.waitUntilGone({ text: 'grace@example.org' });
  await library.click(button('Done'));
  // Both addresses were added and one was removed, so the service must hold exactly the other one.
  assert.deepEqual([demo.visibility, demo.viewers], ['private', ['alan@example.org']]);
  await choose('Demo', 'Disable');
  await library.click(button('Disable'));
  await library.waitFor(detail('Disabled'));
  await choose('Demo', 'Restore link');
  await library.click(button('Restore'));
  await library.waitFor(detail('Live'));
  // The label "Live" only shows what the page believes. This checks the state that follows from
  // the service's record.
  assert.equal(stateOf(demo), 'ready');
  await choose('Demo', 'Rename');
  await library.fill(NAME_FIELD, 'Launch\n');
  await library.waitUntilGone({ role: 'dialog' });
  await until('the oldest share', async () => {
    // Scrolls to the end of the list, where more links are loaded.
    await library.evaluate('document.querySelector("footer")?.scrollIntoView()');
    // Each attempt scrolls again, because the end of the list moves down when more links arrive.
    return (await library.count(row('Older 23'))) > 0 || undefined;
  });
  // This check means something only now that the list has been loaded to its end.
  assert.equal(await library.count(row('Foreign')), 0);

  // Deletes links and closes the library at once. The links must be deleted all the same.
  const older = ['Older 0', 'Older 1', 'Older 2'];
  await choose(older[0]!, 'Select');
  // The menu has started the selection with the first link. The others are added through the label
  // within their rows.
  for (const title of older.slice(1)) await library.click({ css: `${row(title).css} label` });
  await library.click(button('Delete'));
  await library.click({ css: '[role=alertdialog] [data-tone=destructive]' });
  // Waits for the sign that the deletion has begun. If the window closed earlier, the click might
  // not have had any effect yet.
  await library.waitFor({ text: 'Deleting…' });
  await library.close();
  await library.waitUntilClosed();
  await until(
    'the links to be deleted',
    () => !shareService.records.shares.some(({ title }) => older.includes(title)) || undefined,
  );

  library = await openLibrary(lumarek);
  // Selects two local files and one link together, so that a single deletion has to reach both the
  // disk and the service.
  await choose('Logo', 'Select');
  for (const title of ['Sketch', 'Launch']) await library.click({ css: `${row(title).css} label` });
  await library.waitFor({ text: '3 selected' });
  machine.keep('selection.png', await library.picture());
  await library.click(button('Delete'));
  await library.click({ css: '[role=alertdialog] [data-tone=destructive]' });
  await library.waitUntilGone(row('Launch'));
  // Keeps the paths that still exist, so an empty list means that both files are gone.
  assert.deepEqual([logo!, sketch!].filter(existsSync), []);
  assert.equal(shareService.records.shares.includes(demo), false);

  // Renames and deletes a project. The page must not be able to do this with projects outside the library.
  await library.click(button('Projects'));
  const { projectName } = readProjectFile(projectDir);
  // The width is 0 until the picture has loaded and undefined without an image element. Both count
  // as not ready. The selector contains double quotes, hence the single quotes around it.
  const posterWidth = `document.querySelector('${row(projectName).css} img')?.naturalWidth`;
  await until('the picture of the project', async () => (await library.evaluate(posterWidth)) || undefined);
  machine.keep('projects.png', await library.picture());
  await choose(projectName, 'Rename');
  await library.fill(NAME_FIELD, 'Keynote\n');
  await library.waitFor(row('Keynote'));
  const renamedDir = path.join(machine.home, 'Keynote.lumarek');
  // Renaming must change the folder as well as the name stored in the project file.
  assert.equal(readProjectFile(renamedDir).projectName, 'Keynote');
  const reopened = await expectEditor(lumarek, () => library.click(row('Keynote')));
  await library.waitUntilGone({ css: `${row('Keynote').css}[aria-busy=true]` });
  // Sends the requests directly instead of using the menus, so the refusal has to come from the
  // application and not from a disabled menu item.
  for (const answer of [
    await library.request('dashboardDeleteProject', renamedDir),
    await library.request('dashboardRenameProject', renamedDir, 'Moved'),
  ]) {
    assert.deepEqual(answer, {
      ok: false,
      error: 'This project is open in an editor. Close the editor, then try again.',
    });
  }
  await reopened.close();
  await reopened.waitUntilClosed();
  await confirming(() => choose('Keynote', 'Delete'));
  await library.waitFor({ text: 'No saved projects yet' });
  assert.equal(existsSync(renamedDir), false);
  // Creates a folder that has the right extension and a project file, but isn't a project of the
  // library. Both requests must be refused with the same message.
  const unknown = path.dirname(writeFileIn(path.join(folder, 'Unknown.lumarek'), 'project.json', '{}'));
  for (const answer of [
    await library.request('dashboardDeleteProject', unknown),
    await library.request('dashboardRenameProject', unknown, 'Mine'),
  ]) {
    assert.deepEqual(answer, { ok: false, error: 'Project bundle is invalid or unavailable.' });
  }

  await library.click(button('Settings'));
  await library.click({ role: 'switch', name: 'Start at login' });
  // Reads the stored preference, since the switch alone wouldn't prove that the setting was
  // accepted.
  await until('the setting', async () => (await library.request('getAppPreferences')).startAtLogin || undefined);
  machine.keep('settings.png', await library.picture());
  await library.click(button('Account'));
  await library.waitFor({ text: LOCAL_ACCOUNT.email });
  machine.keep('account.png', await library.picture());
  await library.close();
  await library.waitUntilClosed();

  // Simulates a service that fails. Local items must be shown all the same.
  shareService.faults.set('*', 'cut');
  const offline = await openLibrary(lumarek);
  await offline.waitFor(row('Tour'));
  await offline.click(button('Shares'));
  await offline.waitFor({ text: "You're offline" });
  // The status is 200 and only the content is wrong, so the application has to check the answer
  // itself and must not report that it is offline.
  shareService.faults.set('*', { status: 200, body: { data: { shares: [{ id: 1 }] } } });
  await offline.click(button('Try again'));
  await offline.waitFor({ text: "Couldn't load your dashboard" });
  shareService.faults.set('*', shareFailure('AUTH_REQUIRED'));
  await offline.click(button('Try again'));
  await offline.waitFor({ text: 'Sign-in expired' });
  // An expired sign-in affects the links alone. The local video must still be listed.
  await offline.click(button('Exports'));
  await offline.waitFor(row('Tour'));
  await offline.click(button('Shares'));
  await offline.click(button('Sign in again'));
  await (await lumarek.window('/auth')).waitUntilShown();
});
