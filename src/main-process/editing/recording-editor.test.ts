/*
 * Drives the recording editors through the same IPC channels as their pages, with Electron
 * replaced by a double and files in a temporary folder. A test usually opens an editor with a
 * payload, lets its page collect the launch data, and then reloads, closes or crashes it to see
 * which editor and which unsaved work come next. The request handlers are registered once for the
 * whole run, while the folder and the list of noted calls are new for each test. Launches and
 * recovery sessions live in module state, so windows must be destroyed after a test for their
 * launches to go.
 */
import { existsSync, mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { appState, appWindows } from '../app-state';
import { registerManagedRoot } from '../shell/files/managed-paths';
import { markTrustedWindow } from '../shell/ipc/trusted-senders';
import { app, BrowserWindow, dialog, ipcMain } from '../testing/electron-double';
import { providePartialServices } from '../testing/provide-partial-services';
import { temporaryFolder } from '../testing/temporary-folder';
import { makeVideo } from '../testing/videos';
import { editFinishedFile } from './open-from-library';
import { registerOpenRecording } from './open-recording';
import { openProjectBundle } from './project-bundle';
import { createEditorWindow, getRecordingLaunch, registerRecordingEditor } from './recording-editor';
import { normalizePendingEditorData } from './recording-launch-data';
import { editorRecoveryByPage } from './recovery/page-sessions';
import { editorRecoveryManager } from './recovery/recovery-manager';
import { editorRecovery, registerRecoveryRequests } from './recovery/recovery-requests';
import { continueRecoverySession } from './recovery/reopen-editor';

let folder: string;
/**
 * Service calls in the order in which they were made. Only functions built with `note` show up
 * here, so an exact comparison also proves that no other noted call was made.
 */
let calls: string[];
/**
 * Reads `calls` when the returned function runs, not when it is built. That is why the services
 * below can be provided once, although `beforeEach` assigns a new array.
 */
const note = (call: string) => () => void calls.push(call);

registerRecordingEditor();
registerOpenRecording();
registerRecoveryRequests();
// The account counts as signed in throughout, so whether the dock returns depends only on a quit
// and on the editors left. `endSession` does nothing for code that goes through the services;
// tests that need a session to end call the imported `editorRecovery` directly.
providePartialServices({
  account: { hasVerifiedActiveSession: () => true },
  captureDock: {
    // Isn't noted, so that hiding the dock doesn't disturb the exact comparisons of `calls`.
    hideDockForEditor: () => {},
    clearScreenForEditor: note('clear screen'),
    showDefaultDockViewForActivation: note('show dock'),
  },
  desktopWallpaper: { warmCurrentDesktopWallpaper: () => {} },
  editorRecovery: { ...editorRecovery, endSession: () => false },
  exports: { isBeingExported: () => false, untilExported: async () => true },
  lifecycle: { cancelQuit: () => {}, continueQuit: () => {} },
  recordingsFolder: { forgetCursorJournal: async (videoPath) => note(`forget journal of ${videoPath}`)() },
  savedProjects: { record: () => {} },
  shell: { ensureDockIcon: () => {} },
});

/**
 * Works only inside a test or hook, because `folder` is unset while the tables of `test.each` are
 * built.
 */
const at = (name: string) => path.join(folder, name);
const newestEditor = () => BrowserWindow.getAllWindows().at(-1)!;
const request = (editor: BrowserWindow, channel: string, ...args: unknown[]) =>
  ipcMain.request(editor.webContents, channel, args);
/**
 * Opening is synchronous, so the newest window is the one just created. It is taken from the
 * double because tests need members such as `emit` and `sent`.
 */
const open = (payload: object) => {
  createEditorWindow(JSON.stringify(payload));
  return newestEditor();
};
/**
 * A page with nothing to open gets null, which becomes the text "null" and is parsed back to null.
 * Each call uses up the launch until the page navigates again.
 */
const collect = async (editor: BrowserWindow) =>
  JSON.parse(String(await request(editor, 'consume-pending-editor-data')));

beforeEach(async () => {
  folder = temporaryFolder();
  calls = [];
  // Must be set before a test opens something, since copies of videos and recovery data are stored
  // under this path.
  app.paths.userData = folder;
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  mkdirSync(at('recordings'));
  mkdirSync(at('elsewhere'));
  // Only `recordings` is registered. `elsewhere` holds files with the same names, so a different
  // result for the two comes from the folder and not from the file.
  await registerManagedRoot(at('recordings'));
  for (const name of ['screen.mp4', 'more.mp4', 'camera.mp4', 'cursor.json', 'strokes.json']) {
    // Each file contains just its own name as text. Tests that depend on the sound of a video have
    // to write a real one.
    writeFileSync(at(`recordings/${name}`), name);
    writeFileSync(at(`elsewhere/${name}`), name);
  }
});
afterEach(() => {
  // Closing a window also removes its entry from the launch map, which would otherwise survive
  // into the next test.
  for (const window of BrowserWindow.getAllWindows()) window.destroy();
  appState.isAppQuitting = false;
  vi.restoreAllMocks();
});

const normalize = async (payload: object) =>
  JSON.parse(String(await normalizePendingEditorData(JSON.stringify(payload))));

test('what the dock has recorded names the same files when it is opened again', async () => {
  const opened = await normalize({
    videoPath: at('recordings/screen.mp4'),
    cursorPath: at('recordings/cursor.json'),
    annotationPath: at('recordings/gone.json'),
    cameraPath: at('recordings/camera.mp4'),
    cameraStartOffsetSeconds: -0.42,
    cameraPauseShiftsSeconds: [0.01, 'x', -0.02],
    hasMicAudio: 1,
    recordingResolution: '4k',
    displayDimensions: { width: 1439.6, height: 899.5 },
    initialFrameStyle: { padding: -4, shadow: 3 },
    cursorData: 'old',
  });
  // The paths come back under new names. The missing annotation file becomes null, 'x' is dropped
  // from the pause shifts, 1439.6 × 899.5 is rounded to 1440 × 900, a padding of -4 is raised to
  // 0, and `shadow` and `cursorData` disappear.
  expect(opened).toEqual({
    videoFilePath: at('recordings/screen.mp4'),
    cursorDataPath: at('recordings/cursor.json'),
    annotationDataPath: null,
    cameraFilePath: at('recordings/camera.mp4'),
    cameraStartOffsetSeconds: -0.42,
    cameraPauseShiftsSeconds: [0.01, -0.02],
    hasMicAudio: true,
    recordingResolution: '4k',
    displayDimensions: { width: 1440, height: 900 },
    initialFrameStyle: { padding: 0 },
  });
  // A launch stores its normalized payload and normalizes it again after a reload, so a second
  // pass must change nothing.
  expect(await normalize(opened)).toEqual(opened);
});

test('several parts stay in order, and what makes no sense is left out', async () => {
  const videoPaths = [at('recordings/screen.mp4'), at('recordings/more.mp4')];
  const opened = await normalize({
    videoPaths,
    cameraStartOffsetSeconds: 1,
    recordingResolution: '8k',
    displayDimensions: { width: 0, height: 900 },
    initialFrameStyle: {},
  });
  // The list of parts appears only when there are several, and its first entry is also the main
  // video. A width of 0 drops both dimensions, and the offset of 1 doesn't survive without a
  // camera video.
  expect(opened).toEqual({
    videoFilePath: videoPaths[0],
    videoFilePaths: videoPaths,
    cursorDataPath: null,
    annotationDataPath: null,
    cameraFilePath: null,
    hasMicAudio: false,
  });
});

test('a recording opens without a camera video that is gone', async () => {
  const videoPath = at('recordings/screen.mp4');
  const opened = await normalize({ videoPath, cameraPath: at('recordings/gone.mp4') });
  // A missing camera costs only the camera, whereas a missing main video makes the whole payload
  // null.
  expect(opened).toMatchObject({ videoFilePath: videoPath, cameraFilePath: null });
});

test.each([
  ['talk.mp4', 'mp4', true],
  ['mute.mp4', 'mp4', false],
  ['talk.mov', 'mov', true],
  ['talk.webm', 'webm', true],
  ['mute.webm', 'webm', false],
] as const)(
  '%s from elsewhere is opened as a copy, and heard if it has sound',
  async (name, extension, hasMicAudio) => {
    // The payload below claims that there is no sound, so a result of true can only come from the
    // file itself.
    writeFileSync(at(`elsewhere/${name}`), await makeVideo(extension, { hasSound: hasMicAudio }));
    const videoPath = at(`elsewhere/${name}`);
    const opened = await normalize({ videoPath, isImported: true, hasMicAudio: false });
    // Normalizing the result again must still name the user's own file as the source, because
    // later lookups of an open video compare that path.
    expect(await normalize(opened)).toMatchObject({ sourcePath: videoPath, isImported: true });
    expect([path.dirname(opened.videoFilePath), opened.hasMicAudio]).toEqual([
      at('unsaved-work/lumarek-export-assets'),
      hasMicAudio,
    ]);
  },
);

test.each([
  ['no video', {}],
  ['a video that is gone', { videoPath: 'recordings/gone.mp4' }],
  ['a file that no page may read', { videoPath: 'recordings/screen.mp4', cursorPath: 'elsewhere/cursor.json' }],
  ['a folder that is no project', { projectDir: 'recordings' }],
])('%s opens nothing', async (_fact, payload: Record<string, string>) => {
  // The table holds relative names, since the temporary folder doesn't exist yet when the table is
  // built.
  const paths = Object.fromEntries(Object.entries(payload).map(([key, name]) => [key, at(name)]));
  expect(await normalize(paths)).toBeNull();
});

test('two recordings that open at once each get their own, once a load, and come into view by themselves', async () => {
  const first = open({ videoPath: at('recordings/screen.mp4') });
  const second = open({ videoPath: at('recordings/more.mp4') });
  // Both editors have a payload, so being ready must not show them. Each waits for its page to
  // ask, which the end of this test checks.
  for (const editor of [first, second]) editor.emit('ready-to-show');
  expect(await collect(first)).toMatchObject({ videoFilePath: at('recordings/screen.mp4') });
  expect(await collect(second)).toMatchObject({ videoFilePath: at('recordings/more.mp4') });
  expect(await collect(second)).toBeNull();
  const third = open({ videoPath: at('recordings/gone.mp4') });
  // The launch is marked as collected before its files are checked. The failure is therefore
  // reported once, and the next request gets null.
  await expect(collect(third)).rejects.toThrow('missing or can’t be read');
  expect(await collect(third)).toBeNull();
  // Acts as a reload, which makes the launch available again.
  second.webContents.emit('did-navigate');
  expect(await collect(second)).toMatchObject({ videoFilePath: at('recordings/more.mp4') });
  // The payload was given with `videoPath`. The new name proves that collecting has replaced the
  // stored payload with the normalized one.
  expect(JSON.parse(getRecordingLaunch(first.webContents as never)!.payload!)).toHaveProperty('videoFilePath');

  await request(first, 'show-editor-window');
  expect([first, second].map((editor) => editor.isVisible())).toEqual([true, false]);
});

test('an editor that goes on after a crash gets what the lost one has written last', async () => {
  const recovery = { sessionId: 's1', generation: 'previous' as const, checkpoint: { clips: 3 } };
  createEditorWindow(JSON.stringify({ videoFilePath: at('recordings/screen.mp4') }), recovery);
  // The launch data and the recovery fields arrive as one object. The checkpoint is passed on as
  // it was given to `createEditorWindow`.
  expect(await collect(newestEditor())).toMatchObject({
    recoveryMode: true,
    recoverySessionId: 's1',
    recoveryGeneration: 'previous',
    recoveryCheckpoint: { clips: 3 },
  });
});

test('an editor without a recording is shown as soon as it can be', () => {
  // Without a payload, the window doesn't wait for its page, so this event alone shows it.
  createEditorWindow();
  newestEditor().emit('ready-to-show');
  expect(newestEditor().isVisible()).toBe(true);
});

test('a recording takes the place of all that was captured with, and the dock comes back after it', async () => {
  const editor = open({ videoPath: at('recordings/screen.mp4') });
  // This folder exists but isn't a project. The request must fail before the screen is cleared, or
  // the user would lose the capture windows for nothing.
  await request(editor, 'open-editor-window', JSON.stringify({ projectDir: at('recordings') }));
  expect(calls).toEqual([]);
  await request(editor, 'open-editor-window', 'no recording');
  expect(calls).toEqual(['clear screen']);
  const second = newestEditor();
  editor.destroy();
  // The second editor is still open, so closing the first must not bring the dock back. Only
  // closing the last one does.
  expect(calls).not.toContain('show dock');
  second.destroy();
  expect(calls.at(-1)).toBe('show dock');
});

test('whatever is opened closes no recording, and takes the place of an editor that shows nothing', async () => {
  const projectDir = at('recordings/Damaged.lumarek');
  mkdirSync(projectDir);
  writeFileSync(path.join(projectDir, 'project.json'), 'no project');
  const recording = open({ videoPath: at('recordings/screen.mp4') });
  const openExport = () => editFinishedFile(at('recordings/more.mp4'), 'recording');
  await openExport();
  const exported = newestEditor();
  // Collecting swaps the stored payload for its normalized form, and the second opening must still
  // find this editor by it.
  await collect(exported);
  await openExport();
  expect([newestEditor(), exported.isVisible()]).toEqual([exported, true]);
  await openProjectBundle(projectDir);
  const damaged = newestEditor();
  await request(damaged, 'show-editor-window');
  // Marks the launch as empty. From now on, the editor isn't found as the one that has the project
  // open, and it is closed before another one opens.
  ipcMain.message(damaged.webContents, 'editor:tell-emptiness', true);

  // Opens the damaged project again, since it may have been repaired.
  const opening = openProjectBundle(projectDir);
  // `opening` can't be awaited yet, because it waits for the damaged editor to agree to close. The
  // answer must carry the token of that request.
  await vi.waitUntil(() => damaged.webContents.sent.length > 0);
  const token = damaged.webContents.sent.find(([channel]) => channel === 'editor:close-request')?.[1];
  ipcMain.message(damaged.webContents, 'editor:close-decision', { token, confirmed: true });
  await opening;
  // The exact list shows that only the empty editor was replaced, while the recording and the
  // exported video stayed open.
  expect(BrowserWindow.getAllWindows()).toEqual([recording, exported, newestEditor()]);
  expect(newestEditor()).not.toBe(damaged);
});

test('a project that is open already comes forward, by whichever path it is named', async () => {
  for (const name of ['Walk', 'Talk']) {
    mkdirSync(at(`recordings/${name}.lumarek`));
    writeFileSync(at(`recordings/${name}.lumarek/project.json`), '{}');
  }
  symlinkSync(at('recordings'), at('link'));
  const other = open({ videoPath: at('recordings/screen.mp4') });
  const openProject = async (name: string) => {
    await request(other, 'open-editor-window', JSON.stringify({ projectDir: at(name) }));
    return newestEditor();
  };
  const walk = await openProject('recordings/Walk.lumarek');
  // Both paths are resolved to the real folder before they are compared, so the link leads to the
  // same editor.
  expect([await openProject('link/Walk.lumarek'), walk.isVisible()]).toEqual([walk, true]);

  // Simulates an editor that has opened another project, or has saved its own under a new name.
  const launchPayload = JSON.stringify({ projectDir: at('recordings/Talk.lumarek') });
  const sessionId = await editorRecoveryManager.createSession({ kind: 'recording', title: '', launchPayload });
  editorRecoveryByPage.set(walk.webContents.id, { sessionId, kind: 'recording', generation: null });
  // The payload of a page's session takes precedence over the one that its window was opened with.
  // The editor therefore counts for Talk now, and Walk needs a new one.
  expect(await openProject('recordings/Talk.lumarek')).toBe(walk);
  expect(await openProject('recordings/Walk.lumarek')).not.toBe(walk);
});

test('lost work on a project waits while another editor has that open', async () => {
  mkdirSync(at('recordings/Walk.lumarek'));
  writeFileSync(at('recordings/Walk.lumarek/project.json'), '{}');
  const launchPayload = JSON.stringify({ projectDir: at('recordings/Walk.lumarek') });
  const createSession = () => editorRecoveryManager.createSession({ kind: 'recording', title: '', launchPayload });
  const lostId = await createSession();
  await editorRecoveryManager.markRecoverable(lostId);
  createEditorWindow(launchPayload);
  const editor = newestEditor();
  editorRecoveryByPage.set(editor.webContents.id, {
    sessionId: await createSession(),
    kind: 'recording',
    generation: null,
  });

  // The answer is queued before the call, because the dialog opens while `continueRecoverySession`
  // is running.
  dialog.answers.push({ response: 0 });
  expect(await continueRecoverySession(lostId)).toBe(false);
  expect(dialog.shown.at(-1)?.message).toBe('"Walk.lumarek" is open in another window.');
  // Simulates a crashed page, whose window may remain open but has no session.
  editorRecoveryByPage.delete(editor.webContents.id);
  // The window still exists and its launch still names the project, so only a live session holds
  // the lost work back. The refusal before has also left that work intact.
  expect(await continueRecoverySession(lostId)).toBe(true);
});

test.each([
  ['a project', { projectDir: 'recordings/Walk.lumarek' }],
  ['a video, of which the page gets a copy', { videoPath: 'elsewhere/more.mp4' }],
])('whoever opens %s takes up the lost work on it', async (_, names: Record<string, string>) => {
  mkdirSync(at('recordings/Walk.lumarek'));
  writeFileSync(at('recordings/Walk.lumarek/project.json'), '{}');
  const payload = JSON.stringify(Object.fromEntries(Object.entries(names).map(([key, name]) => [key, at(name)])));
  const other = open({ videoPath: at('recordings/screen.mp4') });
  const openAgain = () => request(other, 'open-editor-window', payload);

  await openAgain();
  const lost = newestEditor();
  // For a video, this makes the copy and records the user's path as its source, by which the next
  // opening finds the lost work.
  await collect(lost);
  const begin = (editor: BrowserWindow) => request(editor, 'editor-recovery:begin', { kind: 'recording' });
  const session = await begin(lost);
  // Ends the session without a decision by the user, so its work stays on offer after the window
  // is gone.
  editorRecovery.endSession(lost.webContents.id, 'unasked');
  lost.destroy();

  // Two requests at once must share one editor. The two windows counted are this one and the
  // editor that sends the requests.
  await Promise.all([openAgain(), openAgain()]);
  expect(BrowserWindow.getAllWindows()).toHaveLength(2);
  expect(await collect(newestEditor())).toMatchObject({ recoveryMode: true });
  // Getting the same session back shows that the work is continued and not copied into a new
  // session.
  expect(await begin(newestEditor())).toEqual(session);
});

test.each([
  ['was opened from the library', false],
  ['was dropped on its editor', true],
])('a new video under the name of one that %s gets an editor of its own, and no lost work', async (_, isDropped) => {
  await registerManagedRoot(at('unsaved-work/lumarek-export-assets'));
  const sourcePath = at('elsewhere/more.mp4');
  const openIntro = async () => {
    await editFinishedFile(sourcePath, 'recording');
    return newestEditor();
  };
  const old = await openIntro();
  const { videoFilePath } = await collect(old);
  const { sessionId } = (await request(old, 'editor-recovery:begin', { kind: 'recording' })) as { sessionId: string };
  if (isDropped) {
    // Gives the session a payload as if the video had been dropped on the editor. The session's
    // payload is then the one that lookups use.
    const launchPayload = JSON.stringify({ videoFilePath, sourcePath, isImported: true });
    await request(old, 'editor-recovery:rebase', { sessionId, launchPayload });
  }
  expect(await openIntro()).toBe(old);

  // The path stays the same but its content doesn't, so the old editor counts for its own copy and
  // no longer for this path.
  writeFileSync(sourcePath, 'a new export');
  const current = await openIntro();
  expect(current).not.toBe(old);
  // Reloads the old editor, which has the only copy of the old video now.
  old.webContents.emit('did-navigate');
  const reloaded = await collect(old);
  expect(reloaded).toMatchObject({ videoFilePath });
  // The copy has lost its link to the user's file, so it is no longer treated as an import that
  // could be made again from there.
  expect(reloaded).not.toHaveProperty('isImported');

  current.destroy();
  editorRecovery.endSession(old.webContents.id, 'unasked');
  old.destroy();
  // The old session leaves lost work behind, but that belongs to the earlier video and must not be
  // offered for the new one.
  expect(await collect(await openIntro())).not.toHaveProperty('recoveryMode');
});

test("a project's files are needed by an editor that shows them as a clip, and by lost work, but not by the one that saves", async () => {
  const projectDir = at('Clip.lumarek');
  const [saving, showing] = [open({ projectDir }), open({ projectDir: at('Walk.lumarek') })];
  const isNeeded = () => editorRecovery.isNeededByOthers(saving.webContents.id, projectDir);
  const write = async (editor: BrowserWindow, filePath: string) => {
    const { sessionId } = (await request(editor, 'editor-recovery:begin', { kind: 'recording' })) as {
      sessionId: string;
    };
    const checkpointJson = JSON.stringify({ schemaVersion: 1, kind: 'recording', mediaPaths: [filePath] });
    await request(editor, 'editor-recovery:checkpoint', { sessionId, checkpointJson });
  };
  await write(saving, path.join(projectDir, 'assets/face.mp4'));
  await write(showing, at('Walk.lumarek/assets/face.mp4'));
  // The saving editor uses a file of its own project, and the other one uses a file of the same
  // name in another project. Neither counts.
  expect(await isNeeded()).toBe(false);
  await write(showing, path.join(projectDir, 'assets/face.mp4'));
  expect(await isNeeded()).toBe(true);
  editorRecovery.endSession(showing.webContents.id, 'unasked');
  // The page is gone, but its lost work still names the clip, and deleting the file would break a
  // later recovery.
  expect(await isNeeded()).toBe(true);
});

test('an editor that outlives a forced sign-out keeps its work, whatever is made of the offer', async () => {
  const videoPath = at('unsaved-work/lumarek-recordings/screen.mp4');
  mkdirSync(path.dirname(videoPath), { recursive: true });
  writeFileSync(videoPath, '');
  const editor = open({ videoFilePath: videoPath });
  const dock = new BrowserWindow();
  appWindows.dock = dock as never;
  for (const window of [editor, dock]) markTrustedWindow(window as never, 'app');
  const { sessionId } = (await request(editor, 'editor-recovery:begin', { kind: 'recording' })) as {
    sessionId: string;
  };
  // Stands for a page that goes on writing. It rejects if the session no longer accepts data, so
  // awaiting it is a check in itself.
  const write = () =>
    request(editor, 'editor-recovery:sidecar', { sessionId, extension: 'bin', data: new ArrayBuffer(1) });
  // Leaves out the dock, which is a window of the double too.
  const countEditors = () => BrowserWindow.getAllWindows().length - 1;

  for (const answer of ['continue', 'discard']) {
    editorRecoveryManager.markAllActiveRecoverable();
    editor.hide();
    expect(await request(dock, `editor-recovery:${answer}`, sessionId)).toBe(true);
    // Either answer must only bring the hidden editor forward. A second editor would share the
    // session, and a real discard would delete the video that is still being edited.
    expect([countEditors(), editor.isVisible(), existsSync(videoPath)]).toEqual([1, true, true]);
    await write();
  }

  editorRecoveryManager.markAllActiveRecoverable();
  // Simulates the last edits that an editor writes when it is asked to close.
  await write();
  // Writing alone doesn't withdraw the offer. Only the refusal to close below turns the session
  // back into an open one.
  expect(await editorRecovery.findUseOfPath(videoPath)).toBe('resumable');
  editor.close();
  const token = editor.webContents.sent.findLast(([channel]) => channel === 'editor:close-request')?.[1];
  ipcMain.message(editor.webContents, 'editor:close-decision', { token, confirmed: false });
  // Sending a message returns nothing to wait for, so the check is repeated until the decision has
  // taken effect.
  await vi.waitFor(async () => expect(await editorRecovery.findUseOfPath(videoPath)).toBe('open'));
  // `afterEach` destroys the windows but doesn't clear this shared reference.
  appWindows.dock = null;
});

test.each([
  ['new recording', true, {}],
  ['video of the user', false, { isImported: true }],
])(
  'a quit while the editor of a %s is still opening keeps it, and it is waiting: %s',
  async (_what, isWaiting, more) => {
    const videoPath = at('unsaved-work/lumarek-recordings/screen.mp4');
    mkdirSync(path.dirname(videoPath), { recursive: true });
    writeFileSync(videoPath, '');
    const editor = open({ videoFilePath: videoPath, ...more });
    markTrustedWindow(editor as never, 'app');
    // Isn't awaited on purpose: the window must be destroyed and the sessions closed while the
    // request is still running.
    const begun = request(editor, 'editor-recovery:begin', { kind: 'recording' });
    editor.destroy();
    editorRecovery.closeAllActiveCleanlySync();
    const { sessionId } = (await begun) as { sessionId: string };
    expect(existsSync(videoPath)).toBe(true);
    // The new recording exists nowhere else, so its work waits for the user. An imported video
    // doesn't, although its file is kept as well.
    expect(await editorRecoveryManager.markRecoverable(sessionId)).toMatchObject({ isWaiting });
  },
);

test('the copy of a recording’s cursor track goes once a session names the track itself', async () => {
  const videoPath = at('recordings/screen.mp4');
  const editor = open({ videoFilePath: videoPath });
  markTrustedWindow(editor as never, 'app');
  const begun = request(editor, 'editor-recovery:begin', { kind: 'recording' });
  // The request has only started here. Forgetting the journal before the session is stored could
  // lose the cursor track in a crash.
  expect(calls).toEqual([]);
  await begun;
  expect(calls).toEqual([`forget journal of ${videoPath}`]);
});

test('no dock comes back into a quit', () => {
  const editor = open({});
  // Set before the window is destroyed, since the flag is read when the window closes. `afterEach`
  // resets it.
  appState.isAppQuitting = true;
  editor.destroy();
  expect(calls).toEqual([]);
});
