/*
 * Drives the recording of strokes through the channels that the pages use, with doubles for
 * Electron and the neighbouring services, and checks the saved file or what the overlay was told.
 * The recording is module state shared by the tests, so each test gets a new overlay and data
 * folder, and ends by terminating what still runs. A test has to start a recording before it moves
 * the window, because the start is what hands over the callback.
 */
import { readFile } from 'node:fs/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Rectangle } from '#contracts/base/geometry';
import type { WindowInfo } from '#contracts/capture/screen-sources';
import { appWindows } from '../../app-state';
import { markTrustedWindow } from '../../shell/ipc/trusted-senders';
import { app, BrowserWindow, ipcMain } from '../../testing/electron-double';
import { temporaryFolder } from '../../testing/temporary-folder';
import { replaceNeighbours } from '../testing/replace-neighbours';
import { annotationRecording, registerAnnotationRecording } from './annotation-recording';

const START = 1_700_000_000_000;
/**
 * Points with x from 100 to 500 and y from 200 to 500 lie in this window, edges included.
 */
const frame = { x: 100, y: 200, width: 400, height: 300 };
const RECORDED = 12;

let overlay: BrowserWindow;
let windows: Rectangle[];
let moveWindow: (bounds: Rectangle | null) => void;
const watcher = { kill: vi.fn() };

registerAnnotationRecording();
replaceNeighbours({
  screenRecorder: { recording: null },
  drawOverlay: { updateDrawOverlayBounds: () => {} },
  windowBounds: {
    // Reads the variable at the time of the call, so a test can change the list before it starts.
    getWindowBoundsForSession: async () => windows as WindowInfo[],
    watchWindowBounds: (windowId, onBounds) => {
      expect(windowId).toBe(RECORDED);
      moveWindow = onBounds;
      return watcher;
    },
  },
});

beforeEach(() => {
  // Only the date is faked. Real timers keep running, so files can be written and read as usual.
  vi.useFakeTimers({ now: START, toFake: ['Date'] });
  app.paths.userData = temporaryFolder();
  watcher.kill.mockClear();
  windows = [{ ...frame, id: RECORDED } as Rectangle];
  overlay = new BrowserWindow();
  markTrustedWindow(overlay as never, 'app');
  appWindows.drawOverlay = overlay as never;
});
afterEach(() => {
  annotationRecording.terminateAnnotationRecording();
  vi.useRealTimers();
});

const request = (channel: string, ...args: unknown[]) => ipcMain.request(overlay.webContents, channel, args);
const start = () => request('annotation:start', { windowId: RECORDED });
/**
 * Moves the clock without letting time pass.
 */
const wait = (milliseconds: number) => vi.setSystemTime(Date.now() + milliseconds);
const send = (event: 'start' | 'point' | 'end', payload: unknown, page = overlay) =>
  ipcMain.message(page.webContents, `draw-annotation-${event}`, payload);
const pen = (id: string, screenX: number, screenY: number) => ({ id, screenX, screenY, color: '#0000FF' });

/**
 * Begins and ends in the same millisecond, in the middle of the frame: (300 - 100) / 400 and (350
 * - 200) / 300 are both 0.5.
 */
function drawStroke(id: string): void {
  send('start', pen(id, 300, 350));
  send('end', id);
}

/**
 * Ends the recording, so a test can call this once per start.
 */
async function save() {
  const filePath = (await request('annotation:stop')) as string;
  return JSON.parse(await readFile(filePath, 'utf8'));
}
/**
 * A time that is undefined here is absent from the file, while null was written as such.
 */
const fades = async () =>
  // biome-ignore lint/suspicious/noExplicitAny: read from the file.
  (await save()).strokes.map(({ id, completedAt, forceFadeStartedAt }: any) => [id, completedAt, forceFadeStartedAt]);

// The first point is (200 - 100) / 400 = 0.25 across. After the move, 500 is (500 - 300) / 400 =
// 0.5, and 701 is just past the right edge at 700, so that point is dropped.
test('strokes are kept in fractions of the recorded window as it moves', async () => {
  await start();
  wait(1000);
  send('start', pen('a', 200, 275));
  wait(100);
  moveWindow({ x: 300, y: 200, width: 400, height: 300 });
  send('point', pen('a', 500, 350));
  send('point', pen('a', 701, 350));
  wait(50);
  send('end', 'a');
  expect(await save()).toEqual({
    version: 1,
    coordinateSpace: 'video-normalized',
    brush: { radius: 4.25, fadeDelayMs: 1100, fadeDurationMs: 750, lerp: 0.34, minDistance: 1.6 },
    sourceWidth: 400,
    sourceHeight: 300,
    strokes: [
      {
        id: 'a',
        color: '#0000FF',
        points: [
          { x: 0.25, y: 0.25, timestamp: 1000 },
          { x: 0.5, y: 0.5, timestamp: 1100 },
        ],
        startedAt: 1000,
        completedAt: 1150,
      },
    ],
  });
  expect(watcher.kill).toHaveBeenCalledOnce();
});

// The window becomes twice as wide as the video's first frame. Fitted to the width, it fills half
// the height, from 0.25 to 0.75, so its top left corner lands at y 0.25. The point at y 501 is
// below the window and is left out.
test('a window that gets another shape lies in the middle of its video, and so do its strokes', async () => {
  await start();
  wait(1000);
  moveWindow({ ...frame, width: 800 });
  send('start', pen('a', 100, 200));
  send('point', pen('a', 900, 500));
  send('point', pen('a', 500, 501));
  expect((await save()).strokes[0].points).toMatchObject([
    { x: 0, y: 0.25 },
    { x: 1, y: 0.75 },
  ]);
});

// The point that follows each bad start has the id 'a', which shows that a point alone never opens
// a stroke.
test.each([
  ['begins outside the window', () => send('start', pen('a', 501, 350))],
  ['has no id', () => send('start', { screenX: 300, screenY: 350 })],
  ['has no place', () => send('start', pen('a', Number.NaN, 350))],
  ['comes from another page', () => send('start', pen('a', 300, 350), trustedPage())],
  [
    'is drawn while the window is hidden',
    () => {
      moveWindow(null);
      send('start', pen('a', 300, 350));
    },
  ],
])('a stroke that %s is not recorded', async (_case, begin) => {
  await start();
  begin();
  send('point', pen('a', 300, 350));
  expect(await request('annotation:stop')).toBeNull();
});

// A folder can't be made below /dev/null, which makes saving fail. In the first round the pause
// keeps the unsaved stroke and the next stop writes it; in the second, terminating discards it.
// The last stop finds nothing, because saved strokes aren't kept.
test('strokes that could not be written are there for the next stop, until they are discarded', async () => {
  const folder = app.paths.userData!;
  for (const [ending, strokes] of [
    ['annotation:pause', 1],
    ['annotation:terminate', 0],
  ] as const) {
    await start();
    drawStroke('a');
    app.paths.userData = '/dev/null';
    await expect(request('annotation:stop')).rejects.toThrow('ENOTDIR');
    app.paths.userData = folder;
    await request(ending);
    const filePath = (await request('annotation:stop')) as string | null;
    expect(filePath ? JSON.parse(await readFile(filePath, 'utf8')).strokes : []).toHaveLength(strokes);
    expect(await request('annotation:stop')).toBeNull();
  }
});

/**
 * Trusted like the overlay, so that only the check for the overlay's own page can refuse its
 * strokes.
 */
function trustedPage(): BrowserWindow {
  const window = new BrowserWindow();
  markTrustedWindow(window as never, 'app');
  return window;
}

// The open stroke is cut off at 500 + 100 = 600 and never completed. The ten seconds of the pause
// don't count, so the later stroke ends at 600 + 2000 = 2600.
test('a pause takes no time, and fades the stroke that the pen still draws', async () => {
  await start();
  wait(500);
  send('start', pen('open', 300, 350));
  wait(100);
  await request('annotation:pause');
  wait(10_000);
  send('start', pen('during the pause', 300, 350));
  await request('annotation:resume');
  wait(2000);
  drawStroke('later');
  expect(await fades()).toEqual([
    ['open', null, 600],
    ['later', 2600, undefined],
  ]);
});

// The first picture comes 150 ms after the start, so the first stroke is at 1150 - 150 = 1000. The
// three paused seconds are left out, which puts the second at 3000.
test('strokes count from the first picture, and pause with the recorder', async () => {
  await start();
  annotationRecording.followRecorder({ status: 'firstSample', firstSampleWallClock: START + 150 });
  wait(1150);
  drawStroke('first');
  annotationRecording.followRecorder({ status: 'paused' });
  wait(3000);
  annotationRecording.followRecorder({ status: 'resumed' });
  wait(2000);
  drawStroke('second');
  expect(await fades()).toEqual([
    ['first', 1000, undefined],
    ['second', 3000, undefined],
  ]);
});

// The strokes end at 0, 5000 and 6000, and a fade begins 1100 ms after the last pen activity.
// Finishing at 6500 is before 7100, so the last two are forced to fade at once; finishing at 7200
// leaves their own fade alone. The second stroke waits for the third, hence its 6000.
test.each([
  ['still shows the last strokes', 500, [null, 6500]],
  ['lets strokes fade that already do', 1200, [6000, undefined]],
])('the end of the drawing %s as the person saw it', async (_case, delayMs, fade) => {
  await start();
  drawStroke('gone');
  wait(5000);
  drawStroke('held by the next');
  wait(1000);
  drawStroke('last');
  wait(delayMs);
  await request('draw-annotation-finish');
  expect(await fades()).toEqual([
    ['gone', 0, undefined],
    ['held by the next', ...fade],
    ['last', ...fade],
  ]);
});

// The long stroke begins at 1500, when the short one is already fading but not yet gone at 1100 +
// 750 = 1850. That brings it back, and both count as completed when the pen lifts at 1500 + 3 *
// 1500 = 6000.
test('nothing fades while the pen draws, however long', async () => {
  await start();
  drawStroke('short');
  wait(1500);
  send('start', pen('long', 300, 350));
  for (let count = 0; count < 3; count += 1) {
    wait(1500);
    send('point', pen('long', 310, 350));
  }
  send('end', 'long');
  expect(await fades()).toEqual([
    ['short', 6000, undefined],
    ['long', 6000, undefined],
  ]);
});

test('the draw overlay hears where the window is, and nothing while it only trembles', async () => {
  await start();
  // Empties the list of sent messages, so each call returns only what is new.
  const told = () => overlay.webContents.sent.splice(0).map(([, bounds]) => bounds);
  // The null comes from ending any earlier recording at the start, the frame from the list of
  // windows.
  expect(told()).toEqual([null, frame]);
  moveWindow({ ...frame, x: 101 });
  moveWindow({ ...frame, x: 99.4 });
  expect(told()).toEqual([]);
  moveWindow({ ...frame, x: 102 });
  expect(told()).toEqual([{ ...frame, x: 102 }]);
  moveWindow(null);
  expect(told()).toEqual([{ x: 0, y: 0, width: 0, height: 0 }]);
  expect(annotationRecording.recordedWindowBounds).toBeNull();
  // An id that is no number ends the recording, after which the old watcher's reports are ignored.
  await request('annotation:start', { windowId: '12' });
  expect(told()).toEqual([null]);
  moveWindow(frame);
  expect(told()).toEqual([]);
});

test('what the watcher has seen counts more than a list without the window', async () => {
  windows = [];
  const started = start();
  // Reported while the start still waits for the list, which is empty.
  moveWindow(frame);
  await started;
  drawStroke('a');
  expect((await save()).strokes).toHaveLength(1);
});
