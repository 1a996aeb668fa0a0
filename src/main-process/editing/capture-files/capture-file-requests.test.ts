/*
 * Tests the screenshot editor's file requests from the page's message to the files on disk. Most
 * tests open a picture in an editor window, queue the answers that the user would give in dialogs,
 * send requests as the page and then read the files. The dialogs take their answers from one queue
 * in order, so an answer must be pushed before the request that needs it. Electron and the app's
 * services are doubles, while the files are real ones in a temporary folder. What a request leaves
 * alone is checked as closely as what it writes.
 */
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createDefaultAppPreferences } from '#contracts/application/preferences';
import { fingerprintPng } from '#contracts/editing/png-fingerprint';
import { appState, appWindows } from '../../app-state';
import { app, BrowserWindow, dialog, ipcMain, shell } from '../../testing/electron-double';
import { makePicture } from '../../testing/pictures';
import { providePartialServices } from '../../testing/provide-partial-services';
import { temporaryFolder } from '../../testing/temporary-folder';
import { createCaptureEditorWindow, getOpenCapture } from '../capture-editor';
import { loadCaptureManifest } from '../capture-manifests';
import { rebaseSessionOfPage } from '../recovery/page-sessions';
import { registerCaptureFileRequests } from './capture-file-requests';

// Keeps the real functions and records their calls, so that sessions work as usual and the last
// test can read what recovery was told.
vi.mock('../recovery/page-sessions', { spy: true });

let folder: string;
let pngPath: string;
const png = await makePicture(80, 60);
/**
 * Returns null, so the handler has no receipt to send to the windows, and only the call itself is
 * checked.
 */
const touchThumbnail = vi.fn(() => null);

// Registering once is enough for all tests, because the handlers look up the open capture when a
// request arrives.
registerCaptureFileRequests();
providePartialServices({
  captureDock: { hideDockForEditor: () => {}, stayBelowDialog: () => () => {} },
  cursorTracker: { isTracking: false },
  desktopWallpaper: { warmCurrentDesktopWallpaper: () => {} },
  editorRecovery: { endSession: () => false, keepSession: () => {} },
  lifecycle: { cancelQuit: () => {} },
  shell: { ensureDockIcon: () => {} },
  receipts: { touchThumbnail },
  savedProjects: { record: () => {} },
});

/**
 * Looks up the window at the time of the call, since tests open new ones and a stored page would
 * belong to a destroyed window.
 */
const page = () => (appWindows.captureEditor as unknown as BrowserWindow).webContents;
/**
 * A failed request doesn't reject. The handler turns errors into `{ ok: false, error }`, which is
 * why the tests compare answers instead of catching errors.
 */
const ask = (name: string, payload?: unknown) => ipcMain.request(page(), `capture-editor:${name}`, [payload]);
const read = (...parts: string[]) => readFileSync(path.join(...parts), 'utf8');

/**
 * Takes names relative to the test's folder and creates missing parent folders, so a name such as
 * `a.lumarek/manifest.json` also makes the project.
 */
function createFiles(files: Record<string, string | Buffer>): void {
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(path.dirname(path.join(folder, name)), { recursive: true });
    writeFileSync(path.join(folder, name), content);
  }
}

beforeEach(() => {
  folder = temporaryFolder();
  // Puts the app's data and the Documents folder inside the temporary folder, so that stored edits
  // and suggested project paths don't carry over from another test.
  Object.assign(app.paths, { userData: path.join(folder, 'data'), documents: path.join(folder, 'Documents') });
  appState.preferences = createDefaultAppPreferences(false);
  pngPath = path.join(folder, 'Desktop/shot.png');
  createFiles({ 'Desktop/shot.png': png });
  // Refused requests are logged by the handler, which would fill the output of tests that expect
  // them.
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
afterEach(() => {
  // Closes the editor, so that the next test doesn't start with this one's screenshot open.
  for (const window of BrowserWindow.getAllWindows()) window.destroy();
});

// The last column tells whether the manifest beside the picture belongs to it. A file that merely
// has the same name, belongs to another picture or can't be parsed must not be taken for the
// picture's edits.
test.each([
  ['a bundle', 'a.lumarek/screenshot.png', '{"settings":{}}', true],
  ['an older capture', 'a/shot.png', '{"pngPath":"/moved/shot.png","settings":{}}', true],
  ['a web app', 'a/shot.png', '{"name":"App"}', false],
  ['another capture', 'a/shot.png', '{"pngPath":"/a/other.png","settings":{}}', false],
  ['a bundle, for another picture in it', 'a.lumarek/logo.png', '{"pngPath":"/a/shot.png","settings":{}}', false],
  ['a damaged bundle', 'a.lumarek/screenshot.png', '{"sett', false],
])('the manifest.json of %s', async (_, picture, manifest, isOwn) => {
  const manifestName = path.join(path.dirname(picture), 'manifest.json');
  createFiles({ [picture]: png, [manifestName]: manifest });
  await createCaptureEditorWindow(path.join(folder, picture));
  expect(getOpenCapture()?.data.manifest !== null).toBe(isOwn);
  // The save succeeds in both cases. If the manifest isn't the picture's own, the edits go to
  // another place and the file that was found keeps its content.
  expect(await ask('save-manifest', { manifestJson: '{"new":null}' })).toMatchObject({ ok: true });
  expect(read(folder, manifestName)).toBe(isOwn ? '{"new":null}' : manifest);
});

// A payload of null is treated as an empty object, so it fails for its missing `manifestJson`. The
// text `[]` is valid JSON but not an object, and 20 zero bytes are a Uint8Array without a PNG
// signature.
test.each([
  ['save-manifest', null, 'Invalid payload.'],
  ['save-image', { pngData: 'text' }, 'pngData must be a Uint8Array.'],
  ['save-image', { pngData: new Uint8Array(20) }, 'Save data is not a PNG image.'],
  ['save-project', { manifestJson: '[]', autoSave: true }, 'Invalid capture manifest.'],
  ['export', {}, 'imageData must be a Uint8Array.'],
  ['copy-to-clipboard', { pngData: new Uint8Array(20) }, 'Failed to load image from PNG data.'],
])('%s refuses %j', async (name, payload, error) => {
  await createCaptureEditorWindow(pngPath);
  expect(await ask(name, payload)).toEqual({ ok: false, error });
  // A refusal must come before any write, so the picture still has its first bytes.
  expect(readFileSync(pngPath)).toEqual(png);
});

test('Save replaces the picture and renews its thumbnail', async () => {
  await createCaptureEditorWindow(pngPath);
  const pngData = await makePicture(10, 10);
  expect(await ask('save-image', { pngData })).toEqual({ ok: true });
  expect(readFileSync(pngPath)).toEqual(pngData);
  // Nothing else may remain beside the picture, such as a temporary file of the write.
  expect(readdirSync(path.dirname(pngPath))).toEqual(['shot.png']);
  expect(touchThumbnail).toHaveBeenCalledWith(pngPath);
});

test('a project is asked for once, and again with Save As; autosaves stay in the sidecar', async () => {
  await createCaptureEditorWindow(pngPath);
  const projectDir = path.join(folder, 'Documents/a.lumarek');
  // Two answers serve three saves. The first save takes the path, the second reuses the project's
  // folder without a dialog, and the third takes the cancellation because `saveAs` asks again.
  dialog.answers.push({ canceled: false, filePath: projectDir }, { canceled: true });
  await ask('save-project', { manifestJson: '{"turn": 1}' });
  expect(dialog.shown.at(-1)).toMatchObject({ defaultPath: path.join(folder, 'Documents/shot.lumarek') });
  // `pngPath` is still the screenshot on the desktop. The editor moves into a saved project only
  // if the open picture was in a project already.
  expect(await ask('save-project', { manifestJson: '{"turn": 2}' })).toEqual({ ok: true, projectDir, pngPath });
  expect(await ask('save-project', { manifestJson: '{"turn": 3}', saveAs: true })).toEqual({
    ok: false,
    cancelled: true,
  });
  await ask('save-manifest', { manifestJson: '{"turn": 4}' });
  // The autosave with turn 4 went to the screenshot's own manifest, and the cancelled save wrote
  // nothing, so turn 2 is the last to arrive here. The space is gone because the manifest is
  // parsed and serialized again.
  expect(read(projectDir, 'manifest.json')).toBe('{"turn":2}');
  expect(readFileSync(path.join(projectDir, 'screenshot.png'))).toEqual(png);
});

test('a project that was renamed or thrown away is not made anew by the next save, which says where it was', async () => {
  await createCaptureEditorWindow(pngPath);
  const projectDir = path.join(folder, 'Documents/a.lumarek');
  dialog.answers.push({ canceled: false, filePath: projectDir });
  await ask('save-project', { manifestJson: '{"turn":1}' });
  renameSync(projectDir, path.join(folder, 'Documents/b.lumarek'));
  // The first answer closes the warning about the missing project. The second must stay unused by
  // that save and is taken by Save As below.
  dialog.answers.push({ response: 0 }, { canceled: false, filePath: projectDir });
  expect(await ask('save-project', { manifestJson: '{"turn":2}' })).toEqual({ ok: false, cancelled: true });
  expect(dialog.shown.at(-1)?.message).toBe(`"${projectDir}" can't be found on the disk any more.`);
  // Creating the folder again here would leave two projects, one under the old name and one under
  // the new.
  expect(existsSync(projectDir)).toBe(false);

  expect(await ask('save-project', { manifestJson: '{"turn":3}', saveAs: true })).toMatchObject({ ok: true });
  expect(read(projectDir, 'manifest.json')).toBe('{"turn":3}');
});

test.each([
  ['a project', 'Open.lumarek/screenshot.png'],
  ['a screenshot', 'Desktop/shot.png'],
])('%s whose file is gone can be saved as another project, with the picture that it shows', async (_, name) => {
  createFiles({ 'Open.lumarek/screenshot.png': png, 'Open.lumarek/manifest.json': '{"settings":{}}' });
  const openPath = path.join(folder, name);
  await createCaptureEditorWindow(openPath);
  // Deletes the whole folder, so reading the picture fails with ENOENT and the save falls back to
  // the picture that the editor holds in memory.
  rmSync(path.dirname(openPath), { recursive: true });
  const projectDir = path.join(folder, 'Documents/Rescued.lumarek');
  dialog.answers.push({ canceled: false, filePath: projectDir });
  expect(await ask('save-project', { manifestJson: '{"turn":1}', saveAs: true })).toMatchObject({ ok: true });
  expect(readFileSync(path.join(projectDir, 'screenshot.png'))).toEqual(png);
  // Saving elsewhere must not bring the deleted folder back.
  expect(existsSync(path.dirname(openPath))).toBe(false);
});

test('a project names nothing of where its owner keeps the screenshot, after a save and after an autosave', async () => {
  await createCaptureEditorWindow(pngPath);
  const projectDir = path.join(folder, 'Documents/a.lumarek');
  dialog.answers.push({ canceled: false, filePath: projectDir });
  await ask('save-project', { manifestJson: JSON.stringify({ pngPath, turn: 1 }) });
  // The absolute path of the screenshot is replaced by the name of the picture inside the project,
  // which also stays right when the project is moved.
  expect(read(projectDir, 'manifest.json')).toBe('{"pngPath":"screenshot.png","turn":1}');

  const copyPath = path.join(projectDir, 'screenshot.png');
  // Closes the first editor to open the project's own picture. Its autosave then writes straight
  // into the project's manifest, which is a different route from the project save above.
  for (const window of BrowserWindow.getAllWindows()) window.destroy();
  await createCaptureEditorWindow(copyPath);
  await ask('save-manifest', { manifestJson: JSON.stringify({ pngPath: copyPath, turn: 2 }) });
  expect(read(projectDir, 'manifest.json')).toBe('{"pngPath":"screenshot.png","turn":2}');
});

test('a save that is asked for during another goes to the project that the other one names', async () => {
  createFiles({ 'One.lumarek/screenshot.png': png, 'One.lumarek/manifest.json': '{"turn":1}' });
  await createCaptureEditorWindow(path.join(folder, 'One.lumarek/screenshot.png'));
  const two = path.join(folder, 'Two.lumarek');
  dialog.answers.push({ canceled: false, filePath: two });
  // Sends both requests without waiting in between. The second has no `saveAs`, so it takes the
  // folder of the current project, and it must look that up only after the first save has switched
  // to `Two.lumarek`.
  await Promise.all([
    ask('save-project', { manifestJson: '{"turn":2}', saveAs: true }),
    ask('save-project', { manifestJson: '{"turn":3}' }),
  ]);
  expect(read(two, 'manifest.json')).toBe('{"turn":3}');
  expect(read(folder, 'One.lumarek/manifest.json')).toBe('{"turn":1}');
});

test('a project that fails leaves what was there', async () => {
  createFiles({
    'Desktop/video.lumarek/project.json': '{}',
    'Desktop/old.lumarek/screenshot.png': 'old',
    'Desktop/old.lumarek/manifest.json.tmp/in-the-way': '',
  });
  await createCaptureEditorWindow(pngPath);
  // Names the folder in the payload, which skips the dialog.
  const saveAs = (name: string) =>
    ask('save-project', { manifestJson: '{}', projectDir: path.join(folder, 'Desktop', name) });
  expect(await saveAs('plain')).toEqual({ ok: false, error: 'Project path must end in .lumarek.' });
  expect(await saveAs('video.lumarek')).toMatchObject({ error: expect.stringContaining('holds a recording project') });
  expect(await saveAs('old.lumarek')).toMatchObject({ ok: false });
  expect(read(folder, 'Desktop/old.lumarek/screenshot.png')).toBe('old');
  // The staged picture was already written when the manifest failed, so this checks the cleanup.
  expect(existsSync(path.join(folder, 'Desktop/old.lumarek/.screenshot.png.tmp'))).toBe(false);
});

test('opening a project is not told as done when the user keeps the editor', async () => {
  createFiles({ 'a.lumarek/screenshot.png': png });
  await createCaptureEditorWindow(pngPath);
  dialog.answers.push({ canceled: false, filePaths: [path.join(folder, 'a.lumarek')] });
  // Isn't awaited yet, because the answer depends on the decision that is sent below.
  const opening = ask('open-project');
  // The page must return the token of the request, which ties its decision to this attempt to
  // close.
  const [, token] = await vi.waitUntil(() => page().sent.find(([channel]) => channel === 'editor:close-request'));
  ipcMain.message(page(), 'editor:close-decision', { token, confirmed: false });
  expect(await opening).toEqual({ ok: false, cancelled: true });
});

test('an export starts in the preferred folder, whatever name the page suggests', async () => {
  appState.preferences = {
    ...appState.preferences,
    captureEditorExportFolder: '/exports',
    revealExportsAfterSave: true,
  };
  await createCaptureEditorWindow(pngPath);
  const filePath = path.join(folder, 'out.jpg');
  dialog.answers.push({ canceled: false, filePath });
  // Only the last part of the suggested name is used: `../../a.jpg` becomes `a.jpg`, and with the
  // preferred folder `/exports/a.jpg`.
  expect(await ask('export', { imageData: Buffer.from('bytes'), format: 'jpg', suggestedName: '../../a.jpg' })).toEqual(
    { ok: true, path: filePath },
  );
  expect(dialog.shown.at(-1)).toMatchObject({ defaultPath: '/exports/a.jpg', filters: [{ extensions: ['jpg'] }] });
  expect(read(filePath)).toBe('bytes');
  expect(shell.revealed).toEqual([filePath]);
});

test('an export over the screenshot itself is told as such, however the dialog spells its path', async () => {
  await createCaptureEditorWindow(pngPath);
  // Gives the same folder a second name. Both paths resolve to one real path, so the export counts
  // as replacing the open screenshot, and the answer has the path as the editor knows it.
  symlinkSync(path.dirname(pngPath), path.join(folder, 'Schreibtisch'));
  dialog.answers.push({ canceled: false, filePath: path.join(folder, 'Schreibtisch/shot.png') });
  const imageData = await makePicture(10, 10);
  expect(await ask('export', { imageData, format: 'png' })).toEqual({ ok: true, path: pngPath });
  expect(readFileSync(pngPath)).toEqual(imageData);
});

/**
 * Differs in size from `png`, so comparing bytes shows which of the two pictures a file holds.
 */
const flatPng = await makePicture(90, 70);
const pictureIn = (...parts: string[]) => readFileSync(path.join(...parts, 'screenshot.png'));
const exportTo = (filePath: string) => {
  dialog.answers.push({ canceled: false, filePath });
  return ask('export', { imageData: flatPng, format: 'png' });
};
/** Saves the project that belongs to an export, which happens without a dialog. */
async function saveExported(manifestJson: string): Promise<string> {
  // `autoSave` marks this as an export's project, whose folder is derived from the exported path
  // instead of being asked for.
  const answer = await ask('save-project', { manifestJson, autoSave: true, exportedFilePath: pngPath });
  return (answer as { projectDir: string }).projectDir;
}

test('the picture of a project is never replaced by a finished one', async () => {
  createFiles({ 'One.lumarek/screenshot.png': png, 'Two.lumarek/screenshot.png': png });
  const [one, two] = ['One.lumarek', 'Two.lumarek'].map((name) => path.join(folder, name)) as [string, string];
  await createCaptureEditorWindow(path.join(one, 'screenshot.png'));
  // Covers a plain save, an export over the open project's picture and one over the picture of a
  // project that isn't open. The expected text is the part that both error messages share.
  for (const answer of [
    await ask('save-image', { pngData: flatPng }),
    await exportTo(path.join(one, 'screenshot.png')),
    await exportTo(path.join(two, 'screenshot.png')),
  ])
    expect(answer).toMatchObject({ ok: false, error: expect.stringContaining('keeps its picture without') });
  expect([pictureIn(one), pictureIn(two)]).toEqual([png, png]);
});

test('the project of an export over the screenshot has the picture of before it, and stays as it is', async () => {
  appState.preferences = { ...appState.preferences, recordingProjectFolder: path.join(folder, 'Lumarek') };
  await createCaptureEditorWindow(pngPath);
  // Before overwriting the file, the export keeps the old picture in `replacedByExport`. The
  // project saved next gets that one, since its layers would otherwise be drawn over a picture
  // that already shows them.
  await exportTo(pngPath);
  const projectDir = await saveExported('{"layers":1}');
  expect([pictureIn(projectDir), readFileSync(pngPath)]).toEqual([png, flatPng]);

  // Saves the flattened picture, which the editor shows now, as a project of its own.
  const otherDir = path.join(folder, 'Documents/other.lumarek');
  dialog.answers.push({ canceled: false, filePath: otherDir });
  expect(await ask('save-project', { manifestJson: '{"layers":0}' })).toMatchObject({ projectDir: otherDir });
  // An export to another file resets `replacedByExport` to null, so the project after it gets the
  // current picture, which is the flat one.
  await exportTo(path.join(folder, 'elsewhere.png'));
  const laterDir = await saveExported('{"layers":0}');
  expect([pictureIn(otherDir), pictureIn(laterDir)]).toEqual([flatPng, flatPng]);
  expect([pictureIn(projectDir), read(projectDir, 'manifest.json')]).toEqual([png, '{"layers":1}']);
});

test('a project gets what was edited since its save, until a Save makes the screenshot flat', async () => {
  await createCaptureEditorWindow(pngPath);
  const complete = (turn: number) => ask('complete-project', { manifestJson: JSON.stringify({ pngPath, turn }) });
  // Without a project there is nothing to complete, which counts as success.
  expect(await complete(0)).toEqual({ ok: true, projectDir: null });

  const projectDir = path.join(folder, 'Documents/a.lumarek');
  dialog.answers.push({ canceled: false, filePath: projectDir });
  await ask('save-project', { manifestJson: JSON.stringify({ pngPath, turn: 1 }) });
  // Exports a picture after the user has chosen a project, which the automatic project of the export must not replace.
  appState.preferences = { ...appState.preferences, recordingProjectFolder: path.join(folder, 'Lumarek') };
  // The user has chosen a project before, so this one is saved as a copy and `a.lumarek` stays the
  // project that `complete` writes to.
  await saveExported('{}');
  expect(await complete(2)).toEqual({ ok: true, projectDir });
  expect(read(projectDir, 'manifest.json')).toBe('{"pngPath":"screenshot.png","turn":2}');
  expect(getOpenCapture()?.data.pngPath).toBe(pngPath);

  // Flattening detaches the editor from its project. Completing then finds none, and the next save
  // has to ask for a path again, although `a.lumarek` still exists.
  await ask('save-image', { pngData: flatPng });
  expect(await complete(3)).toEqual({ ok: true, projectDir: null });
  dialog.answers.push({ canceled: true });
  expect(await ask('save-project', { manifestJson: '{"turn":4}' })).toEqual({ ok: false, cancelled: true });
  expect(read(projectDir, 'manifest.json')).toBe('{"pngPath":"screenshot.png","turn":2}');
  expect(pictureIn(projectDir)).toEqual(png);
});

// The columns are the fingerprint stored with the edits, the project's name at the time of the
// save and the manifest expected in it. The name `a` leaves the project where it is, and `b` moves
// it away.
test.each([
  ['gets the edits that the picture shows', fingerprintPng(flatPng), 'a', '{"pngPath":"screenshot.png","turn":2}'],
  [
    'gets no edits that were stored for another picture',
    fingerprintPng(png),
    'a',
    '{"pngPath":"screenshot.png","turn":1}',
  ],
  [
    "stays as it is if it was renamed, and doesn't stop the save",
    fingerprintPng(flatPng),
    'b',
    '{"pngPath":"screenshot.png","turn":1}',
  ],
])('a project whose screenshot is saved over its file %s', async (_, composedFingerprint, name, edits) => {
  await createCaptureEditorWindow(pngPath);
  const projectDir = path.join(folder, 'Documents/a.lumarek');
  dialog.answers.push({ canceled: false, filePath: projectDir });
  await ask('save-project', { manifestJson: JSON.stringify({ pngPath, turn: 1 }) });
  renameSync(projectDir, path.join(folder, `Documents/${name}.lumarek`));
  // Stores turn 2 with the screenshot only. Saving the picture brings it to the project if the
  // fingerprint matches the saved picture, and drops the fingerprint from the edits.
  await ask('save-manifest', { manifestJson: JSON.stringify({ pngPath, turn: 2, composedFingerprint }) });
  expect(await ask('save-image', { pngData: flatPng })).toEqual({ ok: true });
  expect(read(folder, `Documents/${name}.lumarek/manifest.json`)).toBe(edits);
  // The listing also shows that no new `a.lumarek` appeared after the renaming.
  expect([readFileSync(pngPath), readdirSync(path.join(folder, 'Documents'))]).toEqual([flatPng, [`${name}.lumarek`]]);
});

test('the project of an exported picture keeps what that shows, also when the screenshot is edited on', async () => {
  appState.preferences = { ...appState.preferences, recordingProjectFolder: path.join(folder, 'Lumarek') };
  await createCaptureEditorWindow(pngPath);
  await exportTo(path.join(folder, 'elsewhere.png'));
  const projectDir = await saveExported('{"turn":1}');
  // The project of an export isn't one that the user has chosen, so newer edits are not brought
  // there and the answer names no project.
  expect(await ask('complete-project', { manifestJson: '{"turn":2}' })).toEqual({ ok: true, projectDir: null });
  expect(read(projectDir, 'manifest.json')).toBe('{"turn":1}');
});

test('somebody else who has changed the project since is asked about only if there are edits to bring there', async () => {
  await createCaptureEditorWindow(pngPath);
  const projectDir = path.join(folder, 'Documents/a.lumarek');
  dialog.answers.push({ canceled: false, filePath: projectDir });
  await ask('save-project', { manifestJson: '{"turn":1}' });
  writeFileSync(path.join(projectDir, 'manifest.json'), '{"turn":"theirs"}');
  // Turn 1 equals what was saved last, so the request ends before the changed file matters and no
  // dialog answer is needed.
  expect(await ask('complete-project', { manifestJson: '{"turn":1}' })).toEqual({ ok: true, projectDir });
  // Chooses to keep the other edits, which makes the request count as cancelled.
  dialog.answers.push({ response: 1 });
  expect(await ask('complete-project', { manifestJson: '{"turn":2}' })).toEqual({ ok: false, cancelled: true });
  expect(read(projectDir, 'manifest.json')).toBe('{"turn":"theirs"}');
});

test('an export that replaces another screenshot leaves it none of the edits of that one', async () => {
  const filePath = path.join(folder, 'Desktop/other.png');
  // Asks for the manifest's path before the picture exists, only to learn where edits for that
  // path are stored.
  const { manifestPath } = await loadCaptureManifest(filePath);
  createFiles({ 'Desktop/other.png': png, [path.relative(folder, manifestPath)]: '{}' });
  await createCaptureEditorWindow(pngPath);
  dialog.answers.push({ canceled: false, filePath });
  await ask('export', { imageData: png, format: 'png' });
  // Edits are found by the picture's path, so those left behind would be applied to the new
  // picture.
  expect((await loadCaptureManifest(filePath)).manifest).toBeNull();
});

test('recovery follows a saved project, and goes back to the screenshot once that is flattened', async () => {
  await createCaptureEditorWindow(pngPath);
  const projectDir = path.join(folder, 'Desktop/a.lumarek');
  // Reads the second argument of the latest call, which describes the picture to reopen after a
  // crash.
  const recovered = () => vi.mocked(rebaseSessionOfPage).mock.lastCall?.[1];
  await ask('save-project', { manifestJson: '{}', projectDir });
  expect(recovered()).toMatchObject({ pngPath: path.join(projectDir, 'screenshot.png') });
  // The editor leaves the project here, so recovery must point to the flattened screenshot.
  // Otherwise a crash would reopen the project's older picture.
  await ask('save-image', { pngData: png });
  expect(recovered()).toMatchObject({ pngPath });
});
