/*
 * Tests an editor session from the outside: a fake page bridge answers its requests and records
 * them, and fake timers stand in for the autosave pauses. `open` starts a session that stops when
 * the test finishes, and `openWithOutput` adds real copy, save and export commands over a picture
 * that can be drawn. Tests make edits, replace single bridge answers, then request a close or a
 * flush and compare the recorded requests. Each edit adds one blur, so the number of blurs in a
 * saved manifest tells which edits it contains. A question holds up the close until the test
 * answers it, so a close that is awaited without an answer also proves that nothing was asked.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { AppPreferences } from '#contracts/application/preferences';
import { fingerprintPng } from '#contracts/editing/png-fingerprint';
import type { CaptureManifest } from '#contracts/project/capture-manifest';
import { DEFAULT_APP_PREFERENCES } from '#page-services/preferences/preferences-store';
import { installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { buildInitialDocument } from '../document/initial-document';
import { addBlurOverlay } from '../document/new-layers';
import { createCaptureOutput } from '../output/capture-output';
import { sampleLaunch } from '../testing/sample-launch';
import { widthOfPng } from '../testing/sample-screenshot';
import { createCaptureSession } from './capture-session';

const box = { x: 0.1, y: 0.1, width: 0.2, height: 0.2 };
const ACCEPTED = { ok: true, path: '/Users/ada/written' } as const;
const REFUSED = { ok: false, error: 'No space left on device' } as const;
/** Header of a PNG with 300 × 200 pixels. */
const COPIED_PNG = new Uint8Array([...Array(16).fill(0), 0, 0, 1, 44, 0, 0, 0, 200]);

// Fakes only what the pauses are measured with. Promises and the browser's own work, such as
// encoding a picture, still run in real time.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] }));
afterEach(() => void vi.useRealTimers());

/**
 * Reports a copy straight to the session, without composing a picture. The current document goes
 * with it, so the copy counts as containing all edits made so far.
 */
const copyTo = ({ editor, output }: ReturnType<typeof createCaptureSession>) =>
  output.onCopied(COPIED_PNG, editor.store.getDocument());

/**
 * Gives the session a source that can really be read, which a made-up path can't. The name is
 * appended as a URL fragment, so the path can look like one inside a project while the blob still
 * resolves.
 */
const openPicture = (name = '') => sampleLaunch({ pngPath: URL.createObjectURL(new Blob(['picture'])) + name });

async function open(preferences: Partial<AppPreferences> = {}, launch = openPicture()) {
  // Turns the question about unsaved edits off unless a test asks for it. The test's own
  // preferences come last and therefore win.
  const stored = { ...DEFAULT_APP_PREFERENCES, askBeforeClosingUnsavedCaptures: false, ...preferences };
  const bridge = installFakePageBridge({
    getAppPreferences: () => stored,
    saveCaptureManifest: () => ACCEPTED,
    saveCaptureImage: () => ACCEPTED,
    completeCaptureProject: () => ({ ok: true, projectDir: null }),
    writeEditorRecoveryCheckpoint: () => undefined as never,
    showEditorWindow: () => {},
  });
  const session = createCaptureSession(launch, Promise.resolve('session'));
  // Starts the session at once. Only the stop function that `start` returns is left for the end of
  // the test.
  onTestFinished(session.start());
  await vi.advanceTimersByTimeAsync(0);
  bridge.push('app-preferences:updated', stored);
  // Counts requests and not successes: a write that is refused or still pending is in the list
  // too.
  const getSaved = (): CaptureManifest[] =>
    bridge.callsOf('saveCaptureManifest').map(([{ manifestJson }]) => JSON.parse(manifestJson));
  const getDialog = () => session.dialogs.getState().dialog;
  async function answer(kind: string, mayClose: boolean) {
    // The question appears only after several asynchronous steps of closing, so this waits for it.
    // Checking the kind first keeps an answer from reaching a different question.
    await vi.waitFor(() => expect(getDialog()?.kind).toBe(kind));
    (getDialog() as { answer(mayClose: boolean): void }).answer(mayClose);
  }
  return { bridge, session, getSaved, getDialog, answer, edit: () => session.editor.store.edit(addBlurOverlay(box)) };
}

test('edits are stored two seconds after the last one, and every ten seconds of steady work', async () => {
  const { bridge, edit, getSaved } = await open();
  const countBlurs = () => getSaved().map(({ blurOverlays }) => blurOverlays.length);
  // Edits at seconds 0 to 9 restart the two-second pause each time, so it never runs out. The
  // single save at second 10, with all ten blurs, comes from the ten-second limit.
  for (let second = 0; second < 10; second++) {
    expect(countBlurs()).toEqual([]);
    edit();
    await vi.advanceTimersByTimeAsync(1000);
  }
  expect(countBlurs()).toEqual([10]);
  edit();
  edit();
  // Two edits in a row share one pause. One millisecond before its end nothing new is written,
  // then both arrive together, from 10 to 12 blurs.
  await vi.advanceTimersByTimeAsync(1999);
  expect(countBlurs()).toEqual([10]);
  await vi.advanceTimersByTimeAsync(1);
  expect(countBlurs()).toEqual([10, 12]);
  // One checkpoint for each of the two saves.
  expect(bridge.callsOf('writeEditorRecoveryCheckpoint')).toHaveLength(2);
});

test('a save waits for the one before it, so the newest document is written last', async () => {
  const { bridge, edit, getSaved } = await open();
  let finishFirst = () => {};
  // Holds back the first save, which a new screenshot gets two seconds after opening without any
  // edit. `finishFirst` becomes its resolver once the request arrives.
  bridge.answers.saveCaptureManifest = () => new Promise((resolve) => (finishFirst = () => resolve(ACCEPTED)));
  await vi.advanceTimersByTimeAsync(2000);
  bridge.answers.saveCaptureManifest = () => ACCEPTED;
  edit();
  const flushed = bridge.requestFlush();
  // Long enough for the edit's own pause to end as well. Neither that autosave nor the flush may
  // send a request while the first is unanswered.
  await vi.advanceTimersByTimeAsync(5000);
  expect(getSaved()).toHaveLength(1);
  finishFirst();
  await flushed;
  // The waiting autosave and the flush end in a single second write, which has the edit.
  expect(getSaved().map(({ blurOverlays }) => blurOverlays.length)).toEqual([0, 1]);
});

test('a refused write is told once, fails the flush and keeps the window open, while the checkpoint is written', async () => {
  const { bridge, session, edit, getDialog, answer } = await open();
  bridge.answers.saveCaptureManifest = () => REFUSED;
  await vi.advanceTimersByTimeAsync(2000);
  expect(getDialog()?.kind).toBe('save-failed');
  expect(bridge.callsOf('writeEditorRecoveryCheckpoint')).toHaveLength(1);
  // Dismissing the dialog makes a second report visible. The next failure belongs to the same
  // series, so the dialog has to stay away.
  session.dismissDialog();
  edit();
  await vi.advanceTimersByTimeAsync(2000);
  expect(getDialog()).toBeNull();

  // Unlike autosave, a flush has a caller waiting for it, so every failure must reach that caller
  // even if the user was already told.
  await expect(bridge.requestFlush()).rejects.toThrow(REFUSED.error);
  const closing = bridge.requestClose();
  await answer('close-unsaved', false);
  expect(await closing).toEqual([false]);
});

test('closing asks about edits only until they have left the editor', async () => {
  const { bridge, session, edit, answer } = await open({ askBeforeClosingUnsavedCaptures: true });
  edit();
  const closing = bridge.requestClose();
  await answer('unsaved-changes', false);
  expect(await closing).toEqual([false]);
  const { editor, output } = session;
  // Records the current document as the one that has left the editor, so the same edits no longer
  // raise the question.
  output.onProjectSafe(editor.store.getDocument());
  expect(await bridge.requestClose()).toEqual([true]);
  edit();
  // Removes the blur that was just added. The document is now a different object with the same
  // content, and closing compares by value, so there is nothing to ask about.
  editor.deleteSelection();
  expect(await bridge.requestClose()).toEqual([true]);
});

test('closing keeps what is still being typed into a field, which counts once that is left', async () => {
  const { bridge, edit, getSaved } = await open();
  const field = document.body.appendChild(document.createElement('input'));
  onTestFinished(() => field.remove());
  // The edit happens only when the field loses focus. Closing must therefore leave the field
  // before it compares or saves anything, or the last save would have no blur.
  field.onblur = edit;
  field.focus();
  expect(await bridge.requestClose()).toEqual([true]);
  expect(getSaved().at(-1)!.blurOverlays).toHaveLength(1);
});

test('closing asks about edits of a picture that was moved meanwhile: nothing would lead to them', async () => {
  const there = await open();
  there.edit();
  expect(await there.bridge.requestClose()).toEqual([true]);

  // This path can't be read, and it lies outside a project. The first close still succeeds because
  // the undo history is empty. After an edit, saving works but the edits couldn't be found again,
  // hence the question.
  const { bridge, session, edit, answer } = await open({}, sampleLaunch({ pngPath: '/Users/ada/moved.png' }));
  expect(await bridge.requestClose()).toEqual([true]);
  edit();
  const closing = bridge.requestClose();
  await answer('close-unsaved', false);
  expect(await closing).toEqual([false]);
  session.output.onProjectSafe(session.editor.store.getDocument());
  expect(await bridge.requestClose()).toEqual([true]);
});

test('closing asks nothing about what the editor has filled in by itself', async () => {
  const manifest = buildInitialDocument(sampleLaunch());
  const { bridge, session } = await open({ askBeforeClosingUnsavedCaptures: true }, sampleLaunch({ manifest }));
  // Changes the document without an entry in the undo history. The session then moves its
  // reference document along, so the new colour doesn't count as an unsaved edit.
  session.editor.applyAutomaticSettings({ background: { ...manifest.settings.background, color: '#123456' } });
  expect(await bridge.requestClose()).toEqual([true]);
});

test('closing gives the project of a loose screenshot its latest edits, before a copy replaces the file', async () => {
  const { bridge, session, edit } = await open();
  // The expectations run at the moment of the request, which is how the order is tested: the
  // project gets the blur while no picture has been written. If one fails, the session catches it
  // and asks a question, so the close below never resolves to true.
  bridge.answers.completeCaptureProject = ({ manifestJson }) => {
    expect(JSON.parse(manifestJson).blurOverlays).toHaveLength(1);
    expect(bridge.callsOf('saveCaptureImage')).toEqual([]);
    return { ok: true, projectDir: '/Users/ada/Shot.lumarek' };
  };
  edit();
  copyTo(session);
  expect(await bridge.requestClose()).toEqual([true]);
  expect(bridge.callsOf('completeCaptureProject')).toHaveLength(1);
  expect(bridge.callsOf('saveCaptureImage')).toHaveLength(1);
});

test.each([
  ['close-without-project', REFUSED],
  ['close-beside-newer', { ok: false, cancelled: true }],
] as const)('closing asks "%s" when the project has not got the latest edits', async (kind, result) => {
  const { bridge, edit, answer } = await open();
  bridge.answers.completeCaptureProject = () => result;
  edit();
  // Answers no first and then yes. After a no the session must be usable as before and ask again
  // at the next close.
  for (const mayClose of [false, true]) {
    const closing = bridge.requestClose();
    await answer(kind, mayClose);
    expect(await closing).toEqual([mayClose]);
  }
});

const STORED = buildInitialDocument(sampleLaunch());
/**
 * Has a stored manifest and isn't recovered, so autosave regards its first document as already
 * written.
 */
const inProject = sampleLaunch({ pngPath: '/Users/ada/Shot.lumarek/screenshot.png', manifest: STORED });

test.each([
  ['a new screenshot is', sampleLaunch(), true],
  ['a project with edits that were recovered is', { ...inProject, isRecovered: true }, true],
  ['a project that is only looked at is not', inProject, false],
])('%s written two seconds after it opens', async (_what, launch, isWritten) => {
  const { bridge, session, getSaved } = await open({}, launch);
  // An automatic change must not turn a project that is only looked at into one that gets written,
  // though it restarts the pause for the other two.
  session.editor.applyAutomaticSettings({ background: { ...STORED.settings.background, color: '#123456' } });
  await vi.advanceTimersByTimeAsync(2000);
  expect(getSaved()).toHaveLength(isWritten ? 1 : 0);
  expect(await bridge.requestClose()).toEqual([true]);
  // Neither closing nor a flush repeats a write when the document hasn't changed since the last
  // one.
  await bridge.requestFlush();
  expect(getSaved()).toHaveLength(isWritten ? 1 : 0);
});

test('closing beside newer work of somebody else asks about the edits that are in no file, and tells no failure', async () => {
  const { bridge, edit, getDialog, answer } = await open({}, inProject);
  // Cancelled means that somebody else's newer work was left in place. It isn't an error, so
  // autosave stays silent and only closing has to ask.
  bridge.answers.saveCaptureManifest = () => ({ ok: false, cancelled: true });
  edit();
  await vi.advanceTimersByTimeAsync(2000);
  expect(getDialog()).toBeNull();
  for (const mayClose of [false, true]) {
    const closing = bridge.requestClose();
    await answer('close-beside-newer', mayClose);
    expect(await closing).toEqual([mayClose]);
  }
  // Resolves, whereas a refused write makes the flush reject.
  await bridge.requestFlush();
});

test.each([
  ['a project', '/Users/ada/Shot.lumarek/screenshot.png'],
  ['a screenshot', '/Users/ada/Shot.png'],
])('closing %s without the changes takes them out of what is kept, up to the last save', async (_what, pngPath) => {
  const launch = sampleLaunch({ pngPath, manifest: buildInitialDocument(sampleLaunch()) });
  const { bridge, session, edit, getSaved, answer } = await open({ askBeforeClosingUnsavedCaptures: true }, launch);
  // The first blur is recorded as saved and the second is not, but autosave stores both.
  // Discarding must therefore write once more, with the recorded document: 2 blurs, then 1.
  edit();
  session.output.onProjectSafe(session.editor.store.getDocument());
  edit();
  await vi.advanceTimersByTimeAsync(2000);
  const closing = bridge.requestClose();
  await answer('unsaved-changes', true);
  expect(await closing).toEqual([true]);
  expect(getSaved().map(({ blurOverlays }) => blurOverlays.length)).toEqual([2, 1]);
  // Discarded edits must not reach the project, so that step is left out.
  expect(bridge.callsOf('completeCaptureProject')).toEqual([]);
});

test('a copy replaces the file on closing, is tried again after a failure, and leaves a flattened manifest', async () => {
  const { bridge, session, edit, getSaved, getDialog } = await open();
  const accept = bridge.answers.saveCaptureImage!;
  edit();
  session.editor.changeExportSettings({ scale: 2 });
  copyTo(session);
  bridge.answers.saveCaptureImage = () => REFUSED;
  expect(await bridge.requestClose()).toEqual([false]);
  expect(getDialog()?.kind).toBe('replace-failed');
  // The layers may go only once the file has really been replaced. After a refusal they are still
  // the only editable form of the work.
  expect(session.editor.store.getDocument().blurOverlays).toHaveLength(1);

  bridge.answers.saveCaptureImage = accept;
  // The copied picture is kept until a replacement succeeds, so closing again retries with the
  // same bytes and needs no new copy.
  expect(await bridge.requestClose()).toEqual([true]);
  expect(bridge.callsOf('saveCaptureImage').at(-1)).toEqual([{ pngData: COPIED_PNG }]);
  // The size is read from the header of the copied picture: bytes 16 to 19 are 0, 0, 1, 44, which
  // is 256 + 44 = 300, and bytes 20 to 23 give 200. The scale returns to 1 because the new pixels
  // already contain the enlargement.
  expect(getSaved().at(-1)).toMatchObject({
    blurOverlays: [],
    pngDimensions: { width: 300, height: 200 },
    exportSettings: { scale: 1 },
  });
});

test('a file that can never be replaced, as on a disk that was taken out, keeps the window open only once', async () => {
  const { bridge, session, answer } = await open();
  copyTo(session);
  bridge.answers.saveCaptureImage = () => REFUSED;
  // The first failure only shows a message. From the second one on, the user is asked and may
  // close anyway.
  expect(await bridge.requestClose()).toEqual([false]);
  session.dismissDialog();
  const closing = bridge.requestClose();
  await answer('close-unsaved', true);
  expect(await closing).toEqual([true]);
});

test('what is stored when the PNG is replaced opens with its layers over the old picture only, at any size', async () => {
  const { bridge, session, edit, getSaved } = await open();
  let stored: CaptureManifest[] = [];
  // Captures what a crash at this very moment would leave behind: the last manifest and the last
  // checkpoint, both of which have to be written before the PNG is replaced.
  bridge.answers.saveCaptureImage = () => {
    const [{ checkpointJson }] = bridge.callsOf('writeEditorRecoveryCheckpoint').at(-1)!;
    stored = [getSaved().at(-1), JSON.parse(checkpointJson).manifest];
    return ACCEPTED;
  };
  edit();
  copyTo(session);
  await bridge.requestClose();

  // Builds the document as reopening would, once from the manifest and once from the checkpoint,
  // for a file with the given fingerprint.
  const countLayersOver = (png: Uint8Array) =>
    stored.map(
      (manifest) =>
        buildInitialDocument(sampleLaunch({ manifest, pngFingerprint: fingerprintPng(png) })).blurOverlays.length,
    );
  // The copied picture already shows the blur, so its layer must not be applied again. Changing
  // the last byte makes it a different picture, over which the layer is still needed.
  expect(countLayersOver(COPIED_PNG)).toEqual([0, 0]);
  expect(countLayersOver(COPIED_PNG.with(-1, 0))).toEqual([1, 1]);
});

test.each([
  ['the preference is off', { replaceOriginalOnCopy: false }, openPicture(), false],
  ['it is inside a project', {}, openPicture('#Shot.lumarek/screenshot.png'), false],
  ['it was deleted', {}, sampleLaunch(), false],
  ['a Save has followed', {}, openPicture(), true],
])('a copy leaves the file alone when %s', async (_, preferences, launch, isSaved) => {
  const { bridge, session } = await open(preferences, launch);
  copyTo(session);
  // A save has put a newer picture into the file, so the session drops the copied one.
  if (isSaved) session.output.onImageSaved();
  expect(await bridge.requestClose()).toEqual([true]);
  expect(bridge.callsOf('saveCaptureImage')).toEqual([]);
});

test.each([
  [true, false],
  [false, true],
])('a copy replaces the file only if the preference is on at the copy (%s) and at closing (%s)', async (...states) => {
  const [replaceOriginalOnCopy, isOnAtClosing] = states;
  const { bridge, session } = await open({ replaceOriginalOnCopy });
  copyTo(session);
  // If the preference is on only at the copy, the picture is kept but closing skips it. If it is
  // on only at closing, no picture was kept in the first place.
  bridge.push('app-preferences:updated', { ...DEFAULT_APP_PREFERENCES, replaceOriginalOnCopy: isOnAtClosing });
  expect(await bridge.requestClose()).toEqual([true]);
  expect(bridge.callsOf('saveCaptureImage')).toEqual([]);
});

/** Opens a session whose screenshot can be drawn, with the commands that copy, save and export it. */
async function openWithOutput(preferences?: Partial<AppPreferences>) {
  const canvas = new OffscreenCanvas(300, 200);
  // Nothing is drawn, so the picture is fully transparent. The tests below depend on its size
  // alone, 300 × 200.
  canvas.getContext('2d');
  const pngPath = URL.createObjectURL(await canvas.convertToBlob());
  const opened = await open(preferences, sampleLaunch({ pngPath, pngDimensions: { width: 300, height: 200 } }));
  const { bridge, session } = opened;
  bridge.answers.captureEditorCopyToClipboard = () => ({ ok: true });
  return { ...opened, output: createCaptureOutput(session.editor, session.output, async () => false) };
}

test('closing waits for a copy or Save that is under way, and the window stays open when it fails', async () => {
  // Replacing on copy is off, since closing would otherwise write the copied picture with the same
  // request that Save uses and spoil the count at the end.
  const { bridge, output } = await openWithOutput({ replaceOriginalOnCopy: false });
  output.copy();
  // The copy isn't awaited here. That its request has been made afterwards shows that closing
  // waited for it.
  expect(await bridge.requestClose()).toEqual([true]);
  expect(bridge.callsOf('captureEditorCopyToClipboard')).toHaveLength(1);

  bridge.answers.saveCaptureImage = () => REFUSED;
  output.save();
  expect(await bridge.requestClose()).toEqual([false]);
  bridge.answers.saveCaptureImage = () => ACCEPTED;
  output.save();
  expect(await bridge.requestClose()).toEqual([true]);
  // One refused and one accepted Save; the copy adds none.
  expect(bridge.callsOf('saveCaptureImage')).toHaveLength(2);
});

const PROJECT = { projectDir: '/Users/ada/Shot.lumarek', pngPath: '/Users/ada/Shot.lumarek/screenshot.png' };

test.each([
  ['saveCaptureProject', { ok: true, ...PROJECT }],
  ['captureEditorExport', ACCEPTED],
  ['saveCaptureProject', REFUSED],
  ['captureEditorExport', REFUSED],
] as const)(
  'closing waits for %s, asks nothing about its edits, and goes on only after %j',
  async (request, result) => {
    const { bridge, edit, output } = await openWithOutput({ askBeforeClosingUnsavedCaptures: true });
    let answer = () => {};
    // Leaves the request unanswered until the test calls `answer`, so that closing begins while
    // the output is still running.
    bridge.answers[request] = () => new Promise<never>((resolve) => (answer = () => resolve(result as never)));
    edit();
    void (request === 'saveCaptureProject' ? output.saveProject(false) : output.exportImage());
    // Only now is `answer` the resolver of the request. Called earlier, it would do nothing and
    // the close would wait forever.
    await vi.waitFor(() => expect(bridge.callsOf(request)).toHaveLength(1));
    const closing = bridge.requestClose();
    answer();
    // After a success the edit has left the editor, so no question comes although the preference
    // asks for one. After a failure the window stays open.
    expect(await closing).toEqual([result.ok]);
  },
);

test('the file gets the picture that was copied last', async () => {
  const { bridge, session, output } = await openWithOutput();
  output.copy();
  // Lets the first copy finish, so that the second one is a copy of its own with twice the scale.
  await vi.waitFor(() => expect(output.state.getState().copy).toBe('copied'));
  session.editor.changeExportSettings({ scale: 2 });
  output.copy();
  await bridge.requestClose();
  // Leaving out the first clipboard picture and comparing whole lists shows two things: the file
  // was written exactly once, and with the second picture.
  expect(bridge.callsOf('saveCaptureImage')).toEqual(bridge.callsOf('captureEditorCopyToClipboard').slice(1));
});

test.each([
  ['while the picture is composed', 0, [600]],
  ['while it is written', 1, [300, 600]],
])('a second Copy after an edit counts, also %s', async (_, writtenBefore, widths) => {
  const { bridge, session, output } = await openWithOutput();
  const written: number[] = [];
  const answer = Promise.withResolvers<void>();
  bridge.answers.captureEditorCopyToClipboard = async ({ pngData }) => {
    written.push(widthOfPng(pngData));
    // Blocks each clipboard write, which keeps the first one under way while the second Copy
    // arrives.
    await answer.promise;
    return { ok: true };
  };
  output.copy();
  // With 0 this passes at once, while the first picture is still being composed. That picture is
  // then never written, and only the one with 300 × 2 = 600 pixels is. With 1, the first is
  // already on its way, so both widths appear.
  await vi.waitFor(() => expect(written).toHaveLength(writtenBefore));
  session.editor.changeExportSettings({ scale: 2 });
  output.copy();
  answer.resolve();
  await vi.waitFor(() => expect(output.state.getState().copy).toBe('copied'));
  expect(written).toEqual(widths);
});

test.each([
  ['are kept as layers beside the older ones, over the file as it was', false, 2, 0],
  ['go when the user discards them, and the file gets the picture', true, 0, 1],
])('edits that are made while a copy is composed %s', async (_, isDiscarded, layerCount, pictureCount) => {
  const { bridge, edit, getSaved, answer, output } = await openWithOutput({
    askBeforeClosingUnsavedCaptures: isDiscarded,
  });
  edit();
  output.copy();
  // The copied document has one blur and the current one two. Without discarding they differ, so
  // the file stays as it was and both blurs are saved. Discarding goes back to the copied
  // document, which matches the picture again, so the file is replaced and no layers remain.
  edit();
  const closing = bridge.requestClose();
  if (isDiscarded) await answer('unsaved-changes', true);
  expect(await closing).toEqual([true]);
  expect(getSaved().at(-1)!.blurOverlays).toHaveLength(layerCount);
  expect(bridge.callsOf('saveCaptureImage')).toHaveLength(pictureCount);
});

test('an export has the edits that are made while it is composed, since it may replace the screenshot', async () => {
  const { bridge, session, output } = await openWithOutput();
  bridge.answers.captureEditorExport = () => ({ ok: false, cancelled: true });
  // Provides the width at the original scale for comparison. Cancelling afterwards doesn't matter,
  // since the request already carries the picture.
  await output.exportImage();
  const exporting = output.exportImage();
  // Changes the scale after the export has begun but before it is finished. The picture that is
  // sent must already have the new scale.
  session.editor.changeExportSettings({ scale: 2 });
  await exporting;
  // Copies the bytes first, so that offset 16 counts from the start of the picture and not of a
  // larger buffer it may lie in.
  const [width, laterWidth] = bridge
    .callsOf('captureEditorExport')
    .map(([{ imageData }]) => new DataView(imageData.slice().buffer).getUint32(16));
  expect(laterWidth).toBe(width! * 2);
});
