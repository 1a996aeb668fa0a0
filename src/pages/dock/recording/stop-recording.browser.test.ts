/*
 * Follows a recording from handleRecord through stopRecording to the handoff that the editor
 * receives, against a page bridge whose answers each test can replace. The tests push events such
 * as `sck:status` into the page, read the page's requests with `callsOf` and compare the dock's
 * state. Several let one answer throw and then run an action of the notice: a finish that has
 * begun stays in `dock.fields.finish`, so the next stop goes on from it. stopRecording returns at
 * once unless a recording is running, so handleRecord has to be awaited first.
 */
import { expect, test, vi } from 'vitest';
import { openRecordingDock, provideStreams } from '../testing/open-recording-dock';
import { handleRecord } from './record-action';
import { discardRecording, pauseRecording, resumeRecording } from './recording-controls';
import { stopRecording } from './stop-recording';

/**
 * Returns a function that throws, so the error comes only when the page calls that bridge member,
 * not while the test sets up its answers.
 */
const fail = (message: string) => () => {
  throw new Error(message);
};

test('a recording goes from the display to the editor, with its cursor and its pauses', async () => {
  // The answer may name `point` before its declaration, because its body runs only when the page
  // calls it, which is after the next line.
  const { dock, main, openedRecordings } = openRecordingDock({}, { stopCursorTracking: () => [point(900)] });
  const point = (timestamp: number) => ({ x: 0.5, y: 0.5, timestamp });
  await handleRecord(dock);
  expect(dock.state).toMatchObject({ view: 'recording', dockState: 'recording', recordingBackend: 'native-sck' });
  expect(main.callsOf('sckStart')).toEqual([[{ type: 'display', displayId: 1, fps: 60, resolution: '1080p' }]]);

  main.push('cursor-position-batch', [point(1)]);
  // Waits a moment, because a pause at the very start wouldn't be stored.
  await new Promise((resolve) => setTimeout(resolve, 10));
  pauseRecording(dock);
  // Asking for a pause changes nothing in the state. The dock counts as paused only once the
  // recorder has reported it.
  expect(dock.state.dockState).toBe('recording');
  main.push('sck:status', { status: 'paused' });
  expect(dock.state.dockState).toBe('paused');
  // Arrives during the pause, so it must be missing from the saved positions, which go straight
  // from point(1) to point(900).
  main.push('cursor-position-batch', [point(2)]);
  resumeRecording(dock);
  main.push('sck:status', { status: 'resumed' });

  await stopRecording(dock);
  // No camera was recorded, so the handoff has no `cameraPath`, and toEqual would fail if there
  // were one. A missing annotation, on the other hand, is sent as null.
  expect(openedRecordings()).toEqual([
    {
      videoPath: '/tmp/screen.mp4',
      cursorPath: '/tmp/cursor.json',
      annotationPath: null,
      hasMicAudio: false,
      recordingResolution: '1080p',
      displayDimensions: null,
    },
  ]);
  const [cursorJson] = main.callsOf('saveCursorData')[0]!;
  // Cursor timestamps are in milliseconds and slice markers in seconds, so the marker 0.9 is the
  // same moment as point(900).
  expect(JSON.parse(cursorJson)).toMatchObject({
    positions: [point(1), point(900)],
    screenWidth: screen.width,
    sliceMarkers: [0.9],
  });
  expect(dock.state).toMatchObject({ view: 'controls', dockState: 'idle', recordingBackend: 'idle', elapsedMs: 0 });
});

test('a recording that is stopped in a pause isn’t divided there', async () => {
  const { dock, main } = openRecordingDock();
  await handleRecord(dock);
  for (const [act, status] of [
    [pauseRecording, 'paused'],
    [resumeRecording, 'resumed'],
    [pauseRecording, 'paused'],
  ] as const) {
    // Waits a moment, because two pauses at the same time would be stored as one.
    await new Promise((resolve) => setTimeout(resolve, 10));
    act(dock);
    main.push('sck:status', { status });
  }
  // Both pauses have stored a marker by now. Nothing is recorded after the second one, so it would
  // divide nothing, and the saved track keeps only the first.
  expect(dock.fields.sliceMarkers).toHaveLength(2);
  await stopRecording(dock);
  expect(JSON.parse(main.callsOf('saveCursorData')[0]![0]).sliceMarkers).toHaveLength(1);
});

test.each(['sckStop', 'saveCursorData', 'openEditorWindow'] as const)(
  'a stop that fails at %s goes on from there when it is tried again',
  async (member) => {
    const { dock, main } = openRecordingDock();
    await handleRecord(dock);
    const working = main.answers[member];
    main.answers[member] = fail('ENOSPC: no space left on device, write');
    await stopRecording(dock);
    // `stopping` has to be false again after a failure, since stopRecording returns at once while
    // it is true and a retry would do nothing.
    expect(dock.state).toMatchObject({ view: 'recording', stopping: false });
    expect(dock.state.recordingNotice?.message).toContain('The disk is full.');

    Object.assign(main.answers, { [member]: working });
    // "Try again" is the last action of every notice about a failed stop, whether or not "Open
    // without cursor" stands before it. It returns no promise, so the test has to wait for the
    // state.
    dock.state.recordingNotice!.actions!.at(-1)!.run();
    await vi.waitFor(() => expect(dock.state.dockState).toBe('idle'));
    const calls = ['sckStop', 'saveCursorData', 'openEditorWindow'] as const;
    // Only the failed step is repeated. If saveCursorData fails, for example, the counts are 1, 2
    // and 1: the recorder isn't stopped a second time, and the editor is opened once.
    expect(calls.map((each) => main.callsOf(each).length)).toEqual(calls.map((each) => (each === member ? 2 : 1)));
    expect(dock.state.recordingNotice).toBeNull();
  },
);

// openInEditor sets `mayBeOpenInEditor` before it calls openEditorWindow. If that call fails, an
// editor may still be using the files, so discarding deletes none of them. A failure of
// saveCursorData comes earlier, when no editor knows the video, so it is deleted.
test.each([
  ['on a full disk leaves no video there', 'saveCursorData', [['/tmp/screen.mp4']]],
  ['for an editor that may have opened leaves it its files', 'openEditorWindow', []],
] as const)('a recording that is given up after its stop has failed %s', async (_case, member, deleted) => {
  const { dock, main } = openRecordingDock({}, { [member]: fail('no'), deleteFilePath: () => {} });
  await handleRecord(dock);
  await stopRecording(dock);
  await discardRecording(dock);
  expect(dock.state).toMatchObject({ view: 'controls', dockState: 'idle' });
  expect(main.callsOf('deleteFilePath')).toEqual(deleted);
});

test('no pen comes out once a recording ends, not even when its stop has failed', async () => {
  const { dock, main } = openRecordingDock({}, { saveCursorData: fail('no') });
  await handleRecord(dock);
  // Isn't awaited yet, so that the first toggle arrives while the stop is running. The second one
  // comes after the failure, when the view is still 'recording'.
  const stopped = stopRecording(dock);
  main.push('recording:toggle-draw');
  await stopped;
  main.push('recording:toggle-draw');
  expect(main.callsOf('openDrawOverlay')).toEqual([]);
});

test('strokes that a full disk has refused are saved with the cursor, once there is room', async () => {
  const full = fail('ENOSPC: no space left on device, write');
  const { dock, main, openedRecordings } = openRecordingDock(
    {},
    { saveCursorData: full, stopAnnotationRecording: full },
  );
  await handleRecord(dock);
  // Marks strokes as being recorded without opening the drawing overlay, so that the stop has
  // strokes to save.
  dock.fields.isRecordingAnnotations = true;
  await stopRecording(dock);
  // The unsaved cursor is what keeps the editor closed. Strokes alone wouldn't, because
  // saveAnnotations catches its failure and the recording opens without them.
  expect(openedRecordings()).toEqual([]);

  // Both answers succeed from here on. The retry has to ask for the strokes again too, or the
  // handoff would have a null `annotationPath`.
  Object.assign(main.answers, {
    saveCursorData: () => '/tmp/cursor.json',
    stopAnnotationRecording: () => '/tmp/strokes.json',
  });
  dock.state.recordingNotice!.actions!.at(-1)!.run();
  await vi.waitFor(() => expect(openedRecordings()).toHaveLength(1));
  expect(openedRecordings()[0]).toMatchObject({ cursorPath: '/tmp/cursor.json', annotationPath: '/tmp/strokes.json' });
});

test('a recording is worth more than its cursor', async () => {
  const { dock, openedRecordings } = openRecordingDock({}, { saveCursorData: fail('The disk is full.') });
  await handleRecord(dock);
  await stopRecording(dock);
  const { actions = [] } = dock.state.recordingNotice!;
  // Sets `omitsCursor` on the finish and stops again. saveCursor then gives null without another
  // attempt, so the answer that still fails no longer matters.
  actions.find(({ label }) => label === 'Open without cursor')!.run();
  await vi.waitFor(() => expect(openedRecordings()).toHaveLength(1));
  expect(openedRecordings()[0]).toMatchObject({ videoPath: '/tmp/screen.mp4' });
  expect(openedRecordings()[0]).not.toHaveProperty('cursorPath');
});

test('a recorder that ends by itself hands over what there is, and the person hears why', async () => {
  const { dock, main, openedRecordings } = openRecordingDock();
  await handleRecord(dock);
  // The recorder reports two errors for one end. The notice has to give the message of the first
  // as the reason, and the editor must still open only once.
  main.push('sck:status', { status: 'error', error: 'disk-full', message: 'The disk is full.' });
  main.push('sck:status', { status: 'error', error: 'recorder-ended', message: 'It has ended.' });
  await vi.waitFor(() => expect(dock.state.dockState).toBe('idle'));
  expect(openedRecordings()).toHaveLength(1);
  expect(dock.state.recordingNotice).toMatchObject({ title: 'The recording has ended' });
  expect(dock.state.recordingNotice?.message).toMatch(/^The disk is full\. /);
});

test('a person who goes on talking reads first that the recording has ended, until it is in the editor', async () => {
  const full = fail('ENOSPC: no space left on device, write');
  const { dock, main, openedRecordings } = openRecordingDock({}, { saveCursorData: full });
  await handleRecord(dock);
  main.push('sck:status', { status: 'error', error: 'disk-full', message: 'The disk is full.' });
  main.push('sck:status', { status: 'error', error: 'recorder-ended', message: 'It has stopped.' });
  const untilTold = (message: string) =>
    vi.waitFor(() => expect(dock.state.recordingNotice).toMatchObject({ title: 'The recording has ended', message }));
  // The ENOSPC error is described as "The disk is full.", which is also the reason for the end, so
  // describeStopFailure doesn't add it a second time.
  const unsaved = 'The disk is full. What was recorded until then is saved, but not the mouse cursor.';
  await untilTold(unsaved);
  dock.state.recordingNotice!.actions!.at(-1)!.run();
  // stopRecording clears the notice before it waits for anything, so this can't be satisfied by
  // the old notice with the same text.
  await untilTold(unsaved);
  dock.update({ recordingNotice: null });
  expect(dock.state.view).toBe('recording');

  main.answers.saveCursorData = () => '/tmp/cursor.json';
  // No reason is passed here, yet the notice still begins with the full disk: finishRecording
  // keeps the finish that exists, and `endReason` with it.
  await stopRecording(dock);
  await untilTold('The disk is full. What was recorded until then is open in the editor.');
  expect(openedRecordings()).toHaveLength(1);
});

test("the cursor's track begins with the first picture of the page's own recorder", async () => {
  provideStreams();
  const { dock, main } = openRecordingDock(
    { nativeRecorderEnabled: false },
    {
      // Reports a start of the video that is 400 ms later than the one the page has sent.
      recordingStreamFinish: ({ pictureTimes }) => ({
        videoPath: '/tmp/screen.mp4',
        filePath: '/tmp/screen.mp4',
        startedAtEpochMs: pictureTimes!.startedAtEpochMs + 400,
      }),
    },
  );
  await handleRecord(dock);
  main.push('cursor-position-batch', [
    { x: 0, y: 0, timestamp: 300 },
    { x: 1, y: 1, timestamp: 500 },
  ]);
  dock.fields.sliceMarkers.push(0.5);
  await stopRecording(dock);
  const track = JSON.parse(main.callsOf('saveCursorData')[0]![0]);
  // The track moves by those 400 ms: the position at 300 would lie before the video and is
  // dropped, 500 becomes 100, and the marker 0.5 becomes 0.1. That last subtraction isn't exact in
  // floating point, hence closeTo.
  expect(track).toMatchObject({ positions: [{ x: 1, timestamp: 100 }], sliceMarkers: [expect.closeTo(0.1, 6)] });
});

test("on a full disk the page's own recorder hands over what it has written", async () => {
  provideStreams();
  let writes = 0;
  const { dock, main, openedRecordings } = openRecordingDock(
    { nativeRecorderEnabled: false },
    {
      recordingStreamAppend: () => {
        writes += 1;
        // The first write succeeds, so there is something to hand over when the second one fails.
        if (writes > 1) throw new Error('ENOSPC: no space left on device, write');
      },
    },
  );
  await handleRecord(dock);
  // Nothing calls stopRecording here; the failed write has to end the recording. The recorder
  // works in real time, so its second write may take seconds.
  await vi.waitFor(() => expect(dock.state.recordingNotice?.message).toMatch(/^The disk is full\. /), 10_000);
  expect(main.callsOf('recordingStreamFinish')[0]![0].isCutShort).toBe(true);
  expect(openedRecordings()[0]).toMatchObject({ videoPath: '/tmp/screen.mp4' });
  expect(dock.state).toMatchObject({ view: 'controls', dockState: 'idle' });
});

// An answer without a video path counts as a lost recording, just like a stop that fails. The
// page's recorder fails even earlier, when it begins its file.
test.each([
  ['the system', true, { sckStop: fail('No active native recording') }],
  ['the system, stopped well,', true, { sckStop: () => ({ videoPath: '', duration: 0, backend: 'x11' }) }],
  ['the page', false, { recordingStreamBegin: fail('ENOSPC: no space left on device, open') }],
])('a recorder of %s that leaves nothing does not keep the dock', async (_case, nativeRecorderEnabled, answers) => {
  provideStreams();
  const { dock, main } = openRecordingDock({ nativeRecorderEnabled }, answers);
  await handleRecord(dock);
  main.push('sck:status', { status: 'error', error: 'recorder-ended', message: 'It has stopped.' });
  const title = 'The recording has ended';
  // The reason can be the pushed message or the full disk, depending on the recorder, so the
  // pattern accepts both.
  const message = expect.stringMatching(
    /^(It has stopped|The disk is full)\. Nothing of the recording could be saved\.$/,
  );
  await vi.waitFor(() => expect(dock.state.recordingNotice).toMatchObject({ title, message }));
  // After a LostRecordingError there is nothing to try again, so the dock returns to its controls.
  // Other failures keep the view on 'recording'.
  expect(dock.state).toMatchObject({ view: 'controls', dockState: 'idle' });
});

test('a recording of the page without any picture is lost, which the person reads in plain words', async () => {
  provideStreams();
  const recordingStreamFinish = fail('Recording stream finished without data');
  const { dock } = openRecordingDock({ nativeRecorderEnabled: false }, { recordingStreamFinish });
  await handleRecord(dock);
  await stopRecording(dock);
  // The user has stopped this recording, so `endReason` is null and the title stays as it is.
  // toEqual also makes sure that no action is offered.
  expect(dock.state.recordingNotice).toEqual({
    title: 'The recording is lost',
    message: 'The recorder has left no video.',
  });
});

test('the camera is recorded beside the screen, and the editor hears how they fit together after each pause', async () => {
  provideStreams();
  const { dock, main, openedRecordings } = openRecordingDock(
    { selectedCameraId: 'camera' },
    {
      recordingStreamFinish: () => ({ videoPath: '', filePath: '/tmp/camera.mp4', startedAtEpochMs: 5250 }),
    },
  );
  await handleRecord(dock);
  main.push('sck:status', { status: 'firstSample', firstSampleWallClock: 5000 });
  // Waits until the camera's recorder has really written something, so that the pause falls into a
  // running camera recording.
  await vi.waitFor(() => expect(main.callsOf('recordingStreamAppend').length).toBeGreaterThan(0), 10_000);
  // The screen recorder reports that it paused 300 ms ago, and that it resumed 100 ms ago.
  pauseRecording(dock);
  main.push('sck:status', { status: 'paused', wallClock: Date.now() - 300 });
  resumeRecording(dock);
  main.push('sck:status', { status: 'resumed', wallClock: Date.now() - 100 });
  await stopRecording(dock);
  expect(main.callsOf('recordingStreamFinish')[0]![0].pictureTimes).toEqual({
    startedAtEpochMs: expect.any(Number),
    takenAtEpochMs: expect.any(Array),
  });
  // The camera starts at 5250 and the screen at 5000, which gives 0.25 s. The screen's pause
  // lasted 300 - 100 = 200 ms, while the camera pauses and resumes almost at once, so the shift is
  // about -0.2 s. closeTo with one digit allows for less than 0.05 s of running time.
  expect(openedRecordings()[0]).toMatchObject({
    cameraPath: '/tmp/camera.mp4',
    cameraStartOffsetSeconds: 0.25,
    cameraPauseShiftsSeconds: [expect.closeTo(-0.2, 1)],
  });
});

/**
 * The message is empty, so the notice can take its explanation only from the error's name.
 */
const refuse = (name: string) => () => {
  throw new DOMException('', name);
};

test.each([
  ['is in use', /another application/i, () => provideStreams(refuse('NotReadableError'))],
  ['is not allowed', /System Settings/, () => provideStreams(refuse('NotAllowedError'))],
  ['is not connected', /isn't connected/, () => provideStreams(refuse('OverconstrainedError'))],
  ['is unplugged', /disconnected/, () => provideStreams()],
])('a camera that %s does not cost the recording', async (_case, reason, provide) => {
  // The streams are provided here and not while the table is built, so each case has its own.
  const getUserMedia = provide();
  const { dock, openedRecordings } = openRecordingDock({ selectedCameraId: 'camera' });
  await handleRecord(dock);
  for (const { value } of getUserMedia.mock.results) {
    // A refused request becomes null and has no tracks to end. Only the unplugged camera gets past
    // this with a stream.
    const stream = await value.catch(() => null);
    // Simulates an unplugged camera. The browser only emits "ended" if a track ends by itself.
    for (const track of stream?.getTracks() ?? []) {
      track.stop();
      track.dispatchEvent(new Event('ended'));
    }
  }
  await vi.waitFor(() => expect(dock.state.recordingNotice?.title).toBe('Recording without the camera'));
  expect(dock.state.recordingNotice?.message).toMatch(reason);
  expect(dock.state.dockState).toBe('recording');
  await stopRecording(dock);
  expect(openedRecordings()).toHaveLength(1);
});
