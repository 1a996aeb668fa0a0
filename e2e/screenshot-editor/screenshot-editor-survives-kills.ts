import assert from 'node:assert/strict';
import { mkdirSync, readdirSync, readFileSync, rmSync, statSync, watch } from 'node:fs';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import sharp from 'sharp';
import { until } from '../../stand-ins/desktop/remote/deadline';
import type { Lumarek, Machine } from '../support/machine';
import { scenario } from '../support/scenario';
import { ScreenshotEditor, untilCheckpointHas } from '../support/screenshot-editor';
import { fillDisk, onSmallDisk, takeOwnMounts } from '../support/small-disk';

const button = (name: string) => ({ role: 'button', name });
/** Long enough for a kill before, during and after an edit's autosave. */
const LONGEST_EDITING_MS = 2500;
/** Long enough for a kill at any moment of a save. */
const LONGEST_SAVING_MS = 40;
const AREA = { x: 100, y: 100, width: 400, height: 300 };
const FALLBACK_NOTICE =
  'The saved project was unavailable, so Lumarek restored the original media with the latest recoverable edits.';

/** Returns the picture's width. Rejects an incomplete file. */
async function readWidth(png: Buffer): Promise<number> {
  return (await sharp(png, { failOn: 'warning' }).raw().toBuffer({ resolveWithObject: true })).info.width;
}

async function continueEditing(machine: Machine): Promise<{ lumarek: Lumarek; editor: ScreenshotEditor }> {
  const lumarek = await machine.start();
  await (await lumarek.window('/dock')).click(button('Continue Editing'));
  return { lumarek, editor: await ScreenshotEditor.find(lumarek) };
}

const drawRectangle = (editor: ScreenshotEditor, index: number) =>
  editor.draw('r', [0.1 + 0.1 * index, 0.3], [0.17 + 0.1 * index, 0.5]);

async function killWhileEditing(machine: Machine, running: Lumarek): Promise<Lumarek> {
  const { editor, file } = await ScreenshotEditor.take(running);
  const original = readFileSync(file);
  await drawRectangle(editor, 0);
  await untilCheckpointHas(machine, 1);

  const question = running.desktop.expectDialog();
  await editor.window.crash();
  await (await question).choose('Continue Editing');
  await editor.window.waitUntilClosed();
  const reopened = await ScreenshotEditor.find(running);
  assert.equal(await reopened.countLayers(), 1);

  await drawRectangle(reopened, 1);
  await untilCheckpointHas(machine, 2);
  await drawRectangle(reopened, 2);
  const delayMs = Math.random() * LONGEST_EDITING_MS;
  await sleep(delayMs);
  await running.kill();

  const { lumarek, editor: recovered } = await continueEditing(machine);
  assert.ok([2, 3].includes(await recovered.countLayers()), `Killed ${delayMs} ms after the last edit.`);
  assert.ok(readFileSync(file).equals(original));
  await recovered.window.close();
  await recovered.window.waitUntilClosed();
  return lumarek;
}

async function killWhileSaving(machine: Machine, running: Lumarek, delayMs: number): Promise<Lumarek> {
  const { editor, file } = await ScreenshotEditor.take(running);
  const original = readFileSync(file);
  await drawRectangle(editor, 0);
  await untilCheckpointHas(machine, 1);

  const killed = new Promise((resolve) => {
    const watcher = watch(path.dirname(file), () => {
      watcher.close();
      resolve(delayMs > 0 ? sleep(delayMs).then(() => running.kill()) : running.kill());
    });
  });
  await editor.menu('File', 'Save');
  await killed;

  const left = readFileSync(file);
  const isOld = left.equals(original);
  const width = await readWidth(left);
  assert.ok(isOld || width > (await readWidth(original)), 'The new picture is the framed one.');
  console.log(`Killed ${Math.round(delayMs)} ms into a save: the ${isOld ? 'old' : 'new'} picture is left.`);

  // Continues the lost work. The edits must be either layers over the old picture or part of the new one, but never
  // both.
  const { lumarek, editor: recovered } = await continueEditing(machine);
  assert.equal(await recovered.countLayers(), isOld ? 1 : 0);
  assert.equal(await recovered.window.evaluate(`document.querySelector('img[alt="Screenshot"]').naturalWidth`), width);
  await recovered.window.close();
  await recovered.window.waitUntilClosed();
  return lumarek;
}

/**
 * Kills the application when the picture has been replaced. An area screenshot has no frame, so its pixels show whether
 * it was.
 */
async function killOnceReplaced(machine: Machine, running: Lumarek): Promise<Lumarek> {
  const { editor, file } = await ScreenshotEditor.take(running, AREA);
  await drawRectangle(editor, 0);
  const killed = new Promise((resolve) => {
    const watcher = watch(path.dirname(file), (_, name) => {
      if (name !== path.basename(file)) return;
      watcher.close();
      resolve(running.kill());
    });
  });
  await editor.menu('File', 'Save');
  await killed;

  const { lumarek, editor: recovered } = await continueEditing(machine);
  assert.equal(await recovered.countLayers(), 0);
  await recovered.window.close();
  await recovered.window.waitUntilClosed();
  return lumarek;
}

/** Crashes an editor whose project is gone. The edits must come back over the screenshot, with a notice. */
async function crashWithoutProject(machine: Machine, lumarek: Lumarek): Promise<void> {
  const { editor } = await ScreenshotEditor.take(lumarek, AREA);
  const bundle = path.join(machine.home, 'Gone.lumarek');
  const saving = lumarek.desktop.expectDialog();
  await editor.menu('File', 'Save Project');
  await (await saving).choosePaths(bundle);
  await until('the project', () => statSync(path.join(bundle, 'manifest.json')));
  await drawRectangle(editor, 0);
  await untilCheckpointHas(machine, 1);
  rmSync(bundle, { recursive: true });

  const question = lumarek.desktop.expectDialog();
  await editor.window.crash();
  await (await question).choose('Continue Editing');
  await editor.window.waitUntilClosed();
  const window = await lumarek.window('/capture-editor');
  await window.waitFor({ text: FALLBACK_NOTICE });
  machine.keep('fallback-notice.png', await window.picture());
  assert.equal(await (await ScreenshotEditor.find(lumarek)).countLayers(), 1);
  await window.close();
  await window.waitUntilClosed();
}

async function editOnFullDisk(lumarek: Lumarek, pictures: string, edits: string): Promise<void> {
  const { editor, file } = await ScreenshotEditor.take(lumarek);
  const { window } = editor;
  const original = readFileSync(file);
  const dismiss = async (title: string) => {
    await window.waitFor({ text: title });
    await window.click(button('Dismiss'));
    await window.waitUntilGone({ text: title });
  };
  await drawRectangle(editor, 0);
  // Waits for the autosave before the disk is full. If it failed during the next drawing, its error dialog would
  // interrupt the drawing.
  const hasStoredEdits = () =>
    readdirSync(edits).some((name) => readFileSync(path.join(edits, name), 'utf8').includes('"rectangle"'));
  await until('the autosave', () => hasStoredEdits() || undefined);

  const frees = [pictures, edits].map(fillDisk);
  await drawRectangle(editor, 1);
  await dismiss("Couldn't save your edits");
  await editor.menu('File', 'Save');
  await dismiss("Couldn't save image");
  await window.close();
  await window.click(button('Keep Editing'));

  await window.click(button('Copy screenshot to clipboard'));
  const copied = await lumarek.desktop.until('the copy', () => lumarek.desktop.state.clipboard.image);
  await window.close();
  await dismiss("Couldn't replace original screenshot");
  assert.equal(await editor.countLayers(), 2);
  assert.ok(readFileSync(file).equals(original));
  assert.deepEqual(readdirSync(path.dirname(file)).sort(), [path.basename(file), 'filling']);

  for (const free of frees) free();
  await window.close();
  await window.waitUntilClosed();
  assert.equal(await readWidth(readFileSync(file)), await readWidth(Buffer.from(copied, 'base64')));
}

await takeOwnMounts();
/** Checks that edits come back after any crash or full disk, and that the PNG is either the old or the new one. */
await scenario(
  'screenshot-editor-survives-kills',
  async (machine) => {
    let lumarek = await machine.start();
    const dock = await lumarek.window('/dock');
    await dock.waitUntilShown();
    await dock.request('updateAppPreferences', {
      askBeforeClosingUnsavedCaptures: false,
      copyCapturesToClipboard: false,
    });

    lumarek = await killWhileEditing(machine, lumarek);
    lumarek = await killWhileSaving(machine, lumarek, 0);
    lumarek = await killWhileSaving(machine, lumarek, Math.random() * LONGEST_SAVING_MS);
    lumarek = await killOnceReplaced(machine, lumarek);
    await crashWithoutProject(machine, lumarek);

    const [pictures, edits] = [path.join(machine.home, 'Desktop'), path.join(machine.userData, 'capture-manifests')];
    mkdirSync(edits, { recursive: true });
    // Both disks have room for the desktop's wallpaper, which is stored with the edits. Without it, two writes at the
    // same time could fill the disk before the scenario does.
    await onSmallDisk(pictures, 16, () => onSmallDisk(edits, 16, () => editOnFullDisk(lumarek, pictures, edits)));
  },
  { displays: ['1280x800'] },
);
