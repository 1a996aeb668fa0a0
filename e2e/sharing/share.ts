/*
 * Takes a shared video through its life: it is created, updated under the same link, disabled,
 * shared again for one viewer, hit by failing updates and finally deleted. The owner acts in the
 * editor and the library, while a separate browser checks what a stranger gets to see. Handlers on
 * the service's calls read or change the application's files at moments when these exist. The
 * steps run on one machine and rely on each other, for example on the cropped project and on an
 * exports folder that was emptied before.
 */
import assert from 'node:assert/strict';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Page } from 'playwright';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { followToNewTab, openDesktopPage, withOwnBrowser } from '../support/browser/own-browser';
import { makeRecording, readProjectFile, saveAs } from '../support/editor-projects';
import { runMediaTool } from '../support/export/export-helper';
import { openEditor } from '../support/open-editor';
import { scenario } from '../support/scenario';
import { downloadShare, openLibrary, SHARE_BUTTON, SHARE_FORM_BUTTON, submitShare } from '../support/shares';

const VIEWER = 'grace@example.org';
const button = (name: string) => ({ role: 'button', name });

/** Plays the page's video to its end and returns its size. */
const watch = (page: Page) =>
  page.evaluate(`new Promise((resolve, reject) => {
    const video = Object.assign(document.querySelector('video'), { muted: true, playbackRate: 4 });
    video.onended = () => resolve([video.videoWidth, video.videoHeight]);
    video.play().catch(reject);
  })`);

await scenario('share', async (machine) => {
  const { shareService, backend } = machine.cloud;
  // Parts of 16 KiB make sure that even this short video is uploaded in several parts, which the
  // length check after the first share confirms.
  shareService.settings.partSizeBytes = 16 * 1024;
  const exportsFolder = path.join(machine.unsavedWork, 'lumarek-share-exports');
  let exported = Buffer.alloc(0);
  // Copies the video at the last call of the upload, because the application removes the file
  // after the share. The handler stays in place for the update, so `exported` then holds the
  // second video. Taking the first folder is enough, as the test waits for the folder to be empty
  // in between.
  shareService.intercept((name) => {
    if (name.endsWith('/complete'))
      exported = readFileSync(path.join(exportsFolder, readdirSync(exportsFolder)[0]!, 'export.mp4'));
    return undefined;
  });
  const lumarek = await machine.start();
  let editor = await openEditor(lumarek, await makeRecording(machine, 2));

  await editor.click(SHARE_BUTTON);
  await editor.fill({ role: 'textbox', name: 'Video name' }, 'Launch demo');
  const link = await submitShare(lumarek, editor);
  machine.keep('link.png', await lumarek.picture());
  assert.ok(exported.length > shareService.settings.partSizeBytes && exported.equals(await downloadShare(link)));
  await until('the exported file to go', () => readdirSync(exportsFolder).length === 0 || undefined);

  await withOwnBrowser(async (browser) => {
    const stranger = await browser.newPage();
    await stranger.goto(link);
    assert.equal(await stranger.title(), 'Launch demo');
    // `watch` resolves only at the end of playback, so a video that breaks off halfway does not
    // pass.
    assert.deepEqual(await watch(stranger), [1280, 720]);

    // Opens the project again with a cropped canvas. The editor must find the project's link and update it.
    await editor.press('Escape');
    const projectDir = path.join(machine.home, 'Demo.lumarek');
    await saveAs(lumarek, editor, projectDir, 'Save Project');
    await editor.close();
    await editor.waitUntilClosed();
    // The region is given in fractions of the canvas: half of 1280 × 720 in both directions leaves
    // 640 × 360, the size that the checks below expect.
    const canvasCropRegion = { x: 0, y: 0, width: 0.5, height: 0.5 };
    writeFileSync(
      path.join(projectDir, 'project.json'),
      JSON.stringify({ ...readProjectFile(projectDir), canvasCropRegion }),
    );
    editor = await openEditor(lumarek, { projectDir });
    await editor.click(SHARE_BUTTON);
    await editor.waitFor({ css: '[aria-label="Share video"] [aria-pressed=true]:disabled' });
    // The update must keep the address that people already have. It adds a second version to the
    // same share, which is why `versions[1]` is read below.
    assert.equal(await submitShare(lumarek, editor), link);
    assert.ok(exported.equals(await downloadShare(link)));
    const probed = await runMediaTool(
      'ffprobe',
      '-show_entries',
      'stream=width,height',
      '-of',
      'csv=p=0',
      `${link}/video.mp4`,
    );
    // Measures the video that is really served. The next check covers the size in the service's
    // record, which could be right even if the video were not.
    assert.match(String(probed), /^640,360/);
    const { width, height } = shareService.records.shares[0]!.versions[1]!.output;
    assert.deepEqual([width, height], [640, 360]);

    const library = await openLibrary(lumarek);
    await library.waitFor({ css: '[aria-label="Details"] img' });
    await library.waitFor({ text: 'Live' });

    await lumarek.desktop.call('focusWindow', editor.id);
    await editor.click(button('More actions'));
    await editor.click({ role: 'menuitem', name: 'Disable' });
    await editor.click(button('Disable'));
    // The menu item only opens a dialog, whose button confirms. Without waiting for the dialog to
    // go, the stranger could reload before the link is disabled.
    await editor.waitUntilGone({ role: 'alertdialog' });
    assert.equal((await stranger.reload())?.status(), 404);
    // Waits until the library shows the change, although it was open all the time.
    await library.waitUntilGone({ text: 'Live' });
    await library.close();

    await editor.click(SHARE_BUTTON);
    await editor.click(button('Private'));
    // The same address is entered twice, first in capitals. The second entry must be refused,
    // which shows that the list ignores case when it looks for duplicates.
    await editor.fill({ role: 'textbox', name: 'Add viewer email' }, `${VIEWER.toUpperCase()}\n`);
    await editor.fill({ role: 'textbox', name: 'Add viewer email' }, `${VIEWER}\n`);
    await editor.waitFor({ text: 'This person already has access.' });
    machine.keep('private-form.png', await lumarek.picture());
    const privateLink = await submitShare(lumarek, editor);
    assert.notEqual(privateLink, link);
    await assert.rejects(downloadShare(privateLink), /403/);
    // Both addresses get the same answer, so the page does not reveal who has access. Only the
    // outbox shows the difference: one message, for the invited viewer.
    for (const email of ['mallory@example.org', VIEWER]) {
      assert.equal((await stranger.goto(privateLink))?.status(), 403);
      await stranger.getByLabel('Your address').fill(email);
      await stranger.getByRole('button').click();
      await stranger.getByText('a link is in its mailbox').waitFor();
    }
    assert.deepEqual(
      backend.signIn.outbox.map(({ to }) => to),
      [VIEWER],
    );
    await stranger.goto(backend.signIn.outbox[0]!.link);
    assert.deepEqual(await watch(stranger), [640, 360]);

    // Opens the link in a browser, in which the link's owner must be signed in.
    const desktopPage = await openDesktopPage(browser, await lumarek.address);
    await editor.click(button('Open shared video'));
    const owner = await followToNewTab(desktopPage, 'button', 'Open in your browser');
    await owner.locator('video').waitFor();
    assert.deepEqual(await watch(owner), [640, 360]);
  });

  // Simulates a native helper that ignores the crop of the canvas, by removing the crop from its instructions. Nobody may
  // see what was cut off.
  const manifests = path.join(machine.temporaryFolder, 'lumarek-export-manifests');
  // Replaces the handler that copied the video. At this call the manifest is already written but
  // not yet used for the export. Without the crop the export has 1280 × 720 instead of 640 × 360,
  // and the error must name that size.
  shareService.intercept((name) => {
    if (!name.endsWith('/authorizations')) return undefined;
    const [manifest] = readdirSync(manifests).map((file) => path.join(manifests, file));
    const { scene, ...plans } = JSON.parse(readFileSync(manifest!, 'utf8'));
    writeFileSync(manifest!, JSON.stringify({ scene: { ...scene, canvasCropRegion: null }, ...plans }));
    return undefined;
  });
  // Counts over all shares, so a version that was wrongly added to any of them would be noticed
  // after the refused export.
  const countVersions = () => shareService.records.shares.flatMap(({ versions }) => versions).length;
  const versionCount = countVersions();
  await editor.click(button('More actions'));
  await editor.click({ role: 'menuitem', name: 'Update' });
  await editor.click(SHARE_FORM_BUTTON);
  await editor.waitFor({ text: 'Something went wrong.' });
  machine.keep('ignored-crop.png', await lumarek.picture());
  assert.match(String(await editor.evaluate('document.querySelector("[role=alert]").textContent')), /1280 × 720/);
  assert.equal(countVersions(), versionCount);
  await editor.click(button('Start over'));

  // Makes updates of the link fail. The editor must show the error; a retry from the library fails while no editor
  // shows the share.
  const conflict = { status: 409, body: { error: { code: 'CONFLICT', message: 'Changed elsewhere.' } } };
  // Also ends the change to the manifest, so this export has the right size and gets as far as
  // `/complete`. The handler remains for the retry from the library, which therefore fails with
  // the same conflict.
  shareService.intercept((name) => (name.endsWith('/complete') ? conflict : undefined));
  await editor.click(SHARE_FORM_BUTTON);
  await editor.waitFor({ text: 'Something went wrong.' });
  // The editor already shows the error, so a notification would only repeat it. The retry below
  // must give one.
  assert.deepEqual(lumarek.desktop.state.notifications, []);
  const library = await openLibrary(lumarek);
  await library.click({ css: '[data-scroll-area] [aria-label=Demo]' }, { button: 'right' });
  await library.click({ role: 'menuitem', name: 'Retry' });
  assert.match((await lumarek.desktop.notification('Sharing failed')).body, /Changed elsewhere/);

  // Deletes the link. Its video must go, too, because nobody can retry the share any more.
  assert.equal(readdirSync(exportsFolder).length, 1);
  // Until now the failed job has kept its exported video, as a retry may still need it.
  await library.click({ css: '[data-scroll-area] [aria-label=Demo]' }, { button: 'right' });
  await library.click({ role: 'menuitem', name: 'Delete' });
  await library.click({ css: '[role=alertdialog] [data-tone=destructive]' });
  await until('the video of the failed share to go', () => readdirSync(exportsFolder).length === 0 || undefined);
});
