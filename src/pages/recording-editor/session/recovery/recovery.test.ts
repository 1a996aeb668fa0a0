/*
 * Checks that the work in an open editor survives a crash and can be saved again. A bench stands
 * in for the disk and the main process, and keeps the last checkpoint in `checkpointJson`. The
 * tests edit a page, advance the timers until a checkpoint is written, then open a second page
 * from it with `bench.recover()` and compare both documents through `readWork`. Other tests take
 * files away before the recovery, or make the checkpoint write slow or failing. Time moves by
 * timer advances, so an edit without one may not be in the checkpoint yet.
 */
import { expect, test, vi } from 'vitest';
import { getActions } from '../../actions/editor-actions';
import { deleteRanges } from '../../transcript/edits/range-edits';
import { recoverDeletedTranscriptParagraph } from '../../transcript/edits/recover-paragraph';
import { RECOVERY_ERROR } from '../session-errors';
import { createSampleWork, readWork, SAMPLE_FILES, SAMPLE_LAUNCH } from '../testing/sample-work';
import { createDelay, createSessionBench, MEDIA_TOKEN, video } from '../testing/session-bench';

type Bench = ReturnType<typeof createSessionBench>;
type Page = Awaited<ReturnType<Bench['open']>>;

/**
 * Clears the last checkpoint first, so that the poll can't pass on an old one. The 2300 ms have to
 * cover `CHECKPOINT_DELAY_MS`, which is 2000 ms more than the history delay. Needs a change that
 * isn't written yet, because the writer skips a write without one.
 */
async function nextCheckpoint(bench: Bench): Promise<void> {
  bench.checkpointJson = null;
  await vi.advanceTimersByTimeAsync(2300);
  await expect.poll(() => bench.checkpointJson).not.toBeNull();
}

/**
 * Saves a second project to "/Other.lumarek" before it opens the page under test. `chosenFolder`
 * still names that folder afterwards, so rows that open or import a project find one there.
 */
async function openWithWork(): Promise<[Bench, Page]> {
  const bench = createSessionBench({ ...SAMPLE_FILES, '/tmp/other.mp4': video(3) });
  const other = await bench.open({ ...SAMPLE_LAUNCH, videoFilePath: '/tmp/other.mp4' });
  bench.chosenFolder = '/Other.lumarek';
  await other.session.save();
  const page = await bench.open(SAMPLE_LAUNCH);
  page.change(createSampleWork(page.editor.getDocument()));
  await nextCheckpoint(bench);
  return [bench, page];
}

/** Saves and edits the project, then opens something else and discards the edit. */
async function replaceProject({ session, change }: Page, bench: Bench, replace: () => Promise<void>): Promise<void> {
  // Puts the chosen folder back after the save, because `replace` may be about to open the project
  // in it. The edit that follows leaves unsaved work, without which no discard question would
  // come. `replace` is awaited last: it waits for the answer given here.
  const { chosenFolder } = bench;
  bench.chosenFolder = '/Walk.lumarek';
  await session.save();
  bench.chosenFolder = chosenFolder;
  change({ imageOverlays: [] });
  const replacing = replace();
  await expect.poll(() => session.overlays.getState().answerDiscard).not.toBeNull();
  session.overlays.getState().answerDiscard!(true);
  await replacing;
}

// Each row acts on the page before the crash. A row may return a function, which runs once the
// expected work has been read.
test.each<[string, (page: Page, bench: Bench) => unknown]>([
  ['edits whose media only the page held', () => {}],
  ['an Undo', ({ session }, bench) => Promise.all([session.undo(), nextCheckpoint(bench)])],
  [
    'a trim that waits in the inspector',
    async ({ editor }, bench) => {
      const { id, startTime, endTime } = editor.getDocument().videoSegments[0]!;
      getActions(editor).segments.requestTrim({
        segmentId: id,
        side: 'end',
        baselineStartTime: startTime,
        baselineEndTime: endTime,
        draftStartTime: startTime,
        draftEndTime: 2,
      });
      // The trim is in the view but not yet in the document, so this checkpoint has it only
      // through `addPendingTrim`. Finishing the trim afterwards puts it into the document too,
      // which makes the expected work match.
      await nextCheckpoint(bench);
      expect(editor.getView().pendingSegmentTrim).not.toBeNull();
      editor.finishPendingWork();
    },
  ],
  ['an imported clip', ({ session }, bench) => session.importProjectAsClip().then(() => nextCheckpoint(bench))],
  ['another project that was opened', (page, bench) => replaceProject(page, bench, page.session.open)],
  [
    'a dropped video',
    async (page, bench) => {
      const file = new File([video(7)], 'a.mp4', { type: 'video/mp4' });
      await replaceProject(page, bench, () => page.session.importVideoFiles([file]));
      page.change({ showSubtitles: true });
      await nextCheckpoint(bench);
    },
  ],
  [
    'a save whose bundle was deleted since',
    async ({ session }, bench) => {
      bench.chosenFolder = '/Walk.lumarek';
      await session.save();
      return () => {
        for (const filePath of bench.disk.keys()) if (filePath.startsWith('/Walk')) bench.disk.delete(filePath);
      };
    },
  ],
])('a crash brings back %s, and that can be saved', async (_, act) => {
  const [bench, page] = await openWithWork();
  const afterCrash = await act(page, bench);
  // Has to come before `afterCrash`, which may delete the files that the work is read from.
  const work = await readWork(bench, page.editor.getDocument());
  if (typeof afterCrash === 'function') afterCrash();
  // Clip URLs hold a token that a restart invalidates, and `blob:` URLs end with their page. The
  // builder blanks the former and moves images to sidecar files.
  expect(bench.checkpointJson).not.toMatch(new RegExp(`blob:|data:image|${MEDIA_TOKEN}`));

  const { editor, session } = await bench.recover();
  expect(await readWork(bench, editor.getDocument())).toEqual(work);
  expect(editor.getView()).toMatchObject({ error: null, canUndo: false, recoveryMode: true });
  expect(await session.saveAs()).toBe(bench.chosenFolder);
});

test('a paragraph that an earlier version deleted before the crash can be recovered', async () => {
  const [bench, { editor }] = await openWithWork();
  const range = { timelineStart: 1, timelineEnd: 3 };
  const paragraph = { id: 'paragraph', orderIndex: 0, wordIds: [], anchors: [], originalGapBefore: 0 };
  editor.edit((document) => deleteRanges(document, [range], { ...paragraph, ...range, kind: 'text', textParts: [] }));
  await nextCheckpoint(bench);
  const checkpoint = JSON.parse(bench.checkpointJson!);
  // Earlier versions stored no blurred areas with a deleted paragraph.
  delete checkpoint.state.deletedTranscriptMarkers[0].recoverySnapshot.blurOverlays;
  bench.checkpointJson = JSON.stringify(checkpoint);

  const continued = await bench.recover();
  // Sums the lengths of the video segments. Deleting the range from 1 to 3 takes 2 of 10 seconds,
  // so 8 remain until the paragraph is recovered.
  const readSeconds = () =>
    continued.editor.getDocument().videoSegments.reduce((sum, { startTime, endTime }) => sum + endTime - startTime, 0);
  expect(readSeconds()).toBeCloseTo(8);
  continued.editor.edit((document) => recoverDeletedTranscriptParagraph(document, paragraph.id));
  expect(readSeconds()).toBeCloseTo(10);
});

test('a transcript or a voiceover whose file is gone costs nothing else', async () => {
  const [bench, page] = await openWithWork();
  const work = await readWork(bench, page.editor.getDocument());
  const { transcriptSidecarPath, voiceoverSourcePathsById } = JSON.parse(bench.checkpointJson!);
  for (const filePath of [transcriptSidecarPath, voiceoverSourcePathsById.voice]) bench.disk.delete(filePath);
  const { editor } = await bench.recover();
  expect(await readWork(bench, editor.getDocument())).toEqual({ ...work, transcriptData: null, voiceoverSegments: [] });
});

test('lost work whose video is gone names it, and waits for it', async () => {
  const [bench] = await openWithWork();
  bench.disk.delete(SAMPLE_LAUNCH.videoFilePath);
  const { editor, session, bridge } = await bench.recover();
  expect(editor.getView().error?.message).toBe(`"${SAMPLE_LAUNCH.videoFilePath}" can't be found on the disk any more.`);
  await session.importVideoFiles([new File([video(7)], 'a.mp4', { type: 'video/mp4' })]);
  expect([editor.getDocument().videoSrc, bridge.callsOf('openEditorWindow').length]).toEqual([null, 1]);
  await expect(bridge.requestClose()).rejects.toThrow('has not loaded');
  const close = vi.fn();
  // With `window` set to the global object, `window.close` and plain `close` both reach the mock.
  vi.stubGlobal('close', close);
  vi.stubGlobal('window', globalThis);
  session.dismissError();
  expect(close).toHaveBeenCalledOnce();
});

test('someone who never pauses gets checkpoints too, and they are written one at a time', async () => {
  const [, { change, bridge }] = await openWithWork();
  const slowWrite = createDelay<{ changed: boolean }>();
  const written: string[] = [];
  bridge.answers.writeEditorRecoveryCheckpoint = ({ checkpointJson }) => {
    written.push(JSON.parse(checkpointJson).projectName);
    return slowWrite.promise;
  };
  for (let second = 0; second < 25; second++) {
    change({ projectName: `second ${second}` });
    await vi.advanceTimersByTimeAsync(1000);
  }
  // Edits come every second, faster than the pause, yet one write starts between edits 9 and 10.
  // It stays pending, so later writes queue behind it. A queued write reads the document when it
  // starts, hence "second 24" with nothing between.
  expect(written).toEqual(['second 9']);
  slowWrite.resolve({ changed: true });
  await expect.poll(() => written).toEqual(['second 9', 'second 24']);
});

test('the third failed checkpoint in a row is told', async () => {
  const [, { change, bridge, editor }] = await openWithWork();
  const told = [];
  for (const [index, isWritten] of [false, false, true, false, false, false].entries()) {
    bridge.answers.writeEditorRecoveryCheckpoint = async () => (isWritten ? { changed: true } : Promise.reject('full'));
    change({ projectName: String(index) });
    await vi.advanceTimersByTimeAsync(2300);
    told.push(editor.getView().error);
  }
  // The failure count runs 1, 2, 0, 1, 2, 3: the success in third place resets it, so the error
  // shows at the sixth write.
  expect(told).toEqual([null, null, null, null, null, RECOVERY_ERROR]);
});

test('the editor of a dropped video hears after a crash, too, that the file has gone from which it was copied', async () => {
  const bench = createSessionBench({});
  const dropping = await bench.open(null);
  await dropping.session.importVideoFiles([new File([video(7)], 'Walk.mov', { type: 'video/quicktime' })]);
  await expect.poll(() => bench.checkpointJson).not.toBeNull();
  // Takes the last rebase, whose launch data describes the document as last written.
  const [{ launchPayload }] = dropping.bridge.callsOf('rebaseEditorRecovery').at(-1)!;
  const recoveryCheckpoint = JSON.parse(bench.checkpointJson!);

  const { session, bridge } = await bench.open({
    ...JSON.parse(launchPayload),
    recoveryMode: true,
    recoveryCheckpoint,
  });
  // Answering false keeps the editor open, so the second round can ask again. The event at the end
  // of the first round reports the original as gone, and from then on discarding would delete the
  // recording.
  for (const deletesRecording of [false, true]) {
    const closing = bridge.requestClose();
    await expect.poll(() => session.overlays.getState().answerDiscard).not.toBeNull();
    expect(session.overlays.getState().deletesRecording).toBe(deletesRecording);
    session.overlays.getState().answerDiscard!(false);
    await closing;
    bridge.push('dashboard:file-changed', '/Videos/Walk.mov', null);
  }
});
