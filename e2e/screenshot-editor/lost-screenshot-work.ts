/*
 * Takes screenshots in a running application, edits them, ends the editor or the whole process in
 * different ways and reopens the same file to see what came back. The main check is a layer count:
 * a drawn rectangle is one layer, so a lost edit lowers the number and one restored twice raises
 * it. Four stages run in order on one machine and share its home folder. A stage that kills the
 * process returns the handle of the new one, which later stages must use.
 */
import assert from 'node:assert/strict';
import { existsSync, readdirSync, readFileSync, renameSync } from 'node:fs';
import path from 'node:path';
import { until } from '../../stand-ins/desktop/remote/deadline';
import type { Lumarek, Machine } from '../support/machine';
import { scenario } from '../support/scenario';
import { ScreenshotEditor, untilCheckpointHas } from '../support/screenshot-editor';
import { openLibrary } from '../support/shares';

const button = (name: string) => ({ role: 'button', name });
const AREA = { x: 100, y: 100, width: 400, height: 300 };

/**
 * Index 0 spans 0.1 to 0.17 across and index 1 spans 0.2 to 0.27, so the rectangles don't overlap.
 */
const drawRectangle = (editor: ScreenshotEditor, index: number) =>
  editor.draw('r', [0.1 + 0.1 * index, 0.3], [0.17 + 0.1 * index, 0.5]);

async function close(editor: ScreenshotEditor): Promise<void> {
  await editor.window.close();
  await editor.window.waitUntilClosed();
}

async function editFromLibrary(lumarek: Lumarek, file: string): Promise<ScreenshotEditor> {
  const library = await openLibrary(lumarek);
  // The entry is looked up by the file's name without its extension, so shot.png is found as
  // "shot".
  await library.click({ css: `[data-scroll-area] [aria-label="${path.parse(file).name}"]` }, { button: 'right' });
  await library.click({ role: 'menuitem', name: 'Edit' });
  return ScreenshotEditor.find(lumarek);
}

async function restart(machine: Machine, running: Lumarek): Promise<Lumarek> {
  await running.kill();
  const lumarek = await machine.start();
  // Waits for the offer without accepting it, so the callers decide what becomes of the lost
  // edits.
  await (await lumarek.window('/dock')).waitFor(button('Continue Editing'));
  return lumarek;
}

/** Edits a screenshot after copying it. The copied picture lacks these edits, so it must not replace the file. */
async function editAfterCopy(lumarek: Lumarek): Promise<void> {
  const { editor, file } = await ScreenshotEditor.take(lumarek, AREA);
  const original = readFileSync(file);
  await drawRectangle(editor, 0);
  await editor.window.click(button('Copy screenshot to clipboard'));
  await lumarek.desktop.until('the copy', () => lumarek.desktop.state.clipboard.image);
  await drawRectangle(editor, 1);
  await close(editor);

  const reopened = await editFromLibrary(lumarek, file);
  // The first rectangle is in the copied picture and the second isn't, yet both must return as
  // layers over unchanged pixels.
  assert.equal(await reopened.countLayers(), 2);
  assert.ok(readFileSync(file).equals(original));

  // Copies the picture and renames the file, as in the Finder. Closing must not create a file with the old name.
  await lumarek.desktop.setClipboard({ text: 'nothing' });
  await reopened.window.click(button('Copy screenshot to clipboard'));
  // The clipboard held text just before, so the picture from the first copy can't end this wait
  // early.
  await lumarek.desktop.until('the copy', () => lumarek.desktop.state.clipboard.image);
  await reopened.window.waitFor({ text: 'Copied!' });
  renameSync(file, `${file}.png`);
  await close(reopened);
  assert.ok(!existsSync(file));
}

async function takeUpFromLibrary(machine: Machine, running: Lumarek): Promise<Lumarek> {
  const { editor, file } = await ScreenshotEditor.take(running, AREA);
  await drawRectangle(editor, 0);
  // Without the rectangle in the checkpoint, the kill would leave nothing to recover.
  await untilCheckpointHas(machine, 1);

  const lumarek = await restart(machine, running);
  const reopened = await editFromLibrary(lumarek, file);
  await drawRectangle(reopened, 1);
  await close(reopened);
  const dock = await lumarek.window('/dock');
  // Closing the reopened editor must also use up the recovery, or the same edits would be offered
  // again.
  assert.equal(await dock.request('getEditorRecoveryStatus'), null);
  const again = await editFromLibrary(lumarek, file);
  // One recovered rectangle plus one drawn after it: 1 would mean a loss, 3 a double recovery.
  assert.equal(await again.countLayers(), 2);
  await close(again);
  return lumarek;
}

async function discard(machine: Machine, running: Lumarek): Promise<Lumarek> {
  const { editor, file } = await ScreenshotEditor.take(running, AREA);
  await drawRectangle(editor, 0);
  // This orderly close keeps the first rectangle, so only the next one depends on the recovery.
  // Discarding must therefore leave one layer of two.
  await close(editor);
  const edited = await editFromLibrary(running, file);
  await drawRectangle(edited, 1);
  await untilCheckpointHas(machine, 2);

  const lumarek = await restart(machine, running);
  await (await lumarek.window('/dock')).click(button('Discard Recovery'));
  const reopened = await editFromLibrary(lumarek, file);
  assert.equal(await reopened.countLayers(), 1);
  await close(reopened);
  return lumarek;
}

async function renameOpenProject(machine: Machine, lumarek: Lumarek): Promise<void> {
  const { editor } = await ScreenshotEditor.take(lumarek, AREA);
  await drawRectangle(editor, 0);
  const bundle = path.join(machine.home, 'Open.lumarek');
  const saving = lumarek.desktop.expectDialog();
  await editor.menu('File', 'Save Project');
  await (await saving).choosePaths(bundle);
  const dock = await lumarek.window('/dock');
  const listProjects = () => dock.request('dashboardProjectsList', true);
  await until(
    'the project',
    async () => (await listProjects()).some(({ path: place }) => place === bundle) || undefined,
  );
  const renameProject = () => dock.request('dashboardRenameProject', bundle, 'Renamed');
  assert.deepEqual(await renameProject(), {
    ok: false,
    error: 'This project is open in an editor. Close the editor, then try again.',
  });

  // "Save" draws the layers into the screenshot's file. From now on, the editor holds that picture, and the project is
  // no longer in use.
  await editor.menu('File', 'Save');
  await until('the layers to become pixels', async () => (await editor.countLayers()) === 0 || undefined);
  assert.ok((await renameProject()).ok);
  // Drawn after the rename, so closing with this edit must not bring back Open.lumarek.
  await drawRectangle(editor, 1);
  await close(editor);
  const renamed = path.join(machine.home, 'Renamed.lumarek');
  assert.deepEqual(
    readdirSync(machine.home).filter((name) => name.endsWith('.lumarek')),
    ['Renamed.lumarek'],
  );
  // The one shape is the rectangle drawn before "Save". The later one would make it two if it were
  // written here.
  assert.equal(JSON.parse(readFileSync(path.join(renamed, 'manifest.json'), 'utf8')).shapeOverlays.length, 1);
}

/**
 * Checks that lost edits come back exactly once, however the screenshot is opened again, and that discarded ones don't.
 */
await scenario('lost-screenshot-work', async (machine) => {
  let lumarek = await machine.start();
  await editAfterCopy(lumarek);
  lumarek = await takeUpFromLibrary(machine, lumarek);
  lumarek = await discard(machine, lumarek);
  await renameOpenProject(machine, lumarek);
});
