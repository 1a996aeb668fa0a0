/*
 * Runs one long scenario against a started app: a screenshot is framed, drawn on, saved as a
 * project, reopened, saved under other names and finally given a preset that new screenshots start
 * with. The four parts run in order on one app, and the last check is repeated on a second start
 * with an emptied home folder. Results are mostly read from outside the editor: from the
 * clipboard, the files on disk and the project's manifest. Because the app works asynchronously,
 * checks first wait with `until` for a sign that the action has finished.
 */
import assert from 'node:assert/strict';
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs';
import path from 'node:path';
import sharp from 'sharp';
import type { SaveDialog } from '../../stand-ins/desktop/desktop-records';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { prepareSignIn } from '../../stand-ins/machine/prepare-sign-in';
import { updateSystemState } from '../../stand-ins/tools/system-state';
import type { Lumarek, Machine } from '../support/machine';
import { scenario } from '../support/scenario';
import { ScreenshotEditor } from '../support/screenshot-editor';

const AREA = { x: 100, y: 100, width: 400, height: 300 };
const button = (name: string) => ({ role: 'button', name });

/**
 * Gives the size as text such as "500x400", so that one assertion covers both dimensions.
 */
const sizeOf = async (png: Buffer) =>
  sharp(png)
    .metadata()
    .then(({ width, height }) => `${width}x${height}`);
/**
 * Decodes to raw values without alpha, so that two PNG files that are compressed differently still
 * compare as equal when they show the same.
 */
const pixelsOf = (png: Buffer) => sharp(png).removeAlpha().raw().toBuffer();
const readManifest = (bundle: string) => JSON.parse(readFileSync(path.join(bundle, 'manifest.json'), 'utf8'));

/**
 * Needs the bigint form, because `mtimeNs` exists only there. Two writes within the same
 * millisecond can still be told apart.
 */
const writtenAtNs = (bundle: string) => statSync(path.join(bundle, 'manifest.json'), { bigint: true }).mtimeNs;

/**
 * The field's value is a string, hence the comparison with a template string. A mismatch becomes
 * `undefined`, which keeps `until` waiting.
 */
const untilPadding = ({ window }: ScreenshotEditor, padding: number) =>
  until(
    `a padding of ${padding}`,
    async () =>
      (await window.evaluate(`document.querySelector('[aria-label="Padding"]').value`)) === `${padding}` || undefined,
  );

/**
 * Puts text on the clipboard first and waits until no picture is left. Without that, the picture
 * of an earlier copy could be returned before the new one arrives.
 */
async function copy({ desktop }: Lumarek, { window }: ScreenshotEditor): Promise<Buffer> {
  await desktop.setClipboard({ text: 'nothing' });
  await desktop.until('an empty clipboard', () => !desktop.state.clipboard.image);
  await window.click(button('Copy screenshot to clipboard'));
  return Buffer.from(await desktop.until('a picture on the clipboard', () => desktop.state.clipboard.image), 'base64');
}

async function close({ window }: ScreenshotEditor): Promise<void> {
  await window.close();
  await window.waitUntilClosed();
}

/**
 * Checks that a project keeps the unedited picture and its layers, and that "Save" draws them into a screenshot's file
 * outside a project.
 */
async function saveAndReopen(machine: Machine, lumarek: Lumarek): Promise<void> {
  const { desktop } = lumarek;
  const { editor, file } = await ScreenshotEditor.take(lumarek, AREA);
  // Kept in memory because "Save" overwrites this file later, while the project must still hold
  // these bytes at the end.
  const original = readFileSync(file);
  await editor.window.click(button('Wallpapers'));
  await editor.window.waitFor({ css: '[aria-label="Desktop wallpaper"][aria-pressed="true"]' });
  await editor.setNumber('Padding', 50);
  await editor.draw('r', [0.3, 0.3], [0.6, 0.6]);
  const framed = await copy(lumarek, editor);
  // A padding of 50 on both sides turns 400x300 into 500x400. The shape lies within the picture
  // and adds nothing.
  assert.equal(await sizeOf(framed), '500x400');

  const bundle = path.join(machine.home, 'Harbour.lumarek');
  // Starts expecting the dialog before the menu opens it; the promise is awaited only after the
  // click.
  const saving = desktop.expectDialog();
  await editor.menu('File', 'Save Project');
  await (await saving).choosePaths(bundle);
  await until('the project', () => readManifest(bundle));
  // The wallpaper's file name starts with 32 hexadecimal digits, which are cut off before
  // comparing. It is expected first because 0-9 and a-f sort before the "m" of manifest.json.
  assert.deepEqual(
    readdirSync(bundle).map((name) => name.replace(/^[0-9a-f]{32}/, '')),
    ['-desktop-wallpaper.png', 'manifest.json', 'screenshot.png'],
  );

  // Saves a second time, which must ask nothing: an unexpected dialog fails the scenario.
  await editor.draw('r', [0.7, 0.7], [0.8, 0.8]);
  await editor.menu('File', 'Save Project');
  await until('the second shape in the project', () => readManifest(bundle).shapeOverlays[1]);
  // Draws a third shape, which the project only gets from the following save of the screenshot's file.
  await editor.draw('r', [0.1, 0.7], [0.2, 0.8]);
  // Contains the frame and all three shapes. The comparisons below use it as the expected look,
  // also after the project is reopened.
  const edited = await copy(lumarek, editor);

  await editor.menu('File', 'Save');
  await until('the layers to become pixels', async () => (await editor.countLayers()) === 0 || undefined);
  assert.ok((await pixelsOf(readFileSync(file))).equals(await pixelsOf(edited)), 'Save writes what Copy gives');
  // If the padding still applied to the saved picture, this copy would measure 600x500 instead of
  // 500x400.
  assert.ok((await pixelsOf(await copy(lumarek, editor))).equals(await pixelsOf(edited)), 'Nothing is framed twice');

  // Simulates another machine on another day, without temporary files.
  rmSync(path.join(machine.unsavedWork, 'lumarek-export-assets'), { recursive: true });
  // A plain tomato wallpaper exposes a mix-up: if the reopened project took the system's current
  // wallpaper instead of its stored one, its pixels would differ from `edited`.
  const otherWallpaper = path.join(machine.folder, 'other.png');
  await sharp({ create: { width: 1600, height: 1000, channels: 3, background: 'tomato' } }).toFile(otherWallpaper);
  updateSystemState(machine.system, { wallpaperPath: otherWallpaper });
  // Read just before reopening, so that the comparison at the end covers opening, copying and
  // closing.
  const savedAtNs = writtenAtNs(bundle);
  const opening = desktop.expectDialog();
  await editor.menu('File', 'Open Project');
  await (await opening).choosePaths(bundle);
  // The old editor must be gone before `find` looks for the new one, or the old window could be
  // taken for it.
  await editor.window.waitUntilClosed();
  const reopened = await ScreenshotEditor.find(lumarek);
  await untilPadding(reopened, 50);
  await reopened.window.waitFor({ css: '[data-capture-frame] img[src*="desktop-wallpaper"]' });
  // The three shapes are layers again here, although "Save" turned them into pixels in the
  // screenshot's own file. The frame is not counted.
  assert.equal(await reopened.countLayers(), 3);
  assert.ok(
    (await pixelsOf(await copy(lumarek, reopened))).equals(await pixelsOf(edited)),
    'The project looks as it did',
  );
  machine.keep('reopened.png', await reopened.window.picture());
  await close(reopened);
  // Compares bytes rather than pixels: the project must hold the very file that was read at the
  // start.
  assert.ok(readFileSync(path.join(bundle, 'screenshot.png')).equals(original), 'Copy and close keep the original');
  assert.equal(readManifest(bundle).shapeOverlays.length, 3);
  assert.equal(writtenAtNs(bundle), savedAtNs, 'A project that is only looked at is not written');
}

const countShapes = (bundle: string): number => readManifest(bundle).shapeOverlays.length;

async function openFromFinder(lumarek: Lumarek, bundle: string): Promise<ScreenshotEditor> {
  await lumarek.desktop.call('openFile', bundle);
  return ScreenshotEditor.find(lumarek);
}

/**
 * Saves a project under another name. Later edits belong to the new project, and the previous one must stay unchanged.
 */
async function saveUnderAnotherName(lumarek: Lumarek): Promise<void> {
  // Accepts the path that the dialog proposes, because the proposal itself is checked, and returns
  // it once the manifest exists there.
  const saveAsProposed = async (editor: ScreenshotEditor, item: string): Promise<string> => {
    const opening = lumarek.desktop.expectDialog();
    await editor.menu('File', item);
    const dialog = await opening;
    const { defaultPath } = dialog.record as SaveDialog;
    await dialog.choosePaths(defaultPath);
    await until('the project', () => existsSync(path.join(defaultPath, 'manifest.json')) || undefined);
    return defaultPath;
  };
  // `index` is both the position and the expected number of shapes, so calls must count on from
  // the shapes already there. 2 draws from 0.4 to 0.5 of the width and 3 from 0.6 to 0.7, which
  // keeps the shapes apart.
  const drawShape = async (editor: ScreenshotEditor, index: number, bundle: string) => {
    await editor.draw('r', [0.2 * index, 0.3], [0.2 * index + 0.1, 0.6]);
    await until('the autosave', () => countShapes(bundle) === index || undefined);
  };
  const { editor: first } = await ScreenshotEditor.take(lumarek, AREA);
  await first.draw('r', [0.2, 0.3], [0.3, 0.6]);
  const one = await saveAsProposed(first, 'Save Project');
  const sibling = await saveAsProposed(first, 'Save Project As…');
  // A project is itself a folder, so a proposal made from the open project's path could otherwise
  // end up inside it.
  assert.equal(path.dirname(sibling), path.dirname(one), 'no project lands in another one');
  await close(first);

  const editor = await openFromFinder(lumarek, one);
  await drawShape(editor, 2, one);
  const two = await saveAsProposed(editor, 'Save Project As…');
  // The autosave had already put the second shape into `one`. Saving under another name must take
  // it out again, so the count falls from 2 to 1 while `two` has 2.
  await until('the old project to be as it was saved', () => countShapes(one) === 1 || undefined);
  assert.equal(countShapes(two), 2);
  await drawShape(editor, 3, two);
  // With the old folder gone, the copy and the close below show that the editor no longer depends
  // on it.
  rmSync(one, { recursive: true });
  await copy(lumarek, editor);
  await close(editor);
  assert.equal(countShapes(two), 3);
}

async function makeStartupPreset(lumarek: Lumarek): Promise<void> {
  const { editor } = await ScreenshotEditor.take(lumarek);
  const { window } = editor;
  // Waits for the desktop's wallpaper, which must be imported before a preset without it can apply.
  await window.waitFor({ css: '[data-capture-frame] img[src*="desktop-wallpaper"]' });
  // The preset is registered with 33 and changed to 111 below, so the size checked later also
  // proves that the change was stored.
  await editor.setNumber('Padding', 33);
  await window.click(button('Presets'));
  await window.click(button('Register Current Preset'));
  await window.click(button('Preset settings'));
  await window.fill({ role: 'textbox', name: 'Preset Name' }, 'Wide');
  await editor.setNumber('Padding', 111);
  await window.click(button('Save Preset'));

  await window.click(button('Default'));
  // Makes sure that the preset is not in effect yet. Otherwise the wait below could succeed
  // without "Wide" doing anything.
  assert.notEqual(await sizeOf(await copy(lumarek, editor)), '1822x1222');
  await window.click(button('Wide'));
  // The preset imports the desktop's wallpaper before it changes the screenshot.
  const isWide = async () => (await sizeOf(await copy(lumarek, editor))) === '1822x1222' || undefined;
  // 1822x1222 is 1600x1000 with 111 on both sides: 1600 + 222 and 1000 + 222. Each attempt makes a
  // fresh copy.
  await until('the preset to be applied', isWide);
  // Counts requests in the page's resource timing entries, picked by a part of their URL.
  const countCalls = async () =>
    Number(
      await window.evaluate(
        `performance.getEntriesByType('resource').filter(({ name }) => name.includes('user_preset_preferences?on_conflict')).length`,
      ),
    );
  // Counted before the click, so that earlier requests of the same kind are not taken for the one
  // that stores this choice.
  const callsBefore = await countCalls();
  await window.click(button('Open with this preset'));
  await until('the choice to reach the account', async () => (await countCalls()) > callsBefore || undefined);
  await close(editor);
}

/**
 * Uses no preset button: a new editor must reach the padding of 111 by itself.
 */
async function expectStartupPreset(lumarek: Lumarek): Promise<void> {
  const { editor } = await ScreenshotEditor.take(lumarek);
  await untilPadding(editor, 111);
  await copy(lumarek, editor);
  await close(editor);
}

/** A person saves a screenshot as a project and over its file, and uses a preset on another machine. */
await scenario('screenshot-project', async (machine) => {
  const lumarek = await machine.start();
  await saveAndReopen(machine, lumarek);
  await saveUnderAnotherName(lumarek);
  await makeStartupPreset(lumarek);
  await expectStartupPreset(lumarek);
  await lumarek.quit();

  // Empties the home folder between the two starts, so that files left there cannot supply the
  // preset. The second start is signed in with the same `machine.cloud`.
  rmSync(machine.home, { recursive: true });
  mkdirSync(machine.home);
  await expectStartupPreset(await machine.start({ environment: prepareSignIn(machine.cloud, machine.folder) }));
});
