/*
 * Drives the dock from a click on Record through preparation, countdown, start, restart and
 * cancellation, and checks both its state and its requests to a simulated main process. The second
 * argument of `openRecordingDock` sets how that process answers. `main.callsOf` gives one list of
 * arguments per call, `main.push` delivers an event, and `main.answers` can be replaced between
 * two starts. Tests that depend on the countdown or a time limit use fake timers, because
 * `handleRecord` resolves as soon as the countdown has begun and the recorder starts later.
 */
import { expect, test, vi } from 'vitest';
import { createDefaultAppPreferences } from '#contracts/application/preferences';
import { selectMicrophone } from '../dock-devices';
import type { Dock } from '../dock-store';
import { openRecordingDock, provideStreams } from '../testing/open-recording-dock';
import { cancelCountdown } from './begin-recording';
import { handleRecord } from './record-action';
import { discardRecording, restartRecording } from './recording-controls';
import { stopRecording } from './stop-recording';

/**
 * Builds an answer that throws only when the dock calls it, so the failure happens in the middle
 * of a start and not while the test is set up.
 */
const fail = (message: string) => () => {
  throw new Error(message);
};
const display = {
  id: 1,
  x: 0,
  y: 0,
  width: 1280,
  height: 800,
  scaleFactor: 1,
  internal: true,
  primary: true,
  label: '',
};
/**
 * Relative to a display when it serves as an area, but global when it is sent as the bounds of a
 * picked window or display.
 */
const rect = { x: 100, y: 50, width: 640, height: 360 };
const getAreaRect = () => ({ displayId: 2, ...rect });

/** Waits until the pending requests are answered. */
const settle = () => vi.advanceTimersByTimeAsync(0);

test('each second of the countdown ticks, and the recorder starts at its end', async () => {
  vi.useFakeTimers();
  const { dock, main } = openRecordingDock({ countInSeconds: 2 });
  await handleRecord(dock);
  await settle();
  const seen = [dock.state.countdown];
  await vi.advanceTimersByTimeAsync(1000);
  seen.push(dock.state.countdown);
  // Stops at 1999 ms, one millisecond before the second tick ends. This proves that the recorder
  // waits for the full two seconds, and the next step of 1 ms starts it.
  await vi.advanceTimersByTimeAsync(999);
  expect(seen).toEqual([2, 1]);
  expect(main.callsOf('playRecordingSound')).toHaveLength(2);
  expect(main.callsOf('sckStart')).toHaveLength(0);
  await vi.advanceTimersByTimeAsync(1);
  expect(main.callsOf('sckStart')).toHaveLength(1);
  expect(dock.state).toMatchObject({ view: 'recording', countdown: null, countdownActive: false });
});

// Cancelling must work in both phases: during preparation, when `countdownActive` is set but no
// number is shown, and between two ticks. In both, the cancelled generation makes `isCurrent`
// return false after the next wait.
test.each([
  ['while its overlays close', 0],
  ['while it counts', 1500],
])('a countdown that is called off %s starts nothing', async (_case, afterMs) => {
  vi.useFakeTimers();
  const { dock, main } = openRecordingDock({ countInSeconds: 3, captureMode: 'area' }, { getAreaRect });
  const begun = handleRecord(dock);
  if (afterMs > 0) await vi.advanceTimersByTimeAsync(afterMs);
  else await vi.waitUntil(() => dock.state.countdownActive);
  cancelCountdown(dock);
  await begun;
  // Runs well past the three seconds of the countdown, so that a timer that survived the
  // cancellation would show up as a call of `sckStart`.
  await vi.advanceTimersByTimeAsync(5000);
  expect(main.callsOf('sckStart')).toHaveLength(0);
  // The pattern ignores case and so matches both locking and unlocking. The last such call has to
  // be the unlock, or the overlay would keep letting clicks through after the cancellation.
  expect(main.calls.findLast(({ member }) => /lockAreaOverlay/i.test(member))?.member).toBe('unlockAreaOverlay');
  expect(dock.state).toMatchObject({ view: 'controls', countdown: null, countdownActive: false });
});

test('a recording that starts before the microphones are known says that it has none, unless none is wanted', async () => {
  const appPreferences = { ...createDefaultAppPreferences(false), microphoneEnabledByDefault: true };
  const startRecording = async (prepare: (dock: Dock) => void) => {
    const { dock } = openRecordingDock({ appPreferences });
    prepare(dock);
    await handleRecord(dock);
    return dock.state.recordingNotice?.title;
  };
  // Only the untouched dock gets the notice. Choosing no microphone is a decision, and an empty
  // device list is an answer, so nothing is awaited in the other two cases.
  expect(await startRecording(() => {})).toBe('Recording without a microphone');
  expect(await startRecording((dock) => selectMicrophone(dock, null))).toBeUndefined();
  expect(await startRecording((dock) => dock.update({ prefetchedMicDevices: [] }))).toBeUndefined();
});

test('a second click on Record starts no second recorder', async () => {
  const { dock, main } = openRecordingDock();
  // Covers two moments: a click while the first one is still preparing the screen, and a click
  // once the recorder runs. Neither may replace the running recording or show a failure.
  await Promise.all([handleRecord(dock), handleRecord(dock)]);
  await handleRecord(dock);
  expect(main.callsOf('sckStart')).toHaveLength(1);
  expect(dock.state).toMatchObject({ dockState: 'recording', failure: null });
});

test('an area is recorded where its display lies', async () => {
  const { dock, main, openedRecordings } = openRecordingDock({ captureMode: 'area' }, { getAreaRect });
  await handleRecord(dock);
  expect(main.callsOf('sckStart')[0]![0]).toMatchObject({ type: 'display', displayId: 2, cropRect: rect });
  // The crop stays relative to the display, while the cursor is tracked in global coordinates.
  // Display 2 starts at x = 1600 here, so 100 becomes 1700, and y stays 50.
  expect(main.callsOf('startCursorTracking')[0]![0]).toEqual({ ...rect, x: 1700 });
  await stopRecording(dock);
  expect(openedRecordings()[0].displayDimensions).toEqual({ width: 640, height: 360 });
});

test.each([
  ['nothing is selected', null],
  ['the overlay has just left the area’s display', { ...getAreaRect(), displayId: 3 }],
])('when %s, the person is asked to draw', async (_case, selected) => {
  const { dock, main } = openRecordingDock({ captureMode: 'area' }, { getAreaRect: () => selected });
  // A remembered area must not stand in for a missing selection, nor for one whose display differs
  // (3 instead of 2). The overlay opens without arguments, so no area is preset.
  dock.fields.rememberedAreaRect = getAreaRect();
  await handleRecord(dock);
  expect(main.callsOf('openAreaOverlay')).toEqual([[]]);
  expect(main.callsOf('sckStart')).toEqual([]);
});

test('the area of a discarded recording stays in view for the next one', async () => {
  const { dock, main } = openRecordingDock({ captureMode: 'area' }, { getAreaRect });
  await handleRecord(dock);
  await discardRecording(dock);
  // Unlocking without closing keeps the area on screen and makes it editable again.
  expect(main.callsOf('unlockAreaOverlay')).toHaveLength(1);
  expect(main.callsOf('closeAreaOverlay')).toHaveLength(0);
  expect(dock.state).toMatchObject({ view: 'controls', captureMode: 'area' });
});

test('a picked window is recorded with what is drawn on it, even if that can not be kept', async () => {
  const { dock, main } = openRecordingDock(
    { captureMode: 'window', showDesktopIcons: false },
    { startAnnotationRecording: fail('No.') },
  );
  await handleRecord(dock);
  expect(main.callsOf('openWindowSelect')).toEqual([[{ intent: 'record', takesKeyboard: true }]]);
  main.push('window-selected', {
    sourceId: 'window:7:0',
    windowId: 7,
    captureBounds: { ...rect },
    previewBounds: null,
    previewViewport: null,
  });
  // The recording starts in response to the pushed event, after `handleRecord` has already
  // resolved, so the test has to poll for it.
  await vi.waitFor(() => expect(dock.state.dockState).toBe('recording'));
  expect(main.callsOf('sckStart')[0]![0]).toMatchObject({ type: 'window', windowId: 7 });
  expect(main.callsOf('startAnnotationRecording')).toEqual([[{ windowId: 7 }]]);
  // The setting asks for hidden icons, but `applyIconChoice` returns early for a request with a
  // `windowId`, because hiding them would close the Finder's windows.
  expect(main.callsOf('hideDesktopIcons')).not.toContainEqual([true]);
  expect(main.callsOf('sckTerminate')).toHaveLength(0);
});

test('when the recorder of the system fails, the page records from then on, but never in place of a microphone', async () => {
  const getUserMedia = provideStreams();
  const { dock, main, openedRecordings } = openRecordingDock({}, { sckStart: fail('Broken.') });
  await handleRecord(dock);
  expect(dock.state).toMatchObject({ recordingBackend: 'media-recorder', failure: null });
  expect(getUserMedia.mock.calls[0]![0]).toMatchObject({
    video: { mandatory: { chromeMediaSourceId: 'screen:1:0', maxFrameRate: 60, maxWidth: 1920, maxHeight: 1920 } },
  });
  // Waits for the first piece of video to reach the main process, so that the stop has something
  // to finish.
  await vi.waitFor(() => expect(main.callsOf('recordingStreamAppend').length).toBeGreaterThan(0));
  await stopRecording(dock);
  expect(openedRecordings()[0]).toMatchObject({ videoPath: '/tmp/screen.mp4', cursorPath: '/tmp/cursor.json' });

  // With a microphone selected, the same failure is shown to the user instead of switching to the
  // page's recorder. The second call of `sckStart` is this new attempt.
  dock.update({ selectedMicId: 'mic' });
  await handleRecord(dock);
  expect(main.callsOf('sckStart')).toHaveLength(2);
  expect(dock.state).toMatchObject({ view: 'controls', failure: { message: 'Broken.' } });
});

test('the page, too, records an area where its display lies', async () => {
  provideStreams();
  const answers = {
    getAreaRect,
    sckStart: fail('Broken.'),
    // The displays differ in size so that a mix-up is noticed: measured against the first one, the
    // area would cover 0.4 of the width and 0.36 of the height.
    getDisplays: () => [
      { ...display, width: 1600, height: 1000 },
      { ...display, id: 2 },
    ],
  };
  const { dock, main } = openRecordingDock({ captureMode: 'area' }, answers);
  await handleRecord(dock);
  expect(main.callsOf('getPrimaryScreenSourceId')).toEqual([[2]]);
  // The area covers 0.5 of the width and 0.45 of the height of a stream with 320 × 180 pixels.
  const [track] = dock.fields.screenRecorder!.stream.getVideoTracks();
  expect(track!.getSettings()).toMatchObject({ width: 160, height: 81 });
});

test.each([
  ['sckStart', 'Native recording already in progress'],
  ['startCursorTracking', 'No cursor.'],
] as const)('a start that fails at %s leaves nothing behind and says why', async (member, message) => {
  const { dock, main } = openRecordingDock(
    { showDesktopIcons: false, selectedMicId: 'mic' },
    { [member]: fail(message) },
  );
  await handleRecord(dock);
  expect(dock.state).toMatchObject({
    view: 'controls',
    dockState: 'idle',
    failure: { title: "Couldn't start recording", message },
  });
  // If `sckStart` itself fails, there is no recorder to terminate. If the cursor tracking fails,
  // the recorder already runs and has to be ended exactly once.
  expect(main.callsOf('sckTerminate')).toHaveLength(member === 'sckStart' ? 0 : 1);
  expect(main.callsOf('hideDesktopIcons').at(-1)).toEqual([false]);
});

test('a restart keeps the desktop icons hidden, and shows them again if it is called off', async () => {
  const { dock, main } = openRecordingDock({ showDesktopIcons: false });
  await handleRecord(dock);
  // Set only after the first start, so that the restart stops in a countdown that can be
  // cancelled.
  dock.update({ countInSeconds: 3 });
  await restartRecording(dock);
  expect(main.callsOf('sckTerminate')).toHaveLength(1);
  expect(main.callsOf('hideDesktopIcons')).not.toContainEqual([false]);
  cancelCountdown(dock);
  // Needs no wait, because `restoreDockFromHiddenState` asks for the icons before its first
  // `await`.
  expect(main.callsOf('hideDesktopIcons').at(-1)).toEqual([false]);
});

test.each([null, 1])(
  'the desktop icons are gone before the recorder starts, with a countdown of %s',
  async (countInSeconds) => {
    vi.useFakeTimers();
    const hidden = Promise.withResolvers<void>();
    const { dock, main } = openRecordingDock(
      { showDesktopIcons: false, countInSeconds },
      { hideDesktopIcons: () => hidden.promise },
    );
    const begun = handleRecord(dock);
    // Stays below the limit of 3000 ms, after which the start would go on without the Finder. The
    // countdown must not have begun either, since `prepareScreen` comes before it.
    await vi.advanceTimersByTimeAsync(2500);
    expect([main.callsOf('sckStart').length, dock.state.countdown]).toEqual([0, null]);
    hidden.resolve();
    await begun;
    await vi.advanceTimersByTimeAsync(1000);
    expect(dock.state.dockState).toBe('recording');
  },
);

test('a Finder that does not answer holds no recording up for long', async () => {
  vi.useFakeTimers();
  const { dock } = openRecordingDock({ showDesktopIcons: false }, { hideDesktopIcons: () => new Promise(() => {}) });
  void handleRecord(dock);
  // Exactly `ICONS_LIMIT_MS`: the timeout wins the race against an answer that never comes.
  await vi.advanceTimersByTimeAsync(3000);
  expect(dock.state.dockState).toBe('recording');
});

test('a second click while a recording waits for the desktop icons opens no picker over it', async () => {
  const hidden = Promise.withResolvers<void>();
  const { dock, main } = openRecordingDock(
    { showDesktopIcons: false },
    { hideDesktopIcons: () => hidden.promise, getDisplays: () => [display, { ...display, id: 2 }] },
  );
  main.push('display-selected', { displayId: 2, bounds: { ...rect } });
  // With two displays, a normal click on Record would open the picker. Here the picked display is
  // already waiting for the icons, so the click has to be ignored.
  await handleRecord(dock);
  hidden.resolve();
  await vi.waitFor(() => expect(dock.state.dockState).toBe('recording'));
  expect(main.callsOf('openDisplaySelect')).toEqual([]);
});

test('Escape calls off a recording without a countdown that waits for the desktop icons', async () => {
  const hidden = Promise.withResolvers<void>();
  const { dock, main } = openRecordingDock({ showDesktopIcons: false }, { hideDesktopIcons: () => hidden.promise });
  const begun = handleRecord(dock);
  // Makes sure that the preparation is under way before Escape arrives. `countdownActive` is set
  // even without a countdown, which lets Escape cancel it.
  await vi.waitFor(() => expect(main.callsOf('hideDesktopIcons')).toEqual([[true]]));
  main.push('dock:esc-fired');
  hidden.resolve();
  await begun;
  expect(main.callsOf('hideDesktopIcons')).toEqual([[true], [false]]);
  expect(main.callsOf('sckStart')).toEqual([]);
  expect(dock.state).toMatchObject({ view: 'controls', countdownActive: false });
});

test('what is switched on or off during the countdown counts, and the picked display stays', async () => {
  vi.useFakeTimers();
  const hidden = Promise.withResolvers<void>();
  const { dock, main } = openRecordingDock(
    { countInSeconds: 3, selectedMicId: 'mic' },
    { hideDesktopIcons: (isHidden) => (isHidden ? hidden.promise : undefined) },
  );
  main.push('display-selected', { displayId: 2, bounds: { ...rect } });
  await vi.advanceTimersByTimeAsync(1500);
  // Changed after the first tick. `countDown` applies the icon setting again after each second,
  // and `startRecordingNow` replaces the inputs of the request with the current ones.
  dock.update({ selectedMicId: null, fps: 30, showDesktopIcons: false });
  await vi.advanceTimersByTimeAsync(2000);
  // At 3500 ms the countdown is over, but the start still waits for the icons, as the limit that
  // began at the last tick ends at 6000 ms.
  expect([main.callsOf('hideDesktopIcons').at(-1), main.callsOf('sckStart')]).toEqual([[true], []]);
  hidden.resolve();
  await vi.advanceTimersByTimeAsync(0);
  expect(main.callsOf('sckStart')).toEqual([[{ type: 'display', displayId: 2, fps: 30, resolution: '1080p' }]]);
  expect(main.callsOf('startCursorTracking')[0]![0]).toEqual(rect);
});

test.each([
  ['window', { windowId: 7 }, 'openWindowSelect'],
  ['full-screen', { displayId: 2 }, 'openDisplaySelect'],
] as const)(
  'a restart records the same %s where it is now, and asks only if it is gone',
  async (captureMode, target, pick) => {
    const moved = { x: 1700, y: 90, width: 800, height: 600 };
    const { dock, main } = openRecordingDock(
      { captureMode },
      {
        getWindowBounds: () => [{ ...moved, id: 7, name: '', owner: '' }],
        getDisplays: () => [display, { ...display, ...moved, id: 2 }],
      },
    );
    await handleRecord(dock);
    if (captureMode === 'window') {
      const nothingElse = { sourceId: 'window:7:0', previewBounds: null, previewViewport: null };
      main.push('window-selected', { windowId: 7, captureBounds: { ...rect }, ...nothingElse });
    } else main.push('display-selected', { displayId: 2, bounds: { ...rect } });
    await vi.waitFor(() => expect(dock.state.dockState).toBe('recording'));

    await restartRecording(dock);
    expect(main.callsOf('sckStart').map(([options]) => options)).toMatchObject([target, target]);
    // The first start uses the bounds from the pick. The restart looks them up again, so the
    // cursor is tracked where the target has moved.
    expect(main.callsOf('startCursorTracking').map(([place]) => place)).toEqual([rect, moved]);
    expect(main.callsOf(pick)).toHaveLength(1);

    // Removes window 7 and display 2, so the restart has no target left and must open the picker a
    // second time.
    main.answers.getWindowBounds = () => [];
    main.answers.getDisplays = () => [display, { ...display, id: 3 }];
    await restartRecording(dock);
    expect(main.callsOf(pick)).toHaveLength(2);
  },
);

test('a restart records the only display again, also when another one has become the primary display', async () => {
  const { dock, main } = openRecordingDock({}, { getDisplays: () => [display] });
  await handleRecord(dock);
  const { x, y, width, height } = { ...display, x: -1280 };
  Object.assign(main.answers, {
    getDisplays: () => [
      { ...display, id: 2 },
      { ...display, x },
    ],
    getDisplayId: () => 2,
  });
  await restartRecording(dock);
  expect(main.callsOf('sckStart').map(([options]) => options)).toMatchObject([{ displayId: 1 }, { displayId: 1 }]);
  // Null stands for the primary display. Display 1 has lost that role at the restart, so its
  // rectangle must be given explicitly: x = −1280, y = 0, 1280 × 800.
  expect(main.callsOf('startCursorTracking').map(([place]) => place)).toEqual([null, { x, y, width, height }]);
  expect(main.callsOf('openDisplaySelect')).toEqual([]);
});

test('a dock that an editor hides before the recorder runs comes back with the recording', async () => {
  vi.useFakeTimers();
  const { dock, main } = openRecordingDock(
    { countInSeconds: 1 },
    {
      sckStart() {
        dock.update({ dockOnScreen: false });
        return { outputPath: '/tmp/screen.mp4' };
      },
      showDock: () => dock.update({ dockOnScreen: true }),
    },
  );
  await handleRecord(dock);
  dock.update({ dockOnScreen: false });
  const shownBefore = main.callsOf('showDock').length;
  await vi.advanceTimersByTimeAsync(1000);
  expect(dock.state.dockState).toBe('recording');
  // One call comes when the pending bar appears, the other from `finalizeRecordingStart`, because
  // the simulated `sckStart` hides the dock again in between.
  expect(main.callsOf('showDock')).toHaveLength(shownBefore + 2);
  expect(dock.state.dockOnScreen).toBe(true);
});

test('nothing lies over the bar of a recording, also if it was opened during the countdown', async () => {
  vi.useFakeTimers();
  const { dock } = openRecordingDock({ countInSeconds: 1, settingsOpen: true });
  await handleRecord(dock);
  expect(dock.state).toMatchObject({ countdown: 1, settingsOpen: false });
  // Opened after `beginRecordingOrCountdown` has closed the modals, so only the second closing in
  // `showPendingRecordingBar` can remove it.
  dock.update({ accountOpen: true });
  await vi.advanceTimersByTimeAsync(1000);
  expect(dock.state).toMatchObject({ view: 'recording', accountOpen: false });
});
