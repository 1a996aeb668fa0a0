/*
 * Gives the editor unusable pictures, folders and manifests and expects a specific message for
 * each. The first half stays in one editor window, opened with a project that has few fields, and
 * deletes that project's picture near the end. The second half starts the application with one
 * bundle at a time and compares the folder's bytes before and after. The last bundle borrows the
 * first project's manifest, so that file must outlive its picture.
 */
import assert from 'node:assert/strict';
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import sharp from 'sharp';
import { until } from '../../stand-ins/desktop/remote/deadline';
import type { RemoteWindow } from '../../stand-ins/desktop/remote/remote-window';
import { scenario } from '../support/scenario';
import { ScreenshotEditor, untilAutosaved } from '../support/screenshot-editor';

const button = (name: string) => ({ role: 'button', name });
const makePng = (width: number, height: number) =>
  sharp({ create: { width, height, channels: 3, background: '#3E63DD' } })
    .png()
    .toBuffer();
/**
 * Latin-1 turns each byte into one character, so binary files compare exactly. UTF-8 would turn
 * different invalid bytes into the same replacement character.
 */
const contentOf = (folder: string) =>
  readdirSync(folder).map((name) => [name, readFileSync(path.join(folder, name), 'latin1')]);

const untilTold = (window: RemoteWindow, message: string) =>
  until(
    `"${message}"`,
    async () => String(await window.evaluate('document.body.innerText')).includes(message) || undefined,
  );

/**
 * Waiting for the button to vanish keeps the next call from clicking the button of an earlier
 * message.
 */
async function dismiss(window: RemoteWindow, message: string): Promise<void> {
  await untilTold(window, message);
  await window.click(button('Dismiss'));
  await window.waitUntilGone(button('Dismiss'));
}

/** Checks that every problem with a file is reported and no file changes. */
await scenario('screenshot-bad-input', async (machine) => {
  const png = await makePng(400, 300);
  function layFolder(name: string, files: Record<string, string | Buffer>): string {
    const folder = path.join(machine.home, name);
    mkdirSync(folder);
    for (const [file, content] of Object.entries(files)) writeFileSync(path.join(folder, file), content);
    return folder;
  }
  const layBundle = (name: string, manifest: string, picture: string | Buffer = png) =>
    layFolder(`${name}.lumarek`, { 'screenshot.png': picture, 'manifest.json': manifest });

  // Writes an old project, which lacks most of today's fields but must open.
  const shape = { id: 'a', kind: 'circle', color: '#FF0000', x: 0.2, y: 0.2, width: 0.3, height: 0.3 };
  const old = layBundle(
    'Old',
    JSON.stringify({
      pngPath: '/gone/shot.png',
      settings: { background: { color: '#123456' } },
      shapeOverlays: [shape],
    }),
  );
  const lumarek = await machine.start({ arguments: [old] });
  const { desktop } = lumarek;
  const editor = await ScreenshotEditor.find(lumarek);
  const { window } = editor;
  assert.equal(await editor.countLayers(), 1);

  // heavy.png has 26,214,401 zero bytes, one more than 25 MiB. It is no picture either, so its
  // size must be noticed before decoding fails. wide.png is a valid PNG only 10 pixels high, so
  // its width alone must cause the refusal.
  const pictures = layFolder('Pictures', {
    'notes.txt': 'No picture.',
    'broken.png': 'No picture either.',
    'wide.png': await makePng(8193, 10),
    'heavy.png': Buffer.alloc(25 * 2 ** 20 + 1),
  });
  await window.click(button('Custom background: #123456'));
  await window.click(button('Image'));
  for (const [name, message] of [
    ['notes.txt', 'Unsupported image format.'],
    ['broken.png', "Couldn't load the selected image."],
    ['wide.png', 'Image dimensions are too large.'],
    ['heavy.png', 'Image is too large.'],
  ] as const) {
    // Starts expecting the dialog before the click that opens it, and awaits it only afterwards.
    const choosing = desktop.expectDialog();
    await window.click(button('Upload Image'));
    await (await choosing).choosePaths(path.join(pictures, name));
    await dismiss(window, message);
  }
  await window.click(button('Close'));
  // After four refused pictures, the background must still be the colour from the project's
  // manifest.
  await window.waitFor(button('Custom background: #123456'));

  for (const [chosen, message] of [
    [path.join(pictures, 'notes.txt'), 'The selected file is not an Lumarek project.'],
    [layFolder('Empty.lumarek', { 'manifest.json': '{}' }), 'No screenshot.png found in the selected project.'],
  ] as const) {
    const opening = desktop.expectDialog();
    await editor.menu('File', 'Open Project');
    await (await opening).choosePaths(chosen);
    await dismiss(window, message);
  }

  // Deletes the screenshot's file while its editor is open.
  const picture = path.join(old, 'screenshot.png');
  rmSync(picture);
  for (const item of ['Save', 'Save Project', 'Export PNG']) {
    await editor.menu('File', item);
    await dismiss(window, `"${picture}" can't be found on the disk any more.`);
  }
  assert.equal(await editor.countLayers(), 1);
  // None of the three commands may write the picture anew, although the editor still holds its
  // layer.
  assert.deepEqual(readdirSync(old), ['manifest.json']);
  await window.close();
  await window.waitUntilClosed();

  async function openAndClose(bundle: string, message: string, { opensBare = false } = {}): Promise<void> {
    const before = contentOf(bundle);
    await machine.startAgain(bundle);
    // The window is looked up through the first handle, so the running application has to take up
    // the second start.
    const opened = await lumarek.window('/capture-editor');
    await opened.waitUntilShown();
    await untilTold(opened, message);
    machine.keep(`${path.parse(bundle).name}.png`, await opened.picture());
    if (opensBare) {
      await dismiss(opened, message);
      // Any autosaved content will do. Once it is stored, the comparison below also shows that the
      // autosave left the bundle alone.
      await untilAutosaved(machine, 'the new edits, apart from the project', () => true);
    }
    await opened.close();
    await opened.waitUntilClosed();
    assert.deepEqual(contentOf(bundle), before);
  }
  await openAndClose(layBundle('Foreign', '{"name":"Some web app","icons":[]}'), "weren't written by Lumarek");
  // This JSON breaks off inside a key and can't be parsed, whereas the previous manifest parses
  // but has foreign fields.
  await openAndClose(
    layBundle('Cut off', '{"pngPath":"a.png","settings":{"vid'),
    'The edits in this project are damaged',
    { opensBare: true },
  );
  await openAndClose(
    layBundle(
      'No picture',
      readFileSync(path.join(old, 'manifest.json'), 'utf8').replace('Old.lumarek', 'No picture.lumarek'),
      'Just text.',
    ),
    "This screenshot can't be shown.",
  );
});
