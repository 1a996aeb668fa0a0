/*
 * Runs project saves on real files in a temporary folder, with doubles for Electron and for the
 * services that a save asks. Most tests stage assets or create a source, save through the helpers
 * and then compare what is left on disk. The variables below are shared: the helpers read the
 * current project from them, and the service doubles read from them what exports, sessions and
 * other editors still need. A test therefore changes a variable to change the conditions of its
 * next save.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { holdMedia, isBeingExported } from '../../export/media-in-use';
import { ensureRecordingsTempDir } from '../../shell/files/managed-folders';
import { registerManagedRoot } from '../../shell/files/managed-paths';
import { app, dialog } from '../../testing/electron-double';
import { providePartialServices } from '../../testing/provide-partial-services';
import { temporaryFolder } from '../../testing/temporary-folder';
import { registerProjectRoots } from '../project-paths';
import { createEditorWindow } from '../recording-editor';
import { editorRecoveryByPage } from '../recovery/page-sessions';
import { editorRecoveryManager } from '../recovery/recovery-manager';
import { editorRecovery } from '../recovery/recovery-requests';
import { abortProjectSave, saveProject, saveProjectAsset } from './save-project';
import { sweepProjectSaveStaging } from './save-staging';

const PAGE_ID = 7;
let folder: string;
let projectDir: string;
let leasedPaths: Set<string>;
let neededElsewhere: string | null;
/**
 * The setup before each test doesn't reset this, so a test that sets it must clear it again.
 */
let isPreparing = false;

providePartialServices({
  account: { hasVerifiedActiveSession: () => false },
  captureDock: { hideDockForEditor: () => {}, stayBelowDialog: () => () => {} },
  cursorTracker: { isTracking: false },
  desktopWallpaper: { warmCurrentDesktopWallpaper: () => {} },
  editorRecovery: {
    // Reads the variable at each call, because each test gets a new set.
    getLeasedPaths: () => leasedPaths,
    endSession: () => false,
    isNeededByOthers: async (_pageId, entry) => entry === neededElsewhere,
  },
  exports: { isBeingExported, isExportPreparedByPage: (pageId) => isPreparing && pageId === PAGE_ID },
  savedProjects: { record: () => {} },
});

const at = (name: string) => path.join(folder, name);
/**
 * The content defaults to the file's own name, so a bundle shows which source a file came from
 * even after the save has renamed it.
 */
function createFile(name: string, content = path.basename(name)): string {
  mkdirSync(path.dirname(at(name)), { recursive: true });
  writeFileSync(at(name), content);
  return at(name);
}
/**
 * Files in this folder count as our own temporary ones: a save may read them and deletes them
 * afterwards unless something still needs them.
 */
const createRecordingFile = (name: string) => createFile(`data/unsaved-work/lumarek-recordings/${name}`);

const sendAsset = (filename: string, text: string) =>
  saveProjectAsset(PAGE_ID, { projectDir, filename, data: new TextEncoder().encode(text).buffer });
/**
 * The version comes before the document's fields, so a test can override it. The assertion is for
 * the types only: a save that the user declines still returns null here.
 */
const save = async (document: object, request = {}) =>
  (await saveProject(PAGE_ID, { projectDir, projectJson: JSON.stringify({ version: 1, ...document }), ...request }))!;
/**
 * The document names the file as the operation's dest does, and the save replaces that name by the
 * stored one. A source that is already in the project's assets folder is not copied again and
 * keeps its stored name.
 */
const saveVideo = (src: string, document = {}, request = {}) =>
  save(
    { videoSourceFilenames: ['video-0.mp4'], ...document },
    { videoSourceOps: [{ src, dest: 'video-0.mp4' }], ...request },
  );

/** Returns the content of each file in the project by its path. */
const readBundle = () =>
  Object.fromEntries(
    readdirSync(projectDir, { recursive: true, withFileTypes: true })
      .filter((entry) => entry.isFile())
      .map(({ parentPath, name }) => path.join(parentPath, name))
      .map((file) => [path.relative(projectDir, file), readFileSync(file, 'utf8')]),
  );

beforeEach(async () => {
  folder = temporaryFolder();
  projectDir = at('Walk.lumarek');
  leasedPaths = new Set();
  neededElsewhere = null;
  // Must be set before the recordings folder is made, which lies below it.
  app.paths.userData = at('data');
  mkdirSync(at('data'));
  // A save reads sources only from registered folders, so without these steps each source would be
  // refused.
  await Promise.all([ensureRecordingsTempDir(), registerProjectRoots(projectDir)]);
});

test('what was saved elsewhere since the page has read the project is replaced only after a question', async () => {
  // The first save finds no project file and thus no save time to compare. The second finds
  // Monday, which the page knows, so neither asks.
  await save({ savedAt: 'Monday' });
  const shownBefore = dialog.shown.length;
  await save({ savedAt: 'Tuesday' }, { knownSavedAt: 'Monday' });
  expect(dialog.shown).toHaveLength(shownBefore);

  const [saveAnyway, cancel] = [{ response: 0 }, { response: 1 }];
  dialog.answers.push(cancel, saveAnyway);
  // Passes no known save time, so this save asks nothing and leaves both answers for the two saves
  // below.
  await saveVideo(createRecordingFile('newer.mp4'), { savedAt: 'Wednesday' });
  const newer = readBundle();
  // The file says Wednesday but the page knows Tuesday, so the question comes. Declining returns
  // null before anything is staged or written.
  expect(await save({ savedAt: 'Thursday' }, { knownSavedAt: 'Tuesday' })).toBeNull();
  expect(readBundle()).toEqual(newer);
  expect(await save({ savedAt: 'Thursday' }, { knownSavedAt: 'Tuesday' })).toMatchObject({ success: true });
  expect(dialog.shown.at(-1)?.message).toBe('"Walk.lumarek" was changed elsewhere while you had it open.');
});

test('a save right before a crash is still known as the own one', async () => {
  const sessionId = await editorRecoveryManager.createSession({ kind: 'recording', title: '', launchPayload: '{}' });
  // Gives the page a recovery session, which is where its own save times are kept.
  editorRecoveryByPage.set(PAGE_ID, { sessionId, kind: 'recording', generation: null });
  onTestFinished(() => void editorRecoveryByPage.delete(PAGE_ID));
  await save({ savedAt: 'Monday' });
  await save({ savedAt: 'Tuesday' }, { knownSavedAt: 'Monday' });
  const shownBefore = dialog.shown.length;
  // Saves from a page that was restored from older unsaved work and therefore knows an old save time.
  expect(await save({ savedAt: 'Wednesday' }, { knownSavedAt: 'Monday' })).toMatchObject({ success: true });
  // Simulates a crash before the save has replaced the file.
  const replaced = readFileSync(path.join(projectDir, 'project.json'));
  await save({ savedAt: 'Thursday' }, { knownSavedAt: 'Monday' });
  // The Friday save now finds Wednesday in the file while the page knows Monday. Wednesday is
  // among the page's own times, so no question comes.
  writeFileSync(path.join(projectDir, 'project.json'), replaced);
  expect(await save({ savedAt: 'Friday' }, { knownSavedAt: 'Monday' })).toMatchObject({ success: true });
  // Crashes the page while its save is running. Another page then continues the work.
  const lastSave = save({ savedAt: 'Saturday' }, { knownSavedAt: 'Friday' });
  // The save above is not awaited yet, so the session ends while it is under way. This is the real
  // recovery module and not the double in the services.
  editorRecovery.endSession(PAGE_ID, 'unasked');
  await lastSave;
  // Continues the same session in a fresh entry. The file now says Saturday, and the page with its
  // known Friday must still be taken for its author.
  editorRecoveryByPage.set(PAGE_ID, { sessionId, kind: 'recording', generation: null });
  expect(await save({ savedAt: 'Sunday' }, { knownSavedAt: 'Friday' })).toMatchObject({ success: true });
  expect(dialog.shown).toHaveLength(shownBefore);
});

test('a save that a crashed page has left waiting never replaces that of the reopened editor', async () => {
  createFile('Walk.lumarek/project.json', JSON.stringify({ savedAt: 'January' }));
  let saveAnyway = () => {};
  // Keeps the question open until the test calls saveAnyway. The promise runs its callback at
  // once, so the placeholder is replaced before anyone can call it.
  dialog.answers.push(new Promise((resolve) => (saveAnyway = () => resolve({ response: 0 }))));
  const shownBefore = dialog.shown.length;
  const lastSave = save({ savedAt: 'February' }, { knownSavedAt: 'December' });
  // Makes sure that the first save has started and stands at its question before the second
  // begins. The order of the start times decides which one is dropped.
  await vi.waitFor(() => expect(dialog.shown.length).toBeGreaterThan(shownBefore));
  // Knows January, which is what the file says, so it commits without a question and records its
  // later start time.
  await saveVideo(createRecordingFile('screen.mp4'), { savedAt: 'March' }, { knownSavedAt: 'January' });
  const newer = readBundle();
  saveAnyway();
  // The user has agreed to replace the file, but the commit compares start times again and gives
  // up, because the project now contains a save that began later.
  await expect(lastSave).rejects.toThrow('contains a later save');
  expect(readBundle()).toEqual(newer);
});

test('a bundle holds exactly the files that its document names, and a caption is no file name', async () => {
  await sendAsset('wallpaper', 'sky');
  await sendAsset('unused.png', 'nothing');
  // The caption equals the requested name of the video on purpose: the save must rename the one
  // and leave the other alone.
  const first = await saveVideo(createRecordingFile('screen.mp4'), {
    wallpaperFilename: 'wallpaper',
    text: 'video-0.mp4',
  });
  const { 'project.json': text, ...assets } = readBundle();
  const { videoSourceFilenames, wallpaperFilename, text: caption } = JSON.parse(text!);
  expect(caption).toBe('video-0.mp4');
  // The stored name carries the prefix of its save, and the document must name the file with it.
  expect(wallpaperFilename).toMatch(/^g-[0-9a-f]{8}-[0-9a-f]{3}-wallpaper$/);
  // The file unused.png was staged too, but no field names it, so the commit deletes it from the
  // assets folder.
  expect(assets).toEqual({
    [`assets/${videoSourceFilenames[0]}`]: 'screen.mp4',
    [`assets/${wallpaperFilename}`]: 'sky',
  });

  // Saves without the wallpaper. Undo may need the file again, so it must be moved out of the project instead of being
  // deleted.
  const wallpaperPath = first.assetPathsByDest.wallpaper!;
  const second = await saveVideo(first.videoSourcePaths[0]!, {}, { retainedPaths: [wallpaperPath] });
  expect(second.videoSourcePaths).toEqual(first.videoSourcePaths);
  expect(readdirSync(path.join(projectDir, 'assets'))).toEqual(videoSourceFilenames);
  expect(readFileSync(second.movedPaths[wallpaperPath]!, 'utf8')).toBe('sky');
  // The hidden staging folder must be gone as well.
  expect(readdirSync(projectDir)).toEqual(['assets', 'project.json']);
});

test('a project that is saved under another name can still undo what it took from the old one', async () => {
  await sendAsset('voice.m4a', 'voice');
  await sendAsset('logo.png', 'logo');
  const old = await saveVideo(createRecordingFile('screen.mp4'), { audioUrl: 'voice.m4a', src: 'logo.png' });
  const [voicePath, logoPath] = [old.assetPathsByDest['voice.m4a']!, old.assetPathsByDest['logo.png']!];

  projectDir = at('Copy.lumarek');
  await registerProjectRoots(projectDir);
  const assetFileOps = [{ src: logoPath, dest: 'logo.png' }];
  // Of the three retained files only the voice needs a copy. The logo is saved into the new
  // project by its operation, and the key lies in a folder that pages may not read, which is
  // skipped without an error.
  const request = { assetFileOps, retainedPaths: [voicePath, logoPath, createFile('secret.lumarek/assets/key.txt')] };
  const { movedPaths } = await saveVideo(old.videoSourcePaths[0]!, { src: 'logo.png' }, request);
  expect(Object.keys(movedPaths)).toEqual([voicePath]);
  // Proves that the copy doesn't depend on the old project.
  rmSync(at('Walk.lumarek'), { recursive: true });
  expect(readFileSync(movedPaths[voicePath]!, 'utf8')).toBe('voice');
});

test('without room for what only Undo needs, that stays where it is and the project can still be saved', async () => {
  await sendAsset('voice.m4a', 'voice');
  const old = await saveVideo(createRecordingFile('screen.mp4'), { audioUrl: 'voice.m4a' });
  const voicePath = old.assetPathsByDest['voice.m4a']!;
  const request = { retainedPaths: [voicePath] };
  // A file in the place of the folder makes each copy for Undo fail, much like a full disk.
  createFile('data/unsaved-work/lumarek-export-assets', 'No folder can be made here.');
  // Saves first into the project that holds the voice, where the failed copy must keep it from
  // being deleted, and then into another, which must not touch the old one.
  for (const name of ['Walk.lumarek', 'Copy.lumarek']) {
    projectDir = at(name);
    await registerProjectRoots(projectDir);
    expect(await saveVideo(old.videoSourcePaths[0]!, {}, request)).toMatchObject({ success: true, movedPaths: {} });
    expect(readFileSync(voicePath, 'utf8')).toBe('voice');
  }
  projectDir = at('Walk.lumarek');
  // Retains nothing this time, so the voice is no longer spared.
  await saveVideo(old.videoSourcePaths[0]!);
  expect(existsSync(voicePath)).toBe(false);
});

test('a picture that an export still reads, or will read, outlasts the save that drops it', async () => {
  await sendAsset('logo.png', 'logo');
  const { videoSourcePaths, assetPathsByDest } = await saveVideo(createRecordingFile('screen.mp4'), {
    src: 'logo.png',
  });
  const logoPath = assetPathsByDest['logo.png']!;
  // While the page prepares an export, it isn't known which files that will read, so the save
  // deletes no old file at all.
  isPreparing = true;
  await saveVideo(videoSourcePaths[0]!);
  expect(existsSync(logoPath)).toBe(true);
  isPreparing = false;
  // A running export protects just the files it holds, here the logo.
  const release = holdMedia({ entries: [{ durableSource: logoPath }] });
  await saveVideo(videoSourcePaths[0]!);
  expect(existsSync(logoPath)).toBe(true);
  release(true);
  // Each save goes through the whole assets folder, so this one also deletes what earlier saves
  // had to leave.
  await saveVideo(videoSourcePaths[0]!);
  expect(existsSync(logoPath)).toBe(false);
});

test('a save deletes nothing that another editor of the project shows, or that lost work on it may need', async () => {
  await sendAsset('logo.png', 'logo');
  const { videoSourcePaths, assetPathsByDest } = await saveVideo(createRecordingFile('screen.mp4'), {
    src: 'logo.png',
  });
  // Another window on the same project may show files that the saved document no longer names.
  const other = createEditorWindow(JSON.stringify({ projectDir }));
  await saveVideo(videoSourcePaths[0]!);
  expect(existsSync(assetPathsByDest['logo.png']!)).toBe(true);
  other.destroy();
  neededElsewhere = projectDir;
  await saveVideo(videoSourcePaths[0]!);
  expect(existsSync(assetPathsByDest['logo.png']!)).toBe(true);
  neededElsewhere = null;
  await saveVideo(videoSourcePaths[0]!);
  expect(existsSync(assetPathsByDest['logo.png']!)).toBe(false);
});

test('of its sources a save deletes only our own temporary ones that no page, session or export needs', async () => {
  // The cast tells the compiler that there are exactly three paths, which it can't derive from
  // map.
  const [free, leased, copied] = ['free.mp4', 'leased.mp4', 'copied.mp4'].map(createRecordingFile) as [
    string,
    string,
    string,
  ];
  const [exported, theirs] = [createRecordingFile('exported.mp4'), createFile('tmp/downloads/theirs.mp4')];
  // Makes the download readable for a save, but not one of our own temporary files.
  await registerManagedRoot(at('tmp/downloads'));
  leasedPaths.add(leased);
  const release = holdMedia({ entries: [{ durableSource: exported }] });
  for (const source of [free, leased, exported, theirs]) await saveVideo(source);
  // A save of a copy leaves its sources alone, because the page goes on working with them.
  await saveVideo(copied, {}, { isCopy: true });
  // Released only after the last save, so the export holds its file during all of them.
  release(true);
  expect([free, leased, exported, theirs, copied].filter(existsSync)).toEqual([leased, exported, theirs, copied]);
});

// Each row gives the title, the attempt and a part of the expected error. The attempts are
// functions, because the folder they use exists only once the setup has run.
test.each<[string, () => Promise<unknown>, string]>([
  ['a newer document', () => save({ version: 2 }), 'Invalid project manifest.'],
  ['a source that is gone', () => saveVideo(`${createRecordingFile('screen.mp4')}.gone`), 'ENOENT'],
  ['a source that pages may not read', () => saveVideo(createFile('tmp/secret.mp4')), 'outside managed readable roots'],
  ['an asset that leads out', () => sendAsset('../project.json', '{}'), 'single workdir-relative file name'],
  [
    'a document that cannot be written',
    () => {
      // The save removes an old temporary file first, and rm refuses a folder unless it is
      // recursive. By then the new video is already in the assets folder, so the failed save has
      // to take it out again.
      mkdirSync(path.join(projectDir, 'project.json.tmp'));
      return saveVideo(createRecordingFile('other.mp4'));
    },
    'project.json.tmp',
  ],
])('%s fails the save and leaves the old bundle', async (_, attempt, reason) => {
  await saveVideo(createRecordingFile('first.mp4'));
  const before = readBundle();
  await sendAsset('wallpaper.png', 'sky');
  await expect(attempt()).rejects.toThrow(reason);
  // The wallpaper still waits in the staging folder, which lies in the project, and would
  // otherwise show up in the comparison.
  await abortProjectSave(PAGE_ID, projectDir);
  expect(readBundle()).toEqual(before);
});

test('a save neither hides a screenshot project nor cleans up where a linked assets folder leads', async () => {
  createFile('Walk.lumarek/screenshot.png');
  await expect(save({})).rejects.toThrow('holds a screenshot project');

  projectDir = at('Foreign.lumarek');
  await registerProjectRoots(projectDir);
  mkdirSync(projectDir, { recursive: true });
  const precious = createFile('documents/thesis.txt');
  // Through the link, the thesis would look like an asset that the document doesn't name, which a
  // save deletes. The save must fail before it gets that far.
  symlinkSync(at('documents'), path.join(projectDir, 'assets'));
  await expect(save({})).rejects.toThrow('is a link');
  expect(existsSync(precious)).toBe(true);
});

test('the next start clears what a killed save has left, and nothing else that the registry names', async () => {
  await saveVideo(createRecordingFile('screen.mp4'));
  // Has no prefix of a save in its name, so the cleanup must leave it although the document
  // doesn't name it.
  createFile('Walk.lumarek/assets/notes.txt');
  const before = readBundle();
  await sendAsset('wallpaper.png', 'sky');
  // Looks like a file that a save had moved into the assets folder before it was killed, with the
  // document still the old one.
  createFile('Walk.lumarek/assets/g-01234567-89a-video-0.mp4');
  const neverSaved = at('New.lumarek');
  await registerProjectRoots(neverSaved);
  // Creates a project folder that holds nothing but staged files. The cleanup must remove the
  // folder itself too.
  await saveProjectAsset(PAGE_ID, { projectDir: neverSaved, filename: 'sky.png', data: new ArrayBuffer(1) });
  const registry = at('data/project-save-staging.json');
  const precious = createFile('documents/.save-staging-1/thesis.txt');
  // Adds entries that the cleanup must not follow: a project itself, a folder outside any project
  // that is merely named like a staging folder, and a number.
  const entries = [...JSON.parse(readFileSync(registry, 'utf8')), projectDir, path.dirname(precious), 3];
  writeFileSync(registry, JSON.stringify(entries));

  await sweepProjectSaveStaging();
  expect(readBundle()).toEqual(before);
  expect([existsSync(precious), existsSync(neverSaved)]).toEqual([true, false]);
  // The foreign entries are dropped from the registry too, so the next start doesn't meet them
  // again.
  expect(readFileSync(registry, 'utf8')).toBe('[]');
});
