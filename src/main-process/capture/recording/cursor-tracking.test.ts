/*
 * Checks the times, places and delivery of the cursor samples taken during a recording. The tests
 * send requests as the dock does, play the recorder's events through `followRecorder`, and compare
 * the batches sent to the dock plus the tail that stopping returns. Getters in place of the
 * recorder and the annotation module read variables that each test sets. Most tests run on fake
 * timers, so sample times are exact multiples of 16 ms, while tests with helper processes or file
 * writes switch to real ones. The tracker is a single shared object and must be stopped after each
 * test.
 */
import { existsSync, writeFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import path from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { Rectangle } from '#contracts/base/geometry';
import type { CursorPoint } from '#contracts/capture/cursor-data';
import { appWindows } from '../../app-state';
import { ensureRecordingsTempDir } from '../../shell/files/managed-folders';
import { markTrustedWindow } from '../../shell/ipc/trusted-senders';
import { app, BrowserWindow, ipcMain, screen } from '../../testing/electron-double';
import { provideHelper } from '../../testing/provide-helper';
import { temporaryFolder } from '../../testing/temporary-folder';
import { dockState } from '../dock/dock-state';
import { replaceNeighbours } from '../testing/replace-neighbours';
import { readCursorJournal } from './cursor-journal';
import { cursorTracker, registerCursorTracking } from './cursor-tracking';
import { recordingsFolder } from './recordings-folder';

/**
 * With the fake clock set to this time, a start without a time of its own counts from here, so a
 * sample's timestamp equals the milliseconds that a test has advanced.
 */
const START = 1_700_000_000_000;
const area = { x: 100, y: 50, width: 800, height: 400 };

let dock: BrowserWindow;
/**
 * Null means that no native recorder runs, so batches go out at once. An object whose time is null
 * makes the tracker hold its samples back until the first frame is reported.
 */
let recording: { firstSampleWallClock: number | null } | null;
let outputPath: string;
let recordedWindowBounds: Rectangle | null;
let firstWindowBounds: Rectangle | null;

registerCursorTracking();
// Getters rather than plain values, because the tests reassign these variables while tracking is
// running and the tracker must see the new value at its next sample.
replaceNeighbours({
  screenRecorder: {
    get recording() {
      return recording && { ...recording, outputPath };
    },
  },
  annotationRecording: {
    get recordedWindowBounds() {
      return recordedWindowBounds;
    },
    get firstWindowBounds() {
      return firstWindowBounds;
    },
  },
});

beforeEach(() => {
  vi.useFakeTimers({ now: START });
  recording = null;
  outputPath = path.join(temporaryFolder(), 'sck-17.mp4');
  recordedWindowBounds = null;
  firstWindowBounds = null;
  dock = new BrowserWindow();
  markTrustedWindow(dock as never, 'app');
  appWindows.dock = dock as never;
  screen.cursor = { x: 500, y: 250 };
});
afterEach(() => {
  // Stops before the real timers return, because the intervals belong to the fake clock. It also
  // ends the helper processes that a test has started.
  cursorTracker.stop();
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

const request = (channel: string, ...args: unknown[]) => ipcMain.request(dock.webContents, channel, args);
const start = (captureRect?: object) => request('start-cursor-tracking', captureRect);
const stop = () => request('stop-cursor-tracking') as Promise<CursorPoint[]>;
/**
 * Each sent message is a channel name followed by its arguments. The dock gets nothing but cursor
 * batches in these tests, so the name is skipped.
 */
const batches = () => dock.webContents.sent.map(([, points]) => points as CursorPoint[]);
const times = (points: CursorPoint[]) => points.map(({ timestamp }) => timestamp);

test('samples come every 16 ms, in batches every 250 ms, and each of them once', async () => {
  await start(area);
  vi.advanceTimersByTime(600);
  // The flush at 250 ms finds the samples from 16 to 240, which are 15, and the one at 500 ms
  // those from 256 to 496, which are 16. The six from 512 to 592 are still pending and come back
  // from the stop, which makes 37.
  expect(batches().map(({ length }) => length)).toEqual([15, 16]);
  const all = [...batches().flat(), ...(await stop())];
  expect(times(all)).toEqual(Array.from({ length: 37 }, (_, index) => (index + 1) * 16));
  expect(all[0]).toEqual({ x: 0.5, y: 0.5, timestamp: 16, pressed: false, cursorType: 'default' });
  vi.advanceTimersByTime(1000);
  expect(batches()).toHaveLength(2);
  expect(await stop()).toEqual([]);
});

test("the track of a page's own recording begins with its video", async () => {
  await request('start-cursor-tracking', area, START - 80);
  // Only the tick at 16 ms has passed. The clock started 80 ms before the tracking, so this sample
  // gets 80 + 16 = 96.
  vi.advanceTimersByTime(20);
  expect(times(await stop())).toEqual([96]);
});

// The first cursor is exactly on the lower left corner, (450 - 50) / 400 = 1, and the edge still
// counts as inside. One point further left is outside and is clamped to 0. Without a given area
// the whole primary display is recorded, and then even a cursor beyond it gets no mark: 1500 /
// 1000 is just clamped to 1.
test.each([
  [area, { x: 100, y: 450 }, { x: 0, y: 1 }, undefined],
  [area, { x: 99, y: 250 }, { x: 0, y: 0.5 }, true],
  [area, { x: 2000, y: -9 }, { x: 1, y: 0 }, true],
  [undefined, { x: 400, y: 1500 }, { x: 0.25, y: 1 }, undefined],
])('in the area %j the cursor at %j is at %j', async (captureRect, cursor, place, outsideBounds) => {
  screen.cursor = cursor;
  await start(captureRect);
  vi.advanceTimersByTime(16);
  const [point] = await stop();
  expect(point).toMatchObject(place);
  expect(point!.outsideBounds).toBe(outsideBounds);
});

test('the cursor keeps its place in the video of a window that moves and gets another size', async () => {
  // Starts recording a window that was smaller when the user picked it.
  await start({ ...area, height: 100 });
  // Set after the start, so that the window's bounds take over from the area given there. With the
  // old height of 100, the first cursor would be at y = 1 instead of (150 - 50) / 400 = 0.25.
  firstWindowBounds = area;
  const moved = { ...area, x: 1100, y: 250 };
  const cases: [Rectangle | null, { x: number; y: number }][] = [
    [area, { x: 300, y: 150 }],
    [moved, { x: 1300, y: 350 }],
    [moved, { x: 300, y: 350 }],
    // Window and cursor after the window has become square, so that it fills only the middle half of the video's width.
    [
      { x: 0, y: 0, width: 800, height: 800 },
      { x: 400, y: 200 },
    ],
    [
      { x: 0, y: 0, width: 800, height: 800 },
      { x: 800, y: 800 },
    ],
    // The window isn't on screen, so its last position counts.
    [null, { x: 400, y: 200 }],
  ];
  for (const [bounds, cursor] of cases) {
    recordedWindowBounds = bounds;
    screen.cursor = cursor;
    vi.advanceTimersByTime(16);
  }
  const places = (await stop()).map(({ x, y, outsideBounds = false }) => [x, y, outsideBounds]);
  const inside = [0.25, 0.25, false];
  // In the square window's case the video keeps its shape of 2:1, so at a height of 800 it spans
  // 1600 points, from x = -400 to 1200. The cursor at 400 is then at 800 / 1600 = 0.5, and the one
  // at 800 is at 1200 / 1600 = 0.75.
  expect(places).toEqual([inside, inside, [0, 0.25, true], [0.5, 0.25, false], [0.75, 1, false], [0.5, 0.25, false]]);
});

test.each([
  ['a part of a display', area, [300, 150], [-1300, 150]],
  ['a whole display', undefined, [400, 250], [-1200, 250]],
])('the cursor keeps its place in the video of %s that is moved', async (_what, captureRect, before, after) => {
  const { displays } = screen;
  onTestFinished(() => {
    screen.displays = displays;
  });
  const sampleAt = ([x, y]: number[]) => {
    screen.cursor = { x: x!, y: y! };
    vi.advanceTimersByTime(16);
  };
  await start(captureRect);
  sampleAt(before);
  const [recorded] = displays;
  // Another display takes over the old place, so the recorded one can only be found by its id.
  const other = { ...recorded, id: 2 };
  screen.displays = [other, { ...recorded, bounds: { x: -1600, y: 0, width: 1600, height: 1000 } }];
  sampleAt(after);
  // Disconnects the recorded display.
  screen.displays = [other];
  sampleAt(after);
  // The moved display shifts the area by -1600, to x = -1500, so the cursor at -1300 is again at
  // 200 / 800 = 0.25. Once the display is gone, the last known area stays in use, which is why the
  // third sample is equal too.
  expect((await stop()).map(({ x, y }) => [x, y])).toEqual(Array(3).fill([0.25, 0.25]));
});

test('a pause leaves no gap, and a second one changes nothing', async () => {
  await start(area);
  vi.advanceTimersByTime(32);
  await request('pause-cursor-tracking');
  vi.advanceTimersByTime(1000);
  await request('pause-cursor-tracking');
  vi.advanceTimersByTime(1000);
  await request('resume-cursor-tracking');
  await request('resume-cursor-tracking');
  vi.advanceTimersByTime(16);
  // The clock stands still at 32 from the first pause to the first resume, so the next tick, 16 ms
  // later, gives 48. If the second pause counted from its own time, the sample would come later.
  expect(times([...batches().flat(), ...(await stop())])).toEqual([16, 32, 48]);
});

test('a second start begins anew', async () => {
  await start(area);
  vi.advanceTimersByTime(100);
  await start(area);
  vi.advanceTimersByTime(32);
  expect(times(await stop())).toEqual([16, 32]);
});

test('tracking ends with the dock, and needs one', async () => {
  await start(area);
  vi.advanceTimersByTime(100);
  // The next tick finds the window destroyed and stops the tracker by itself. That stop has
  // already taken the pending samples, so the explicit one returns an empty list.
  dock.destroy();
  vi.advanceTimersByTime(16);
  expect(vi.getTimerCount()).toBe(0);
  expect(cursorTracker.stop()).toEqual([]);

  dock = new BrowserWindow();
  markTrustedWindow(dock as never, 'app');
  // `appWindows.dock` still holds the destroyed window, so the request is accepted but starts no
  // timers.
  await start(area);
  expect(vi.getTimerCount()).toBe(0);
});

test.each([
  ['was known before the tracking began', START - 40],
  ['is reported later', null],
])('samples count from the first picture when its time %s', async (_case, firstSampleWallClock) => {
  recording = { firstSampleWallClock };
  await start(area);
  vi.advanceTimersByTime(300);
  if (firstSampleWallClock === null) {
    // The flush at 250 ms has passed, but nothing may be sent yet, because a sample can't be
    // shifted any more once the dock has it.
    expect(batches()).toEqual([]);
    cursorTracker.followRecorder({ status: 'firstSample', firstSampleWallClock: START - 40 });
  }
  vi.advanceTimersByTime(200);
  expect(times([...batches().flat(), ...(await stop())])).toEqual(
    Array.from({ length: 31 }, (_, index) => 40 + (index + 1) * 16),
  );
});

test('samples from before the first picture are left out', async () => {
  recording = { firstSampleWallClock: null };
  await start(area);
  vi.advanceTimersByTime(64);
  cursorTracker.followRecorder({ status: 'firstSample', firstSampleWallClock: START + 40 });
  // The samples at 16, 32, 48 and 64 are shifted by -40 to -24, -8, 8 and 24. Negative times lie
  // before the video and are dropped.
  expect(times(await stop())).toEqual([8, 24]);
});

test('a first picture after seconds is where the track begins', async () => {
  recording = { firstSampleWallClock: null };
  await start(area);
  vi.advanceTimersByTime(3990);
  // Moves the cursor between the ticks at 3984 and 4000. The latter falls exactly on the first
  // picture and so becomes time 0, at the new place. The last tick, at 4976, becomes 976.
  screen.cursor = { x: 300, y: 150 };
  vi.advanceTimersByTime(500);
  cursorTracker.followRecorder({ status: 'firstSample', firstSampleWallClock: START + 4000 });
  vi.advanceTimersByTime(500);
  const track = [...batches().flat(), ...(await stop())];
  expect(track[0]).toMatchObject({ x: 0.25, y: 0.25, timestamp: 0 });
  expect(track.at(-1)!.timestamp).toBe(976);
});

test('a pause before the first picture is no part of the track', async () => {
  recording = { firstSampleWallClock: null };
  await start(area);
  vi.advanceTimersByTime(2000);
  // Without a frame, the pause discards all samples so far, and the resume begins a new clock at
  // 10,000 ms instead of continuing the old one.
  cursorTracker.followRecorder({ status: 'paused', wallClock: START + 2000 });
  await request('pause-cursor-tracking');
  vi.advanceTimersByTime(8000);
  cursorTracker.followRecorder({ status: 'resumed', wallClock: START + 10_000 });
  await request('resume-cursor-tracking');
  vi.advanceTimersByTime(160);
  cursorTracker.followRecorder({ status: 'firstSample', firstSampleWallClock: START + 10_080 });
  vi.advanceTimersByTime(80);
  // The ten samples after the resume have the times 16 to 160. The picture comes 80 ms after the
  // resume, so the sample at 80 becomes 0 and the four before it are dropped. Six remain, and the
  // last 80 ms add five.
  expect(times([...batches().flat(), ...(await stop())])).toEqual(Array.from({ length: 11 }, (_, index) => index * 16));
});

test('what is held back for a first picture is handed over in the end', async () => {
  recording = { firstSampleWallClock: null };
  await start(area);
  vi.advanceTimersByTime(9000);
  expect(batches()).toEqual([]);
  expect(times(await stop()).slice(0, 2)).toEqual([16, 32]);

  await start(area);
  // The flush at exactly 10,000 ms is the first that no longer waits for a frame. It sends
  // everything with the times counted from the start of the tracking.
  vi.advanceTimersByTime(10_000);
  expect(times(batches().flat()).slice(0, 2)).toEqual([16, 32]);
});

test('the dock has every sample from before a pause when it hears of the pause', async () => {
  await start(area);
  vi.advanceTimersByTime(100);
  cursorTracker.followRecorder({ status: 'paused' });
  // The regular flush would come at 250 ms, so the batch must have been sent by the pause event
  // itself.
  expect(times(batches().flat()).at(-1)).toBe(96);
  vi.advanceTimersByTime(1000);
  await request('pause-cursor-tracking');
  cursorTracker.followRecorder({ status: 'resumed' });
  vi.advanceTimersByTime(32);
  const [next] = await stop();
  // The clock stopped at 100, and the next tick comes 4 ms after the resume, which gives 104. The
  // later pause request must not have moved the clock.
  expect(next!.timestamp).toBeLessThanOrEqual(96 + 2 * 16);
});

test('a pause lasts as long as in the video, however late its event comes', async () => {
  await start(area);
  vi.advanceTimersByTime(320);
  // The event comes 120 ms late. Samples up to 240 were sent at 250 ms and can't be taken back,
  // while the pending ones from 256 on are dropped.
  cursorTracker.followRecorder({ status: 'paused', wallClock: START + 200 });
  vi.advanceTimersByTime(1000);
  cursorTracker.followRecorder({ status: 'resumed', wallClock: START + 1300 });
  vi.advanceTimersByTime(64);
  const track = times([...batches().flat(), ...(await stop())]);
  // After the resume the clock is back at 220, behind the 240 already sent. The tick that would
  // give 228 is skipped and the next one gives 244, so the times don't run backwards.
  expect(track).toEqual([...track].sort((one, other) => one - other));
  // Expects a single sample from the pause, which the dock had received before the pause was reported.
  expect(track.filter((time) => time > 200 && time < 220)).toEqual([208]);
  expect(track.at(-1)).toBeGreaterThan(200 + 64);
  expect(track.at(-1)).toBeLessThanOrEqual(200 + 20 + 64);
});

test('samples carry what the helpers report, and a release clears the button', async () => {
  vi.useRealTimers();
  vi.stubEnv('LUMAREK_PLATFORM', 'darwin');
  const resources = temporaryFolder();
  // Waits for a line of input, so that the helper stays alive until it is told to stop.
  const untilStopped = 'read -r command; [ "$command" = stop ]';
  provideHelper(resources, 'lumarek-cursor-type-helper', `echo '{"cursorType":"text"}'; ${untilStopped}`);
  provideHelper(
    resources,
    'lumarek-mouse-button-tracker',
    `echo '{"pressed":"yes"}'; echo '{"pressed":true,"button":"left","controlKey":false}'
     until [ -e '${resources}/released' ]; do sleep 0.02; done
     echo '{"pressed":false,"button":"left"}'; ${untilStopped}`,
  );
  await start(area);
  const states = () =>
    batches()
      .flat()
      .map(({ pressed, button, controlKey, cursorType }) => ({ pressed, button, controlKey, cursorType }));
  await vi.waitFor(() => {
    expect(states().at(-1)).toEqual({ pressed: true, button: 'left', controlKey: false, cursorType: 'text' });
  });
  writeFileSync(path.join(resources, 'released'), '');
  // `toEqual` treats undefined as absent, so this also checks that the button and the control key
  // are gone, although the helper names the button in its release.
  await vi.waitFor(() => expect(states().at(-1)).toEqual({ pressed: false, cursorType: 'text' }));
});

test('a press on our own bar is none, and the cursor stays in view there', async () => {
  vi.useRealTimers();
  vi.stubEnv('LUMAREK_PLATFORM', 'darwin');
  const resources = temporaryFolder();
  const press = `{"pressed":true,"button":"left"}`;
  provideHelper(
    resources,
    'lumarek-mouse-button-tracker',
    `echo '${press}'; touch '${resources}/pressed'
     until [ -e '${resources}/moved' ]; do sleep 0.02; done
     echo '{"pressed":false}'; echo '${press}'; read -r command`,
  );
  dockState.isMouseInteractive = true;
  onTestFinished(() => {
    dockState.isMouseInteractive = false;
  });
  // The cursor from the setup, at (500, 250), is within these bounds, so the first press falls on
  // the dock.
  dock.setBounds({ x: 400, y: 200, width: 200, height: 100 });
  await start(area);
  await vi.waitFor(() => expect(existsSync(path.join(resources, 'pressed'))).toBe(true));
  // The place of a press is looked up when its report arrives. Waiting for a second batch leaves
  // time for that before the cursor moves away.
  await vi.waitFor(() => expect(batches().length).toBeGreaterThan(1));
  screen.cursor = { x: 300, y: 150 };
  writeFileSync(path.join(resources, 'moved'), '');
  await vi.waitFor(() => expect(batches().flat().at(-1)!.pressed).toBe(true));
  const track = batches().flat();
  expect(track.find(({ pressed }) => pressed)).toMatchObject({ x: 0.25, y: 0.25 });
  expect(track.filter(({ outsideBounds }) => outsideBounds)).toEqual([]);
});

test('taps that are over between two samples show in one sample each', async () => {
  vi.useRealTimers();
  vi.stubEnv('LUMAREK_PLATFORM', 'darwin');
  const tap = `{"pressed":true,"button":"left"}\n{"pressed":false}\n`;
  provideHelper(temporaryFolder(), 'lumarek-mouse-button-tracker', `printf '${tap}${tap}'; read -r command`);
  await start(area);
  const presses = () => batches().flatMap((points) => points.map(({ pressed }) => pressed));
  await vi.waitFor(() => {
    // Four changes arrive almost at once. They are queued and each sample takes one, so both
    // presses and the release between them remain visible.
    expect(presses().join()).toMatch(/^(false,)*true,false,true(,false)+$/);
  });
});

test('cursor data is saved as it came', async () => {
  vi.useRealTimers();
  app.paths.userData = temporaryFolder();
  const text = '{ "positions": [], "screenWidth": 1 }';
  // Both requests are under way together, so the two files must get different names even if they
  // are saved at the same moment.
  const [first, second] = (await Promise.all([
    request('save-cursor-data', text),
    request('save-cursor-data', '{}'),
  ])) as string[];
  expect(first).toMatch(/lumarek-recordings\/cursor-\d+\.json$/);
  expect(second).not.toBe(first);
  expect(await readFile(first!, 'utf8')).toBe(text);
});

test('the track also lies beside the video, until an editor has both', async () => {
  recording = { firstSampleWallClock: START };
  app.paths.userData = temporaryFolder();
  outputPath = path.join(await ensureRecordingsTempDir(), 'sck-17.mp4');
  const journal = path.join(path.dirname(outputPath), 'sck-17-cursor.jsonl');
  await start(area);
  vi.advanceTimersByTime(32);
  cursorTracker.followRecorder({ status: 'paused' });
  vi.advanceTimersByTime(1000);
  cursorTracker.followRecorder({ status: 'resumed' });
  // The recorder's event has already ended the pause, so this request must not add a second slice
  // marker.
  await request('resume-cursor-tracking');
  vi.advanceTimersByTime(48);
  cursorTracker.stop();
  vi.useRealTimers();

  const saved = await vi.waitFor(async () => {
    const { track, startedAtEpochMs } = await readCursorJournal(journal);
    expect([track.positions.length > 3, startedAtEpochMs]).toEqual([true, START]);
    return track;
  });
  // The samples at 16 and 32 come before the pause. The clock resumes at 32 and the next tick
  // follows 8 ms later, so the third sample has the time 40 and the marker is 0.04 seconds.
  const [, , afterPause] = saved.positions;
  expect(saved).toMatchObject({ screenWidth: 800, screenHeight: 400, sliceMarkers: [afterPause!.timestamp / 1000] });
  expect(afterPause!.timestamp).toBeLessThanOrEqual(48);

  await request('save-cursor-data', '{}');
  expect(existsSync(journal)).toBe(true);
  // The name of a segment leads to the journal of the whole recording, so `-seg1` removes the file
  // of `sck-17`.
  await recordingsFolder.forgetCursorJournal(outputPath.replace('.mp4', '-seg1.mp4'));
  expect(existsSync(journal)).toBe(false);
});
