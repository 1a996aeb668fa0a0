/*
 * Checks when the drawing overlay is visible, which display it covers and whether it takes the
 * mouse. Requests come either from the dock, which switches drawing on and off, or from the
 * overlay's own page, which reports that it is ready, passes input on and asks to be closed. The
 * Electron double records the calls made on each window, and the tests read the overlay's present
 * state from them. Timeouts are fake, so the delay before the overlay takes the mouse back can be
 * measured exactly.
 */
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Rectangle } from '#contracts/base/geometry';
import { appWindows } from '../../app-state';
import { markTrustedWindow } from '../../shell/ipc/trusted-senders';
import { BrowserWindow, ipcMain, screen } from '../../testing/electron-double';
import { provideHelper } from '../../testing/provide-helper';
import { temporaryFolder } from '../../testing/temporary-folder';
import { replaceNeighbours } from '../testing/replace-neighbours';
import { drawOverlay, registerDrawOverlay } from './draw-overlay';

/**
 * The displays touch at x = 1000. The dock starts at x = 1100 and so is on the right one, which
 * makes the left one the sign that something else decided the place.
 */
const left = { x: 0, y: 0, width: 1000, height: 800 };
const right = { x: 1000, y: 0, width: 1600, height: 900 };

let dock: BrowserWindow;
let recordedWindowBounds: Rectangle | null;
let recordedArea: Rectangle | null;
const sendDrawTargetBounds = vi.fn();

registerDrawOverlay();
replaceNeighbours({
  shell: { ensureDockIcon: () => {} },
  annotationRecording: {
    get recordedWindowBounds() {
      return recordedWindowBounds;
    },
    sendDrawTargetBounds,
  },
  cursorTracker: {
    get recordedArea() {
      return recordedArea;
    },
  },
});

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  recordedWindowBounds = null;
  recordedArea = null;
  screen.displays = [
    { id: 1, bounds: left },
    { id: 2, bounds: right },
  ];
  dock = new BrowserWindow({ x: 1100, y: 700, width: 700, height: 200 });
  markTrustedWindow(dock as never, 'app');
  appWindows.dock = dock as never;
});
afterEach(() => {
  drawOverlay.closeDrawOverlayWindow();
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

const request = (channel: string, ...args: unknown[]) => ipcMain.request(dock.webContents, channel, args);
const overlay = () => appWindows.drawOverlay as never as BrowserWindow;
const fromOverlay = (channel: string, ...args: unknown[]) => ipcMain.request(overlay().webContents, channel, args);
const makeReady = () => ipcMain.message(overlay().webContents, 'draw-overlay-ready');
/** Whether the drawing overlay receives mouse events; "forward" if it only receives moves. */
const mouse = () => {
  // Each recorded call is its name followed by its arguments, so the last call tells the present
  // state. This throws if the overlay has not been given a mouse state yet.
  const [, isIgnored, options] = overlay().asked.findLast(([name]) => name === 'setIgnoreMouseEvents')!;
  return options ? 'forward' : !isIgnored;
};

async function draw(): Promise<void> {
  await request('open-draw-overlay');
  makeReady();
}

test('the overlay waits out of the way until drawing is on and its page is ready', async () => {
  await request('set-draw-color', '#00FF00');
  await request('prepare-draw-overlay');
  expect(overlay().getBounds()).toMatchObject(right);
  expect([overlay().isVisible(), mouse()]).toEqual([false, false]);
  overlay().webContents.emit('did-finish-load');
  expect(overlay().webContents.sent).toEqual([['draw-color', '#00FF00']]);
  // The dock sends the message that only the overlay's page should send. It must not count, so the
  // overlay remains hidden after the request to open it.
  ipcMain.message(dock.webContents, 'draw-overlay-ready');

  await request('open-draw-overlay');
  expect(overlay().isVisible()).toBe(false);
  makeReady();
  expect([overlay().isVisible(), mouse()]).toEqual([true, true]);
  // The overlay covers the whole display, so the dock has to be raised above it to stay usable.
  expect(dock.asked.at(-1)).toEqual(['moveTop']);
});

test('it follows the recorded window to its display', async () => {
  await request('prepare-draw-overlay');
  recordedWindowBounds = { x: 900, y: 100, width: 50, height: 50 };
  drawOverlay.updateDrawOverlayBounds();
  drawOverlay.updateDrawOverlayBounds();
  // The window spans x = 900 to 950, so it is on the left display. The second update finds the
  // same bounds and sets nothing.
  expect(overlay().asked.filter(([name]) => name === 'setBounds')).toEqual([['setBounds', left, false]]);
});

test('it lies over the display with the recorded area, wherever the dock is', async () => {
  recordedArea = { x: 500, y: 300, width: 400, height: 300 };
  await request('prepare-draw-overlay');
  expect(overlay().getBounds()).toMatchObject(left);
});

test('while the last strokes fade the mouse is free, and the dock hears of the end', async () => {
  await draw();
  // Passing a click on frees the mouse for a short time only. Drawing ends within that time, and
  // the pending return of the mouse must not take effect during the fade, even after 1000 ms.
  await fromOverlay('draw-forward-click');
  await request('finish-draw-overlay');
  expect(overlay().webContents.sent.at(-1)).toEqual(['draw-finish']);
  vi.advanceTimersByTime(1000);
  expect(mouse()).toBe('forward');
  expect(dock.webContents.sent).toEqual([]);
  await fromOverlay('close-draw-overlay');
  expect(dock.webContents.sent).toEqual([['draw-closed']]);
  // With the overlay gone, finishing again must not create a new one.
  await request('finish-draw-overlay');
  expect(appWindows.drawOverlay).toBeNull();
});

test('drawing that is switched on again during the fade gets a fresh overlay', async () => {
  await draw();
  const fading = overlay();
  await request('finish-draw-overlay');
  await draw();
  expect(fading.isDestroyed()).toBe(true);
  expect([overlay().isVisible(), mouse()]).toEqual([true, true]);
  // The dock must not hear that the old overlay has closed, since drawing is on again.
  expect(dock.webContents.sent).toEqual([]);
});

test('drawing that is switched off before its page is ready leaves no overlay in the way', async () => {
  await request('open-draw-overlay');
  const loading = overlay();
  await request('finish-draw-overlay');
  // A page that isn't ready has no strokes to fade, so the overlay is closed at once and the dock
  // is told immediately.
  expect(loading.isDestroyed()).toBe(true);
  expect(dock.webContents.sent).toEqual([['draw-closed']]);
  await request('prepare-draw-overlay');
  makeReady();
  // The earlier request to draw must be forgotten. Otherwise this overlay, which is only prepared,
  // would appear as soon as its page is ready.
  expect([overlay().isVisible(), mouse()]).toEqual([false, false]);
});

test('one click or scroll at a time reaches the application below, for the overlay alone', async () => {
  vi.stubEnv('LUMAREK_PLATFORM', 'darwin');
  const resources = temporaryFolder();
  const heard = path.join(resources, 'heard');
  const commands = () =>
    readFileSync(heard, 'utf8')
      .trim()
      .split('\n')
      .map((line) => JSON.parse(line));
  // Appends each command to a file, one JSON object per line, and ends when its input is closed.
  provideHelper(resources, 'lumarek-input-event-helper', `exec cat >> '${heard}'`);
  await draw();
  await expect(request('draw-forward-click')).rejects.toThrow('Only the draw overlay may pass input on.');
  await expect(fromOverlay('draw-forward-scroll', 1, 'up')).rejects.toThrow('A scroll needs two numbers.');
  // Both refused requests must leave the mouse with the overlay, and neither may reach the helper,
  // as the list of commands below shows.
  expect(mouse()).toBe(true);

  await fromOverlay('draw-forward-click');
  expect(mouse()).toBe('forward');
  await fromOverlay('draw-forward-scroll', 0, -12);
  // The mouse stays free for 220 ms: at 219 it still goes to the application below, and 1 ms later
  // the overlay has it back.
  vi.advanceTimersByTime(219);
  expect(mouse()).toBe('forward');
  vi.advanceTimersByTime(1);
  expect(mouse()).toBe(true);
  drawOverlay.closeDrawOverlayWindow();
  await vi.waitFor(() =>
    expect(commands()).toEqual([{ type: 'click' }, { type: 'scroll', deltaX: 0, deltaY: -12 }, { type: 'stop' }]),
  );
  // Lets timers that may have outlived the overlay run, so that an error from using the closed
  // window would show up in this test.
  vi.advanceTimersByTime(500);
});

test('Escape on the overlay asks the dock to end the drawing', async () => {
  await draw();
  await fromOverlay('request-close-drawing');
  // The overlay only passes the wish on. The dock gets a request and not the message
  // `draw-closed`, because it is the one to end the drawing.
  expect(dock.webContents.sent).toEqual([['draw-close-requested']]);
});
