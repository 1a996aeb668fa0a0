/*
 * Drives the window and display pickers as the dock's page would, through their IPC channels, and
 * checks the overlays and the messages that reach the dock. Electron is replaced by a double and
 * the native helper by a shell script that logs its runs. The pickers live in their module and so
 * outlast a single test. That is why the channels are registered once, while the setup makes a new
 * dock and helper for each test and the teardown closes both pickers.
 */
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { appWindows } from '../../app-state';
import { markTrustedWindow } from '../../shell/ipc/trusted-senders';
import { BrowserWindow, ipcMain, screen } from '../../testing/electron-double';
import { provideHelper } from '../../testing/provide-helper';
import { temporaryFolder } from '../../testing/temporary-folder';
import { windowBounds } from '../desktop/window-bounds';
import { replaceNeighbours } from '../testing/replace-neighbours';
import { pickers, registerPickers } from './pickers';

/**
 * The label is a lone space, which has to count as no name once it is trimmed.
 */
const builtIn = { id: 7, label: ' ', internal: true, scaleFactor: 2, bounds: { x: 0, y: 0, width: 1500, height: 900 } };
/**
 * Starts at x 1500, where the built-in display ends, so a point belongs to just one of the two.
 */
const external = {
  id: 9,
  label: '',
  internal: false,
  scaleFactor: 1,
  bounds: { x: 1500, y: 0, width: 900, height: 700 },
};
const frame = { x: 10, y: 20, width: 300, height: 200 };
/**
 * Windows 41 and 42 share one bundle path. Window 43 has none, and the icon test expects no entry
 * for it although the script offers an icon.
 */
const windows = [
  { id: 41, name: 'Plan', owner: 'Notes', ...frame, bundlePath: '/Notes.app' },
  { id: 42, name: 'Log', owner: 'Notes', ...frame, bundlePath: '/Notes.app' },
  { id: 43, name: '', owner: 'Tool', ...frame },
];

let folder: string;
let dock: BrowserWindow;

registerPickers();
replaceNeighbours({ shell: { ensureDockIcon: () => {} }, windowBounds });

/**
 * Requests return the handler's answer, whereas messages sent with tell return nothing, so their
 * effects have to be read from the overlays or the dock.
 */
const request = (channel: string, ...args: unknown[]) => ipcMain.request(dock.webContents, channel, args);
const tell = (channel: string, ...args: unknown[]) => ipcMain.message(dock.webContents, channel, ...args);
const overlays = () => BrowserWindow.getAllWindows().filter((window) => window !== dock);
/**
 * The last call decides, because an overlay is switched back and forth while it is reused. Without
 * such a call the result is false.
 */
const takesMouse = (overlay: BrowserWindow) =>
  overlay.asked.findLast(([name]) => name === 'setIgnoreMouseEvents')?.[1] === false;
/** Returns what the native helper was called for: each time the window list or the icons. */
const runs = () => readFileSync(path.join(folder, 'runs'), 'utf8').trim().split('\n');

beforeEach(() => {
  folder = temporaryFolder();
  vi.stubEnv('LUMAREK_PLATFORM', 'darwin');
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  const withIcons = windows.map((window) => ({ ...window, appIcon: `data:icon of ${window.owner}` }));
  // Logs "list" for a plain run and "list--icons" for a run with that argument, then prints the
  // matching JSON.
  const script = `echo "list$*" >> '${folder}/runs'
[ "$1" = --icons ] && echo '${JSON.stringify(withIcons)}' || echo '${JSON.stringify(windows)}'`;
  provideHelper(folder, 'lumarek-window-bounds-helper', script);
  screen.displays = [builtIn, external];
  dock = new BrowserWindow();
  markTrustedWindow(dock as never);
  appWindows.dock = dock as never;
});
afterEach(async () => {
  // Waits until the icons have been read, so that the next test doesn't get those of this one.
  await request('get-window-icons');
  // Closes instead of hiding, so that no overlay, idle timer or window icon is carried into the
  // next test.
  pickers.closeWindowSelectionOverlay();
  pickers.closeDisplaySelectionOverlay();
  dock.destroy();
  vi.useRealTimers();
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

test('one overlay lies over each display, without the focus, and is kept for the next time', async () => {
  await request('open-display-select');
  const first = overlays();
  expect(first.map((overlay) => overlay.getBounds())).toMatchObject([builtIn.bounds, external.bounds]);
  await request('close-display-select');
  expect(first.map((overlay) => overlay.isVisible())).toEqual([false, false]);
  // A hidden overlay must have given up the mouse too.
  expect(first.some(takesMouse)).toBe(false);

  // Display 9 gives way to display 10 and the built-in one shrinks from 1500 to 1200. The overlay
  // of 7 must be resized, that of 9 destroyed and one for 10 created.
  const added = { ...external, id: 10, bounds: { ...external.bounds, x: 2400 } };
  screen.displays = [{ ...builtIn, bounds: { ...builtIn.bounds, width: 1200 } }, added];
  await request('open-display-select');
  expect(first.map((overlay) => overlay.isDestroyed())).toEqual([false, true]);
  expect(overlays().map((overlay) => overlay.getBounds())).toMatchObject([{ width: 1200 }, added.bounds]);
  expect(overlays().every((overlay) => overlay.isVisible() && takesMouse(overlay))).toBe(true);
  expect(overlays().flatMap((overlay) => overlay.asked.map(([name]) => name))).not.toContain('focus');
});

test('whoever picks by keys has them in the overlay under the pointer', async () => {
  // x 1600 lies between 1500 and 2400, so the pointer is on the external display.
  screen.cursor = { x: 1600, y: 100 };
  for (const channel of ['open-display-select', 'open-window-select']) {
    await request(channel, { takesKeyboard: true });
    const focused = overlays().filter(({ asked }) => asked.some(([name]) => name === 'focus'));
    expect(focused.map((overlay) => overlay.getBounds())).toMatchObject([external.bounds]);
    // Removes the focused overlay of the first round, which would otherwise be counted again in
    // the second.
    pickers.closeDisplaySelectionOverlay();
  }
});

test('hidden overlays are closed after five minutes', async () => {
  vi.useFakeTimers();
  await request('open-display-select');
  // Longer than the idle time, but the picker is open, so no timer may be running yet.
  vi.advanceTimersByTime(400_000);
  await request('hide-display-select');
  // The timer starts on hiding and lasts 300,000 ms: one millisecond earlier both overlays still
  // exist.
  vi.advanceTimersByTime(299_999);
  expect(overlays()).toHaveLength(2);
  vi.advanceTimersByTime(1);
  expect(overlays()).toEqual([]);
});

test('a chosen window reaches the dock with its frame, once the overlays are out of the way', async () => {
  await request('open-window-select', { intent: 'capture' });
  tell('window-selection-result', { windowId: 42 });
  // Checked without waiting, because the overlays have to be hidden before the window list is
  // awaited.
  expect(overlays().some((overlay) => overlay.isVisible())).toBe(false);
  await vi.waitFor(() => expect(dock.webContents.sent).toHaveLength(1));
  const nothingElse = { sourceId: null, previewBounds: null, previewViewport: null };
  expect(dock.webContents.sent).toEqual([['window-selected', { windowId: 42, captureBounds: frame, ...nothingElse }]]);
  // A missing source matters for recordings only, and this picker was opened with the intent
  // "capture".
  expect(console.warn).not.toHaveBeenCalled();

  // Window 99 is not in the helper's list. The choice still reaches the dock with its source, but
  // without bounds.
  await request('open-window-select');
  tell('window-selection-result', { windowId: 99, sourceId: 'window:99:0' });
  await vi.waitFor(() => expect(dock.webContents.sent).toHaveLength(2));
  expect(dock.webContents.sent[1]).toMatchObject([
    'window-selected',
    { windowId: 99, sourceId: 'window:99:0', captureBounds: null },
  ]);
});

test('a chosen display reaches the dock, if it is still there', async () => {
  await request('open-display-select');
  // An ID of the wrong type is rejected before anything is hidden, so the user can still pick.
  tell('display-selection-result', { displayId: '9' });
  expect(pickers.isDisplayPickerShown).toBe(true);
  tell('display-selection-result', { displayId: 9 });
  await request('open-display-select');
  // No display has the ID 8: the picker disappears, yet the dock is told nothing.
  tell('display-selection-result', { displayId: 8 });
  expect(pickers.isDisplayPickerShown).toBe(false);
  expect(dock.webContents.sent).toEqual([['display-selected', { displayId: 9, bounds: external.bounds }]]);
});

test('a double click picks once, and a picker that was left picks nothing', async () => {
  await request('open-window-select');
  await request('open-display-select');
  // Both pickers are open at once. The first result hides its picker, so the second finds it
  // closed and is dropped.
  for (let click = 0; click < 2; click++) {
    tell('window-selection-result', { windowId: 42 });
    tell('display-selection-result', { displayId: 9 });
  }
  await vi.waitFor(() => expect(dock.webContents.sent).toHaveLength(2));
  await request('open-window-select');
  tell('window-selection-cancel');
  tell('window-selection-result', { windowId: 42 });
  // Waits for the window list, so that a wrongly accepted result would have had time to show up
  // among the messages.
  await request('get-window-bounds');
  expect(dock.webContents.sent.map(([channel]) => channel).sort()).toEqual([
    'display-selected',
    'window-selected',
    'window-selection-cancelled',
  ]);
});

test('the icon of an application is drawn once for all who ask', async () => {
  await request('open-window-select');
  const icons = { 41: 'data:icon of Notes', 42: 'data:icon of Notes' };
  // Two requests at the same time must share the run that opening the picker has started.
  expect(await Promise.all([request('get-window-icons'), request('get-window-icons')])).toEqual([icons, icons]);
  expect(await request('get-window-icons')).toEqual(icons);
  expect(await request('get-window-bounds')).toEqual(windows);
  // Sorted, since the list and the icons are read independently and either may be logged first.
  expect(runs().sort()).toEqual(['list', 'list--icons']);
});

test('the person has given up when the last overlay is lost', async () => {
  await request('open-window-select');
  const [first, last] = overlays() as [BrowserWindow, BrowserWindow];
  // One overlay is left after this crash, so the user can still pick and the dock hears nothing.
  first.webContents.emit('render-process-gone', {}, { reason: 'crashed', exitCode: 5 });
  expect(dock.webContents.sent).toEqual([]);
  last.webContents.emit('render-process-gone', {}, { reason: 'crashed', exitCode: 5 });
  expect(dock.webContents.sent).toEqual([['window-selection-cancelled']]);
  expect(pickers.isWindowPickerShown).toBe(false);
});

// The blank label of the internal display becomes "Built-in Display". The external one is at index
// 1 and becomes "Display 2".
test('displays without a name of their own get one', async () => {
  expect(await request('get-displays')).toEqual([
    { id: 7, ...builtIn.bounds, scaleFactor: 2, internal: true, primary: true, label: 'Built-in Display' },
    { id: 9, ...external.bounds, scaleFactor: 1, internal: false, primary: false, label: 'Display 2' },
  ]);
});
