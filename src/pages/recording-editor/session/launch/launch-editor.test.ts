/*
 * Opens editor windows on a bench with sample files and checks what the user gets: the document,
 * the error, the first render and the moment the window appears. Gates in `bench.delays` hold back
 * single files, and answers passed to `open` replace those of the bridge, so the tests decide in
 * which order data arrives or fails. The clock is advanced by hand where a deadline or a delayed
 * save matters. The last tests check whether a window that couldn't open its work agrees to close.
 */
import { expect, test, vi } from 'vitest';
import { applyPreset } from '../../document/look-edits';
import { DEFAULT_RECORDING_PRESET } from '../../document/project-defaults';
import { NO_ROOM_ERROR, OPEN_ERRORS, RECORDING_OPEN_ERROR } from '../session-errors';
import { SAMPLE_FILES, SAMPLE_LAUNCH } from '../testing/sample-work';
import { createDelay, createSessionBench, video } from '../testing/session-bench';

const CROP = { x: 0, y: 0, width: 0.5, height: 0.5 };

/**
 * Reduces segments to pairs of start and end, so that expectations needn't name generated ids and
 * other fields.
 */
const spans = (items: readonly { startTime: number; endTime: number }[]) =>
  items.map(({ startTime, endTime }) => [startTime, endTime]);

/**
 * Puts each name first in turn and appends every order of the others. An empty list gives one
 * empty order and not none, or else the recursion would yield nothing. Four names give 4 × 3 × 2 ×
 * 1 = 24 orders. The names must differ, because the filter removes equal ones together.
 */
const ordersOf = (names: string[]): string[][] =>
  names.length === 0
    ? [[]]
    : names.flatMap((first) => ordersOf(names.filter((name) => name !== first)).map((rest) => [first, ...rest]));

test.each(ordersOf(['screen', 'camera', 'cursor', 'session']))(
  'a recording opens whole, with nothing to undo, when %s, %s, %s and %s arrive in that order',
  async (...order) => {
    // The markers are unsorted and include a duplicate, one at the very start, one beyond the ten
    // seconds and one just before the end. Only 1 and 3 may cut the video.
    const bench = createSessionBench({
      ...SAMPLE_FILES,
      '/tmp/cursor.json': JSON.stringify({ positions: [], sliceMarkers: [3, 1, 1, 0, 12, 9.95] }),
    });
    const gates = new Map(order.map((name) => [name, createDelay<void>()]));
    for (const filePath of bench.disk.keys()) {
      // Takes the gate from the file name without folder and extension, so `/tmp/cursor.json`
      // waits for `cursor`. A file on the bench without a gate of that name would throw here.
      bench.delays.set(filePath, gates.get(/(\w+)\.\w+$/.exec(filePath)![1]!)!.promise);
    }
    // The session is no file, so its gate delays the answer of the bridge instead.
    const beginEditorRecovery = () => gates.get('session')!.promise.then(() => ({ sessionId: 'session' }));
    const opening = bench.open(
      { ...SAMPLE_LAUNCH, cameraStartOffsetSeconds: 2.5, cameraPauseShiftsSeconds: [0.25, -0.25] },
      { beginEditorRecovery },
    );
    const { editor, session, setup, bridge } = opening;
    // Stands in for the automatic zooms with an edit that is easy to recognise. It must be set
    // before the gates open, which is why the page is used before `opening` is awaited.
    setup.applySuggestedZooms.mockImplementation(() => opening.change({ cropRegion: CROP }));
    // A map keeps the order of insertion, so the gates open in the order that the test was given.
    for (const gate of gates.values()) {
      // Waits longer than the undo history and the checkpoints delay their work.
      await vi.advanceTimersByTimeAsync(3000);
      gate.resolve();
    }
    await opening;
    // Must change nothing. The crop below is still there afterwards, so the automatic edit has
    // become part of the starting state.
    session.undo();

    const { videoSegments, cameraSegments, cursorData, cropRegion } = editor.getDocument();
    expect(spans(videoSegments)).toEqual([
      [0, 1],
      [1, 3],
      [3, 10],
    ]);
    // The camera starts at 2.5 seconds, and the first shift moves that to 2.5 + 0.25 = 2.75. It
    // therefore has no segment before that time, although the video is cut at 1.
    expect(spans(cameraSegments)).toEqual([
      [2.75, 3],
      [3, 10],
    ]);
    // After the cut at 3 the second shift applies: 3 - (2.5 - 0.25) = 0.75 seconds into the
    // camera's file.
    expect(cameraSegments.map(({ recordingStartTime }) => recordingStartTime)).toEqual([0, 0.75]);
    // The cuts are in seconds, but the cursor data counts in milliseconds.
    expect(cursorData?.discontinuityTimestamps).toEqual([1000, 3000]);
    expect(cropRegion).toEqual(CROP);
    expect(editor.getView()).toMatchObject({ canUndo: false, isOpeningMedia: false, autoTranscriptGeneration: 1 });
    expect(bridge.callsOf('showEditorWindow')).toHaveLength(1);
    await vi.advanceTimersByTimeAsync(2300);
    // The id of the last segment shows that the checkpoint contains the cut video. It is polled,
    // because writing may finish a little after the timer fires.
    await expect.poll(() => bench.checkpointJson).toContain(videoSegments[2]!.id);
  },
);

// A camera that ends half a second early is still shown to the end of the video. One that ends at
// 6 is cut there, and the segment from 8 on is dropped.
test.each([
  [
    9.5,
    [
      [0, 4],
      [4, 8],
      [8, 10],
    ],
  ],
  [
    6,
    [
      [0, 4],
      [4, 6],
    ],
  ],
])('a camera whose file ends after %d of ten seconds shows %j', async (cameraSeconds, expected) => {
  const bench = createSessionBench({
    ...SAMPLE_FILES,
    [SAMPLE_LAUNCH.cameraFilePath!]: video(cameraSeconds),
    '/tmp/cursor.json': JSON.stringify({ positions: [], sliceMarkers: [4, 8] }),
  });
  const { editor } = await bench.open(SAMPLE_LAUNCH);
  expect(spans(editor.getDocument().cameraSegments)).toEqual(expected);
});

test('of several sources one that does not play keeps its index, and missing side files are done without', async () => {
  const bench = createSessionBench({ '/tmp/a.mp4': video(4), '/tmp/b.mp4': 'junk', '/tmp/c.mp4': video(6) });
  // The second file can't be played, yet the third keeps index 2 and follows at once on the
  // timeline: 4 + 6 = 10 seconds. The bench holds only these three files, so the cursor and the
  // camera are missing without causing an error.
  const { editor } = await bench.open({ ...SAMPLE_LAUNCH, videoFilePaths: [...bench.disk.keys()] });
  expect(editor.getView().error).toBeNull();
  expect(editor.getDocument()).toMatchObject({
    duration: 10,
    cursorData: null,
    cameraSegments: [],
    videoSegments: [
      { startTime: 0, endTime: 4, sourceIndex: 0 },
      { startTime: 4, endTime: 10, sourceIndex: 2, sourceStartTime: 0, sourceTimelineStartTime: 4 },
    ],
  });
});

test('a cursor that the video shows is drawn a second time only if the user wants that', async () => {
  const track = { positions: [{ x: 0.5, y: 0.5, timestamp: 0 }], isInVideo: true };
  const { editor } = await createSessionBench({ ...SAMPLE_FILES, '/tmp/cursor.json': JSON.stringify(track) }).open(
    SAMPLE_LAUNCH,
  );
  const opened = editor.getDocument();
  const { cursorSettings: shown } = DEFAULT_RECORDING_PRESET;
  const styled = applyPreset(opened, DEFAULT_RECORDING_PRESET);
  // Uses the preset's cursor settings to stand for a user who has turned the cursor on. Applying
  // the preset must keep that choice, just as it keeps the cursor off in `styled`.
  const wanted = applyPreset({ ...opened, cursorSettings: shown }, DEFAULT_RECORDING_PRESET);
  expect([opened, styled, wanted].map(({ cursorSettings }) => cursorSettings.enabled)).toEqual([false, false, true]);
});

test('only a fresh recording is given the start-up preset, automatic zooms and a transcript', async () => {
  const bench = createSessionBench(SAMPLE_FILES);
  // Returns how often the preset and the zooms were applied, and the number of the transcript
  // request or null. The counts belong to one opening, so they don't add up over the windows of
  // this test.
  const automatic = ({ setup, editor }: Awaited<ReturnType<typeof bench.open>>) => [
    setup.applyStartupPreset.mock.calls.length,
    setup.applySuggestedZooms.mock.calls.length,
    editor.getView().autoTranscriptGeneration,
  ];
  // A given frame style takes the place of the start-up preset, and without microphone audio no
  // transcript is requested. The zooms still run.
  const framed = await bench.open({ ...SAMPLE_LAUNCH, hasMicAudio: false, initialFrameStyle: { padding: 3 } });
  expect([...automatic(framed), framed.editor.getDocument().settings.video.padding]).toEqual([0, 1, null, 3]);
  const fresh = await bench.open(SAMPLE_LAUNCH);
  expect(automatic(fresh)).toEqual([1, 1, 1]);
  await fresh.session.save();
  expect(automatic(await bench.recover())).toEqual([0, 0, null]);
  expect(automatic(await bench.open({ projectDir: '/Walk.lumarek' }))).toEqual([0, 0, null]);
});

// An empty window is no error, so its message is null. In the last case the file exists but holds
// cursor data, which gives a message about the format and not about a missing recording.
test.each([
  ['nothing', null, null],
  ['a project that is gone', { projectDir: '/Gone.lumarek' }, OPEN_ERRORS.folder.message],
  ['a recording that is gone', { ...SAMPLE_LAUNCH, videoFilePath: '/tmp/gone.mp4' }, RECORDING_OPEN_ERROR.message],
  [
    'a video that does not play',
    { ...SAMPLE_LAUNCH, videoFilePath: '/tmp/cursor.json' },
    "The video's format can't be opened.",
  ],
])('the window is shown although it was given %s', async (_, payload, message) => {
  const { editor, bridge, renders } = await createSessionBench(SAMPLE_FILES).open(payload);
  expect(renders).toHaveLength(1);
  expect(bridge.callsOf('showEditorWindow')).toHaveLength(1);
  expect([editor.getView().error?.message ?? null, editor.getDocument().videoSrc]).toEqual([message, null]);
});

test('the page is first rendered with its new recording, unless that is slow to read', async () => {
  const bench = createSessionBench(SAMPLE_FILES);
  const quick = await bench.open(SAMPLE_LAUNCH);
  await vi.advanceTimersByTimeAsync(1000);
  expect(quick.renders).toEqual([expect.stringContaining('screen')]);

  const gate = createDelay<void>();
  // Set after the first window has opened, so that only the second one has to wait for its cursor
  // file.
  bench.delays.set('/tmp/cursor.json', gate.promise);
  const slow = bench.open(SAMPLE_LAUNCH);
  await vi.advanceTimersByTimeAsync(1000);
  expect(slow.bridge.callsOf('showEditorWindow')).toHaveLength(1);
  gate.resolve();
  // The page was rendered once, before it had a video. The recording arrives later without
  // counting as another first render.
  expect((await slow).renders).toEqual([null]);
});

test('the window doesn’t wait for a long video that has yet to be copied', async () => {
  const gate = createDelay<string>();
  // Here the launch data itself is held back, so the window must appear before the editor knows
  // what it will open.
  const opening = createSessionBench(SAMPLE_FILES).open(null, { consumePendingEditorData: () => gate.promise });
  await vi.advanceTimersByTimeAsync(1000);
  expect(opening.bridge.callsOf('showEditorWindow')).toHaveLength(1);
  // The bridge hands over JSON text, not an object.
  gate.resolve(JSON.stringify(SAMPLE_LAUNCH));
  expect((await opening).editor.getDocument().videoSrc).toContain('screen');
});

test.each([
  ['is refused its recording', null, () => Promise.reject(new Error('The recording is missing.'))],
  ['cannot play an imported video', { ...SAMPLE_LAUNCH, isImported: true }, null],
])('an editor that %s says so, and can be used for another', async (_what, payload, consumePendingEditorData) => {
  // Without a replacement the key is left out, so the bridge keeps its own answer and returns the
  // payload.
  const answers = consumePendingEditorData ? { consumePendingEditorData } : {};
  const { editor, bridge } = await createSessionBench({}).open(payload, answers);
  expect(editor.getView().error).toBe(RECORDING_OPEN_ERROR);
  expect(bridge.callsOf('beginEditorRecovery')).toHaveLength(1);
  // Nothing was opened and there is no work to lose, so the editor agrees to close.
  await expect(bridge.requestClose()).resolves.toEqual([true]);
});

const refuseForLackOfRoom = {
  // The message decides which error is shown. The same rejection with other words gives
  // `RECORDING_OPEN_ERROR` in the test above.
  consumePendingEditorData: () => Promise.reject(new Error('ENOSPC: no space left on device, copyfile')),
};

test.each([
  ['is gone', SAMPLE_LAUNCH, {}, RECORDING_OPEN_ERROR],
  ['has no room on the disk', null, refuseForLackOfRoom, NO_ROOM_ERROR],
  ['names nothing that can be opened', { recoveryMode: true }, {}, RECORDING_OPEN_ERROR],
])('an editor whose work %s does not agree to have it deleted', async (_what, payload, answers, error) => {
  const { editor, bridge } = await createSessionBench({}).open(payload, answers);
  expect(editor.getView().error).toBe(error);
  // Closing has to fail here and not resolve to true as in the test above, because agreeing would
  // give up work that the editor never managed to load.
  await expect(bridge.requestClose()).rejects.toThrow('has not loaded');
});
