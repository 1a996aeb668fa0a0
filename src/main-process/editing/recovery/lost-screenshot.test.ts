/*
 * Runs the screenshot editor's requests against doubled windows and dialogs, and checks which
 * edits survive a lost editor, a discard, a continuation or a conflicting change. A test opens a
 * picture or project, draws in it, and then either closes the editor or loses it. Every set of
 * edits carries a wallpaper file whose content is a short text, so reading that text back from
 * beside a manifest tells whose edits are stored there. The editor window and the open capture are
 * shared state, so the helpers act on whichever editor is open at that moment.
 */
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createDefaultAppPreferences } from '#contracts/application/preferences';
import { appState, appWindows } from '../../app-state';
import { getLocalFileUrl } from '../../local-file-url';
import { getTempAssetRoot } from '../../shell/files/managed-folders';
import { markTrustedWindow } from '../../shell/ipc/trusted-senders';
import { app, BrowserWindow, dialog, ipcMain } from '../../testing/electron-double';
import { makePicture } from '../../testing/pictures';
import { providePartialServices } from '../../testing/provide-partial-services';
import { temporaryFolder } from '../../testing/temporary-folder';
import { getOpenCapture, registerCaptureEditor } from '../capture-editor';
import { registerCaptureFileRequests } from '../capture-files/capture-file-requests';
import { getStoredWallpaper } from '../capture-files/stored-wallpaper';
import { loadCaptureManifest } from '../capture-manifests';
import { openScreenshot } from '../open-screenshot';
import { editorRecovery, registerRecoveryRequests } from './recovery-requests';
import { continueRecoverySession } from './reopen-editor';

const png = await makePicture(80, 60);
let folder: string;
let pngPath: string;
let projectDir: string;

registerCaptureEditor();
registerCaptureFileRequests();
registerRecoveryRequests();
providePartialServices({
  captureDock: { hideDockForEditor: () => {}, clearScreenForEditor: () => {}, stayBelowDialog: () => () => {} },
  cursorTracker: { isTracking: false },
  desktopWallpaper: { warmCurrentDesktopWallpaper: () => {} },
  editorRecovery,
  exports: { isBeingExported: () => false, isExportUnfinished: () => false, untilExported: async () => true },
  lifecycle: { cancelQuit: () => {} },
  shell: { ensureDockIcon: () => {} },
  receipts: { touchThumbnail: () => null, ownsFile: () => true },
  savedProjects: { record: () => {} },
});

/**
 * Looks the window up on every call, because each test opens and destroys several editors.
 */
const editor = () => appWindows.captureEditor as unknown as BrowserWindow;
const ask = (channel: string, payload: object) => ipcMain.request(editor().webContents, channel, [payload]);

/** Creates edits of a screenshot. The text identifies them and is the content of their wallpaper. */
function manifestOf(text: string) {
  // For 'lost', this writes the text "lost" to lost-desktop-wallpaper.png, and the settings point
  // to that file by URL.
  const picturePath = path.join(getTempAssetRoot(), `${text}-desktop-wallpaper.png`);
  writeFileSync(picturePath, text);
  const settings = { background: { wallpaperUploadUrl: getLocalFileUrl(picturePath) } };
  // Takes the path from the open capture, so an editor must be open when edits are created.
  return { pngPath: getOpenCapture()!.data.pngPath, settings };
}

/**
 * Finds the manifest that belongs to a picture and reads the wallpaper stored next to it. Null
 * means that the manifest names no stored wallpaper, so no drawn edits are left.
 */
async function readEdits(of: string): Promise<string | null> {
  const { manifest, manifestPath } = await loadCaptureManifest(of);
  const wallpaper = getStoredWallpaper(manifest);
  return wallpaper && readFileSync(path.join(path.dirname(manifestPath), wallpaper), 'utf8');
}

async function open(what = pngPath) {
  expect(await openScreenshot(what)).toBe(true);
  return begin();
}

/**
 * Binds the page of the open editor to a session, as checkpoints need its id. It is separate from
 * opening, because a continued session opens its editor without the helper above.
 */
async function begin() {
  const { sessionId } = (await ask('editor-recovery:begin', { kind: 'capture' })) as { sessionId: string };
  return {
    sessionId,
    // One drawing step stores the edits twice: in the manifest beside the picture or project, and
    // in the session's checkpoint. A discard therefore has to put the manifest back as well as
    // drop the checkpoint.
    async draw(text: string) {
      const manifest = manifestOf(text);
      const checkpointJson = JSON.stringify({ schemaVersion: 1, kind: 'capture', manifest });
      await ask('capture-editor:save-manifest', { manifestJson: JSON.stringify(manifest) });
      await ask('editor-recovery:checkpoint', { sessionId, checkpointJson });
    },
    save: () => ask('capture-editor:save-image', { pngData: png }),
    saveProject: (text: string, options = {}) =>
      ask('capture-editor:save-project', { manifestJson: JSON.stringify(manifestOf(text)), projectDir, ...options }),
  };
}

/** Simulates an application that was killed while an editor was open, and waits until the unsaved work is offered. */
async function loseEditor(): Promise<void> {
  // Ending the session as 'unasked' keeps its work for recovery, while 'agreed' gives it up. The
  // page id is read before the window is destroyed.
  editorRecovery.endSession(editor().webContents.id, 'unasked');
  editor().destroy();
  // The offer appears some time after the session ends, so this polls until it is there.
  await vi.waitFor(() => expect(editorRecovery.getLatestSummary()).not.toBeNull());
}

async function close(): Promise<void> {
  editorRecovery.endSession(editor().webContents.id, 'agreed');
  editor().destroy();
}

async function discard(): Promise<void> {
  // Fails if nothing is offered, so a test must lose an editor first.
  const { sessionId } = editorRecovery.getLatestSummary()!;
  await ipcMain.request(appWindows.dock!.webContents as never, 'editor-recovery:discard', [sessionId]);
  expect(editorRecovery.getLatestSummary()).toBeNull();
}

beforeEach(() => {
  folder = temporaryFolder();
  app.paths.userData = path.join(folder, 'data');
  appState.preferences = createDefaultAppPreferences(false);
  pngPath = path.join(folder, 'shot.png');
  projectDir = path.join(folder, 'Shot.lumarek');
  mkdirSync(path.join(folder, 'data/capture-manifests'), { recursive: true });
  writeFileSync(pngPath, png);
  mkdirSync(getTempAssetRoot(), { recursive: true });
  // Discards are requested from the dock's page, so each test needs a dock that is registered as a
  // window of the app.
  appWindows.dock = new BrowserWindow() as never;
  markTrustedWindow(appWindows.dock!, 'app');
});
afterEach(() => {
  // Ends sessions as agreed before destroying their windows, so that a test that leaves an editor
  // open passes no offer on to the next one.
  for (const window of BrowserWindow.getAllWindows()) {
    editorRecovery.endSession(window.webContents.id, 'agreed');
    window.destroy();
  }
  appWindows.dock = null;
});

type Opened = Awaited<ReturnType<typeof open>>;

// Each row gives a title, the work done before the final loss, and the texts expected afterwards
// beside the picture and in the project.
test.each<[string, (editor: Opened) => Promise<unknown>, string | null, string | null]>([
  ['leaves nothing of a first editing', ({ draw }) => draw('lost'), null, null],
  [
    'brings back what an earlier editor has left',
    async ({ draw }) => {
      // The first session ends by agreement, so 'earlier' is the state that the second session
      // found, and the discard returns to it instead of to nothing.
      await draw('earlier');
      await close();
      await (await open()).draw('lost');
    },
    'earlier',
    null,
  ],
  [
    'leaves what a Save has made pixels',
    async ({ draw, save }) => {
      // An explicit save moves the state to return to: 'saved' was drawn in the same session as
      // 'lost', yet it stays.
      await draw('saved');
      await save();
      await draw('lost');
    },
    'saved',
    null,
  ],
  [
    'leaves a saved project',
    async ({ draw, saveProject }) => {
      await saveProject('saved');
      await draw('lost');
      // Loses the work twice. The second editor opens the project and adds to the lost work, but a
      // discard must still go back to 'saved', not to 'lost'.
      await loseEditor();
      await (await open(path.join(projectDir, 'screenshot.png'))).draw('lost, too');
    },
    null,
    'saved',
  ],
  [
    'leaves the last save of a project that was opened as such',
    async ({ saveProject }) => {
      // Leaves 'older' as the state at opening, so the result shows that the later save in the
      // project counts, not what was opened.
      await saveProject('older');
      await close();
      const project = await open(path.join(projectDir, 'screenshot.png'));
      await project.saveProject('saved');
      await project.draw('lost');
    },
    null,
    'saved',
  ],
])('a discard %s', async (_, work, ofPicture, ofProject) => {
  await work(await open());
  await loseEditor();
  await discard();
  expect([await readEdits(pngPath), await readEdits(path.join(projectDir, 'screenshot.png'))]).toEqual([
    ofPicture,
    ofProject,
  ]);
});

test.each(['shot.png', 'Shot.lumarek/screenshot.png'])(
  'whoever opens %s takes up the lost work on it',
  async (name) => {
    const lost = await open();
    await lost.saveProject('saved');
    await lost.draw('lost');
    // Built while the editor is still open. The same text gives the same file and URL, so this
    // equals the manifest that was drawn.
    const lostManifest = manifestOf('lost');
    await loseEditor();

    // Two simultaneous requests for the same work must end in one editor.
    const [opened] = await Promise.all([openScreenshot(path.join(folder, name)), openScreenshot(pngPath)]);
    expect(opened).toBe(true);
    expect(getOpenCapture()).toMatchObject({ project: { dir: projectDir }, data: { manifest: lostManifest } });
    // The two windows are the dock and a single editor.
    expect(BrowserWindow.getAllWindows()).toHaveLength(2);
    expect(editorRecovery.getLatestSummary()).toBeNull();
    const { sessionId } = (await ask('editor-recovery:begin', { kind: 'capture' })) as { sessionId: string };
    // The same id shows that the lost session is continued, not copied into a new one.
    expect(sessionId).toBe(lost.sessionId);
  },
);

test('a discard leaves what another editor has done since to the picture of a project that was lost twice', async () => {
  const lost = await open();
  await lost.saveProject('saved');
  await lost.draw('lost');
  await loseEditor();
  // Continues in the project, so the second loss concerns the project alone and the picture is
  // free for other work.
  expect(await continueRecoverySession()).toBe(true);
  await (await begin()).draw('lost in the project');
  await loseEditor();

  // This editor works on the picture and closes normally. The discard that follows may reset only
  // the project, so 'newer' has to stay.
  await (await open()).draw('newer');
  await close();
  await discard();
  expect([await readEdits(pngPath), await readEdits(path.join(projectDir, 'screenshot.png'))]).toEqual([
    'newer',
    'saved',
  ]);
});

test('lost work that follows an export is continued in the screenshot, not in the project of the export', async () => {
  const { draw, saveProject } = await open();
  // With `autoSave`, the project is only a by-product of an export. The editor stays with the
  // screenshot, so 'lost' and 'continued' go there and the project keeps 'exported'.
  await saveProject('exported', { autoSave: true });
  await draw('lost');
  await loseEditor();
  expect(await continueRecoverySession()).toBe(true);
  await (await begin()).draw('continued');
  await close();
  expect([await readEdits(pngPath), await readEdits(path.join(projectDir, 'screenshot.png'))]).toEqual([
    'continued',
    'exported',
  ]);
});

test('a project that is moved while it is edited does not come into being again, and the user hears of it', async () => {
  await (await open()).saveProject('saved');
  await close();
  const { draw } = await open(path.join(projectDir, 'screenshot.png'));
  await draw('lost');
  const movedDir = path.join(folder, 'Moved.lumarek');
  // The folder disappears under the open editor. A save that simply created missing folders would
  // bring a second project into being at the old path.
  renameSync(projectDir, movedDir);
  const missing = `"${projectDir}" can't be found on the disk any more.`;
  expect(await ask('capture-editor:save-manifest', { manifestJson: '{}' })).toEqual({ ok: false, error: missing });

  await loseEditor();
  dialog.answers.push({ response: 0 });
  expect(await continueRecoverySession()).toBe(false);
  expect(dialog.shown.at(-1)?.message).toBe(missing);
  await discard();
  expect(existsSync(projectDir)).toBe(false);
  // 'lost' was already in the manifest when the folder moved, and the discard can't reach the new
  // place to put 'saved' back.
  expect(await readEdits(path.join(movedDir, 'screenshot.png'))).toBe('lost');
});

/** Simulates a sync that brings newer edits from another Mac. */
const saveElsewhere = (text: string) => writeFileSync(path.join(projectDir, 'manifest.json'), JSON.stringify({ text }));
/**
 * Only the simulated sync writes a top-level `text`. A manifest from the editor has none and
 * therefore reads as 'own'.
 */
const readProject = () => JSON.parse(readFileSync(path.join(projectDir, 'manifest.json'), 'utf8')).text ?? 'own';
const SAVE_ANYWAY = { response: 0 };
const CANCEL = { response: 1 };

test('newer work in a synced project is replaced only after a question, which an autosave asks once', async () => {
  await (await open()).saveProject('first');
  await close();
  const { draw, saveProject } = await open(path.join(projectDir, 'screenshot.png'));
  await draw('own');
  // A second save in a row must not mistake the editor's own first one for a foreign change.
  await draw('own, too');
  saveElsewhere('newer');
  // Counts the dialogs so far, so that the comparison below covers only those of the two
  // autosaves. It expects exactly one.
  const shownBefore = dialog.shown.length;
  dialog.answers.push(CANCEL);
  await draw('not saved');
  await draw('not saved either');
  expect(dialog.shown.slice(shownBefore)).toMatchObject([
    { message: '"Shot.lumarek" was changed elsewhere while you had it open.' },
  ]);
  // An explicit save asks again, although the autosave has already been refused.
  dialog.answers.push(CANCEL);
  expect(await saveProject('cancelled')).toEqual({ ok: false, cancelled: true });
  expect(readProject()).toBe('newer');

  // Simulates a crash, after which the next editor must also detect the newer edits.
  await loseEditor();
  await open(path.join(projectDir, 'screenshot.png'));
  dialog.answers.push(CANCEL);
  await ask('capture-editor:save-manifest', { manifestJson: '{}' });
  expect(readProject()).toBe('newer');
  dialog.answers.push(SAVE_ANYWAY);
  expect(await saveProject('saved')).toMatchObject({ ok: true });
  // Once the user has agreed to replace the newer work, drawing goes on without another question.
  await draw('drawn after it');
  expect(readProject()).toBe('own');
});

// Each row is a way of putting back earlier edits, here 'first', which must not happen once the
// manifest holds someone else's work.
test.each<[string, (editor: Opened) => Promise<unknown>]>([
  ['a discard of lost work', () => loseEditor().then(discard)],
  [
    'Save As',
    () => {
      dialog.answers.push({ canceled: false, filePath: path.join(folder, 'Other.lumarek') });
      return ask('capture-editor:save-project', { manifestJson: '{}', saveAs: true });
    },
  ],
  ['closing without the changes', () => ask('capture-editor:save-manifest', { manifestJson: '{}', reason: 'discard' })],
])('%s puts no older edits over newer work in a synced project', async (_, putBack) => {
  await (await open()).saveProject('first');
  await close();
  // This local `editor` hides the helper of that name only inside the callback. The requests in
  // the rows above still use the helper.
  const editor = await open(path.join(projectDir, 'screenshot.png'));
  await editor.draw('own');
  saveElsewhere('newer');
  await putBack(editor);
  expect(readProject()).toBe('newer');
});

test('no other screenshot replaces a picture or a project with lost work, which would be laid over it', async () => {
  const lost = await open();
  await lost.saveProject('saved');
  await lost.draw('lost');
  await loseEditor();
  const otherPath = path.join(folder, 'other.png');
  writeFileSync(otherPath, png);
  await open(otherPath);

  for (const [channel, filePath] of [
    ['capture-editor:export', pngPath],
    ['capture-editor:save-project', projectDir],
  ] as const) {
    // The first answer picks the target in the save dialog, the second answers the question that
    // follows.
    dialog.answers.push({ canceled: false, filePath }, { response: 0 });
    const payload = { imageData: Buffer.from('other'), manifestJson: '{}', saveAs: true };
    expect(await ask(channel, payload)).toEqual({ ok: false, cancelled: true });
    expect(dialog.shown.at(-1)?.message).toBe(`"${path.basename(filePath)}" has unsaved changes.`);
  }
  // Compares the bytes, because a refused export must not have touched the picture.
  expect(readFileSync(pngPath).equals(png)).toBe(true);
  expect(await readEdits(path.join(projectDir, 'screenshot.png'))).toBe('saved');
});

test('a project is in use by its editor until that closes or its picture becomes flat', async () => {
  const { save, saveProject } = await open();
  const findUse = () => editorRecovery.findUseOfPath(projectDir);
  await saveProject('saved');
  expect(await findUse()).toBe('open');
  // Saving a flat picture ends the editor's tie to the project, although the editor stays open.
  await save();
  expect(await findUse()).toBeNull();
  await saveProject('saved again');
  expect(await findUse()).toBe('open');
  await close();
  expect(await findUse()).toBeNull();
});
