/*
 * Tests the area selection through its IPC channels, with doubles for Electron and the
 * neighbouring services. A test sends requests as the dock and events as the overlay's page, moves
 * the cursor or the fake clock, and then reads the overlay's bounds, the messages to both pages
 * and the log in `calls`. The channels are registered once and the selection's state lives in its
 * module, so the overlay is destroyed after each test. Most tests begin with `openOnce`, because
 * an existing overlay takes a different path from a new one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createDefaultAppPreferences } from '#contracts/application/preferences';
import type { OpenAreaOverlayOptions } from '#contracts/capture/area-selection';
import { appState, appWindows } from '../../app-state';
import { markTrustedWindow } from '../../shell/ipc/trusted-senders';
import { app, BrowserWindow, ipcMain, screen } from '../../testing/electron-double';
import { dockState } from '../dock/dock-state';
import { replaceNeighbours } from '../testing/replace-neighbours';
import { areaSelection } from './area-selection';
import { registerAreaSelection } from './area-selection-channels';

/**
 * At scale factor 2, stored areas are rounded to half points here, and to whole points on `right`.
 * The two displays touch at x 1600.
 */
const left = { id: 1, scaleFactor: 2, bounds: { x: 0, y: 0, width: 1600, height: 1000 } };
const right = { id: 2, scaleFactor: 1, bounds: { x: 1600, y: 0, width: 1000, height: 800 } };
/**
 * Areas count from the corner of their display, not of the desktop, so this one has the same
 * numbers on either display.
 */
const area = { x: 100, y: 100, width: 800, height: 450 };

/** Calls to mocked services, in order. */
let calls: string[];
let endFreeze: () => void;
let dock: BrowserWindow;

registerAreaSelection();
// The freeze request is null throughout, so results aren't traced. The double for the desktop
// icons answers true, since `push` returns the new length of the list. The selection therefore
// believes that it has hidden them and shows them again.
replaceNeighbours({
  account: { hasVerifiedActiveSession: () => true },
  areaFreeze: {
    activeAreaFreezeRequest: null,
    loupeScreenshot: null,
    // Logs the left edge of the pictured display: 0 stands for `left` and 1600 for `right`. The
    // picture stays unfinished until the test calls `endFreeze`, which belongs to the latest
    // request only. A plain opening doesn't wait for it.
    beginAreaFreezeRequest({ bounds, traceId, isForLoupeOnly }) {
      calls.push(`freeze at ${bounds.x}${isForLoupeOnly ? ' for the loupe' : ''}`);
      const ended = new Promise<void>((resolve) => {
        endFreeze = resolve;
      });
      return { traceId, ended };
    },
    invalidateAreaFreezeRequest: () => {},
  },
  capturePreview: { warmCapturePreviewPool: () => {} },
  captureDock: { hideDockForPage: () => calls.push('hide dock') },
  desktopIcons: { setDesktopIconsHidden: async (hidden) => calls.push(hidden ? 'hide icons' : 'show icons') > 0 },
  pickers: { hideWindowSelectionOverlay: () => calls.push('hide picker') },
  shell: { ensureDockIcon: () => {} },
});

const overlay = () => appWindows.areaOverlay as unknown as BrowserWindow;
const request = (channel: string, ...args: unknown[]) => ipcMain.request(dock.webContents, channel, args);
const tell = (channel: string, ...args: unknown[]) => ipcMain.message(overlay().webContents, channel, ...args);
const open = (options: OpenAreaOverlayOptions = {}) => request('open-area-overlay', options);
/**
 * Leaves out what else is sent to the overlay, such as its bounds and the grid, so that tests can
 * count messages from the end.
 */
const messages = () =>
  overlay().webContents.sent.flatMap(([channel, message]) =>
    channel === 'area-message' ? [message as { type: string; token: number }] : [],
  );
const messagesToDock = () => dock.webContents.sent;
const selected = () => request('get-area-rect');
/**
 * A visible window isn't enough: while the overlay waits for its page, it is already shown but not
 * yet opaque.
 */
const isInView = () => overlay().isVisible() && overlay().getOpacity() === 1;
/**
 * The last call decides, because locking and unlocking switch this back and forth. Without a call,
 * the result is false.
 */
const takesMouse = () => overlay().asked.findLast(([name]) => name === 'setIgnoreMouseEvents')?.[1] === false;
/**
 * The point (1700, 100) lies on `right`, and 90 ms is one tick of the timer that follows the
 * cursor.
 */
const moveCursorToRightDisplay = () => {
  screen.cursor = { x: 1700, y: 100 };
  vi.advanceTimersByTime(90);
};

/** Opens and hides the overlay, so that it already exists for the next selection. */
async function openOnce(): Promise<void> {
  // The first opening creates the window. It is presented on `ready-to-show`, and messages reach
  // its page only after `area-overlay-ready`. Hiding it then keeps the window, so the next opening
  // reuses it and has to reset its page.
  await open();
  overlay().emit('ready-to-show');
  tell('area-overlay-ready');
  await request('hide-area-overlay');
}

beforeEach(() => {
  // Must come before an overlay is opened, so that its timers run on the fake clock.
  vi.useFakeTimers();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // The shortcut is refused without verified media permissions, which the last test shows by
  // taking them away.
  appState.preferences = {
    ...createDefaultAppPreferences(false),
    mediaPermissionsVerified: true,
    shortcutOnboardingSeen: true,
  };
  screen.displays = [left, right];
  screen.cursor = { x: 0, y: 0 };
  calls = [];
  dock = new BrowserWindow();
  markTrustedWindow(dock as never);
  appWindows.dock = dock as never;
});
afterEach(() => {
  // Also stops the timer that follows the cursor, which was started on the fake clock and so has
  // to be cleared before the real one returns.
  areaSelection.destroyAreaSelectionWindow();
  dock.destroy();
  vi.useRealTimers();
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

test('a kept overlay comes into view once its page has cleared the last selection', async () => {
  await openOnce();
  const oldToken = messages().at(-1)!.token;
  await open();
  expect(overlay().isVisible()).toBe(true);
  // An answer to an earlier message must not reveal the overlay, because the page could still show
  // the last selection. Only the token of the new reset counts.
  tell('area-reset-applied', oldToken);
  expect(isInView()).toBe(false);
  tell('area-reset-applied', messages().at(-1)!.token);
  expect(isInView()).toBe(true);
  expect(takesMouse()).toBe(true);
});

test('a silent page keeps the overlay invisible for 200 ms at most', async () => {
  await openOnce();
  await open();
  // One millisecond short of the limit, so that the next step hits it exactly.
  vi.advanceTimersByTime(199);
  expect(isInView()).toBe(false);
  vi.advanceTimersByTime(1);
  expect(isInView()).toBe(true);
});

test('an overlay that begins with an area comes into view with it', async () => {
  await openOnce();
  await open({ presetRect: area, presetIndex: -1 });
  expect(messages().slice(-2)).toMatchObject([
    { type: 'reset', showInstructions: false },
    { type: 'preset', rect: area, presetIndex: -1 },
  ]);
  // With a preset, the overlay waits for the token of the preset instead of the reset's. Otherwise
  // it would appear empty for a moment before the area is drawn.
  tell('area-reset-applied', messages().at(-2)!.token);
  expect(isInView()).toBe(false);
  tell('area-preset-applied', messages().at(-1)!.token);
  expect(isInView()).toBe(true);
});

test('a new page that is ready before its first picture keeps the area until it is shown', async () => {
  await open({ presetRect: area });
  // The page is ready but its window is still hidden, so the preset stays pending. `ready-to-show`
  // then presents the overlay and sends it with a token. A new page has nothing to clear, so no
  // reset comes before it.
  tell('area-overlay-ready');
  expect(messages()).toEqual([]);
  overlay().emit('ready-to-show');
  expect(messages()).toMatchObject([{ type: 'preset', rect: area, token: expect.any(Number) }]);
});

// Slot 2 is scaled by 0.8: 100 becomes 80 and 800 becomes 640. An area of 3200 by 1800 is halved
// to fit a width of 1600. One at x 2000 moves to 1600 - 800 = 800, and y -9 to 0. Edges are
// rounded, not sizes: the right edge 100.3 + 800.1 = 900.4 becomes 900.5 and the left one 100.5,
// so the width is 800. The strip would shrink to a height of 20 but is kept at 64.
test.each([
  ['a remembered area is counted in points', { rect: area, presetIndex: -1 }, [100, 100, 800, 450]],
  ['a stored one in the smaller pixels of its page', { rect: area, presetIndex: 2 }, [80, 80, 640, 360]],
  ['one without a slot was remembered', { rect: area, presetIndex: '2' }, [100, 100, 800, 450]],
  ['one of a larger display is made to fit', { rect: { x: 900, y: 0, width: 3200, height: 1800 } }, [0, 0, 1600, 900]],
  ['one from beside this display comes inside', { rect: { ...area, x: 2000, y: -9 } }, [800, 0, 800, 450]],
  [
    'one ends with whole pixels',
    { rect: { x: 100.3, y: 100.2, width: 800.1, height: 450.4 } },
    [100.5, 100, 800, 450.5],
  ],
  ['a strip stays thick enough to be seen', { rect: { x: 0, y: 0, width: 6400, height: 80 } }, [0, 0, 1600, 64]],
  ['one without a width is none', { rect: { ...area, width: 0 }, presetIndex: 1 }, null],
  ['nor is one that is nowhere', { rect: { ...area, x: Number.NaN }, presetIndex: 1 }, null],
])('%s', async (_fact, preset, expected) => {
  await openOnce();
  await request('apply-area-preset', preset);
  // For an invalid area, the four values are undefined and `applied` is null, which is also what
  // the dock gets for no selection.
  const [x, y, width, height] = expected ?? [];
  const applied = expected && { displayId: left.id, x, y, width, height };
  expect(await selected()).toEqual(applied);
  // Expects a report only for areas from the list of presets. The dock already has the last used area.
  const isStored = 'presetIndex' in preset && preset.presetIndex === 2;
  expect(messagesToDock()).toEqual(applied && isStored ? [['area-rect-updated', applied]] : []);
});

test('a remembered area comes back on its own display; once that is gone, it fits into the dock’s', async () => {
  // Reaches exactly to the lower right corner of `right`, as 600 + 400 = 1000 and 400 + 400 = 800,
  // so it comes back unchanged.
  const remembered = { displayId: right.id, x: 600, y: 400, width: 400, height: 400 };
  await openOnce();
  await open({ presetRect: remembered, presetIndex: -1 });
  expect(overlay().getBounds()).toMatchObject(right.bounds);
  expect(await selected()).toEqual(remembered);

  // The new id matches neither earlier display. The stored area no longer counts as selected, and
  // the next opening falls back to the dock's display. There, x 600 moves to 800 - 400 = 400 and y
  // 400 to 600 - 400 = 200.
  const small = { id: 3, scaleFactor: 1, bounds: { x: 0, y: 0, width: 800, height: 600 } };
  screen.displays = [small];
  expect(await selected()).toBeNull();
  await open({ presetRect: remembered, presetIndex: -1 });
  expect(overlay().getBounds()).toMatchObject(small.bounds);
  expect(await selected()).toEqual({ displayId: small.id, x: 400, y: 200, width: 400, height: 400 });
});

test('what is no longer shown as selected is not selected', async () => {
  await openOnce();
  await open();
  tell('area-selection-result', area);
  tell('area-drawing-active', true);
  expect(await selected()).toBeNull();
  // Selects the area again, since the start of the drawing has cleared it. The end of a drawing
  // changes nothing, so it takes the null result to drop the area and follow the cursor again.
  tell('area-selection-preview', area);
  tell('area-drawing-active', false);
  tell('area-selection-result', null);
  expect(await selected()).toBeNull();
  // Moves the cursor to another display. The overlay must follow, because no area is selected any more.
  moveCursorToRightDisplay();
  expect(overlay().getBounds()).toMatchObject(right.bounds);
});

test('the overlay follows the cursor to another display, until an area is drawn', async () => {
  await openOnce();
  await open();
  moveCursorToRightDisplay();
  expect(overlay().getBounds()).toMatchObject(right.bounds);
  expect(messages().at(-1)).toMatchObject({ type: 'reset', showInstructions: true });
  expect(calls.at(-1)).toBe('freeze at 1600');
  expect(await request('get-area-display')).toEqual({ id: 2, bounds: right.bounds });

  // Stops the timer before an area exists. The cursor then returns to `left` for 1000 ms, which
  // would be eleven ticks, and the overlay must stay.
  tell('area-drawing-active', true);
  screen.cursor = { x: 0, y: 0 };
  vi.advanceTimersByTime(1000);
  expect(overlay().getBounds()).toMatchObject(right.bounds);
});

test('a picture of the next display, with its icons, is for the loupe alone', async () => {
  await openOnce();
  const opened = open({ hideDesktopIcons: true });
  // The picture is requested only after the icons have been hidden, which is asynchronous. Calling
  // `endFreeze` earlier would not end this request, and `opened` would never resolve.
  await vi.waitFor(() => expect(calls.at(-1)).toBe('freeze at 0'));
  endFreeze();
  await opened;
  moveCursorToRightDisplay();
  expect(calls.at(-1)).toBe('freeze at 1600 for the loupe');
});

test('a remembered area neither keeps the person from the other display nor is lost there', async () => {
  await openOnce();
  await open({ presetRect: area });
  moveCursorToRightDisplay();
  expect(overlay().getBounds()).toMatchObject(right.bounds);
  expect(messages().at(-1)).toMatchObject({ type: 'reset', showInstructions: true });
  // The area is still stored, but it belongs to `left` and doesn't count while the overlay is on
  // `right`. When the cursor returns, `moveTo` finds it again and sends it to the page that it has
  // just reset.
  expect(await selected()).toBeNull();

  screen.cursor = { x: 0, y: 0 };
  vi.advanceTimersByTime(90);
  expect(overlay().getBounds()).toMatchObject(left.bounds);
  expect(messages().at(-1)).toMatchObject({ type: 'preset', rect: area, presetIndex: -1 });
  expect(await selected()).toMatchObject(area);
});

test('an area that the person changes stays where it is, however far the pointer goes', async () => {
  await openOnce();
  await open({ presetRect: area });
  // An unchanged preview isn't reported, yet it counts as the user's own area and stops the
  // overlay from following the cursor.
  tell('area-selection-preview', area);
  expect(messagesToDock()).toEqual([]);
  moveCursorToRightDisplay();
  expect(overlay().getBounds()).toMatchObject(left.bounds);
  expect(await selected()).toMatchObject({ displayId: left.id, ...area });
  const moved = { ...area, x: 120 };
  tell('area-selection-preview', moved);
  expect(messagesToDock()).toEqual([['area-rect-preview-updated', { displayId: left.id, ...moved }]]);
});

test('the overlay keeps to its display when that changes, and goes to the dock’s when it is gone', async () => {
  await openOnce();
  await open({ presetRect: { displayId: right.id, ...area } });
  tell('area-selection-result', area);
  // Keeps its id but is now 800 by 600 and to the left of the other display. The area is as wide
  // as the display, so x becomes 0. Its lower edge at 550 still fits, so y stays 100.
  const small = { ...right, bounds: { x: -800, y: 0, width: 800, height: 600 } };
  screen.displays = [left, small];
  areaSelection.refitAreaOverlay();
  expect(overlay().getBounds()).toMatchObject(small.bounds);
  expect(await selected()).toEqual({ displayId: right.id, x: 0, y: 100, width: 800, height: 450 });

  // Now the display itself is gone. The overlay moves to the dock's display and the area is
  // dropped instead of fitted, so the page ends with a plain reset.
  screen.displays = [left];
  areaSelection.refitAreaOverlay();
  expect(overlay().getBounds()).toMatchObject(left.bounds);
  expect(messages().at(-1)).toMatchObject({ type: 'reset', showInstructions: true });
  tell('area-selection-result', area);
  expect(await selected()).toEqual({ displayId: left.id, ...area });
});

test('a person at the dock sees the area that they are about to use, also on the other display', async () => {
  await openOnce();
  await open({ presetRect: area });
  moveCursorToRightDisplay();
  // With the window's bounds below, the dock's content covers y 250 to 500 on `right`. The cursor
  // at y 100 is therefore beside the dock, and at y 400 over it.
  dockState.contentBounds = { left: 0, top: 0.5, width: 1, height: 0.5 };
  dock.setBounds({ x: 1600, y: 0, width: 700, height: 500 });
  vi.advanceTimersByTime(90);
  expect(overlay().getBounds()).toMatchObject(right.bounds);
  // Over the dock, the display of the selected area counts instead of the cursor's, so the overlay
  // returns to `left` although the cursor stays on `right`.
  screen.cursor = { x: 1700, y: 400 };
  vi.advanceTimersByTime(90);
  expect(overlay().getBounds()).toMatchObject(left.bounds);
  expect(await selected()).toMatchObject(area);

  moveCursorToRightDisplay();
  expect(overlay().getBounds()).toMatchObject(right.bounds);
  screen.cursor = { x: 1700, y: 400 };
  // Simulates a quick click on the dock's button, before the overlay has followed the cursor.
  expect(await selected()).toMatchObject(area);
  expect(overlay().getBounds()).toMatchObject(left.bounds);
  // This state is shared by the tests and isn't reset in `beforeEach`.
  dockState.contentBounds = null;
});

test('an area that was called by its keys is shown also while the cursor rests on the other display', async () => {
  await openOnce();
  // The overlay is hidden here and doesn't follow. The cursor is already on `right` when the
  // selection opens, so it doesn't cross to another display afterwards, and only a crossing moves
  // the overlay.
  moveCursorToRightDisplay();
  await open({ presetRect: area, presetIndex: 2 });
  vi.advanceTimersByTime(1000);
  expect(overlay().getBounds()).toMatchObject(left.bounds);
});

test('an opening that was given up while it waited shows nothing', async () => {
  await open();
  // Changes the generation, so the listener for `ready-to-show` finds its opening outdated and
  // doesn't present the window.
  await request('hide-area-overlay');
  overlay().emit('ready-to-show');
  expect(overlay().isVisible()).toBe(false);

  const opened = open({ hideDesktopIcons: true });
  await vi.waitFor(() => expect(calls.at(-1)).toBe('freeze at 0'));
  // Hides the overlay in the middle of the wait. The outdated opening must still show the desktop
  // icons again before it gives up, as the last of the three calls proves.
  await request('hide-area-overlay');
  endFreeze();
  await opened;
  expect(overlay().isVisible()).toBe(false);
  expect(calls.slice(-3)).toEqual(['hide icons', 'freeze at 0', 'show icons']);
});

test('Escape is for the page of an overlay with the focus, and ends the selection without it', async () => {
  await openOnce();
  await open();
  // With the focus, the page decides what Escape means, for example to leave a text field. The
  // selection therefore stays open and the dock hears nothing.
  BrowserWindow.focused = overlay();
  areaSelection.handleEscape();
  expect(messages().at(-1)).toEqual({ type: 'escape' });
  expect(messagesToDock()).toEqual([]);
  BrowserWindow.focused = null;
  areaSelection.handleEscape();
  expect(messagesToDock()).toEqual([['area-cancelled']]);
});

test('while its area is recorded, the overlay is a frame that lets every click through', async () => {
  await openOnce();
  await open();
  await request('lock-area-overlay');
  expect(overlay().isVisible()).toBe(true);
  expect(takesMouse()).toBe(false);
  // The frame around a recorded area must not count as a selection, because Escape would then cancel the selection
  // instead of the countdown.
  expect(areaSelection.isAreaSelectionShown).toBe(false);
  // Locking has stopped the timer, so the frame stays around the recorded area on `left`.
  moveCursorToRightDisplay();
  expect(overlay().getBounds()).toMatchObject(left.bounds);
  await request('unlock-area-overlay');
  expect(takesMouse()).toBe(true);
  expect(messages().slice(-2)).toEqual([{ type: 'lock' }, { type: 'unlock' }]);
});

test.each([
  ['a selection ends with the page of its overlay', [], [['area-cancelled']]],
  ['a recording goes on without it', ['lock-area-overlay'], []],
])('%s', async (_fact, requests, events) => {
  await openOnce();
  await open();
  for (const channel of requests) await request(channel);
  // What follows depends on the phase at this moment. In both cases the window is given up, but
  // the dock is told of a cancellation only while the user is still selecting.
  overlay().webContents.emit('render-process-gone', {}, { reason: 'crashed', exitCode: 5 });
  expect(appWindows.areaOverlay).toBeNull();
  expect(messagesToDock()).toEqual(events);
  await open();
  // The lost window isn't reused. The opening has created a new one, which stays hidden until its
  // own `ready-to-show`.
  expect(overlay().isVisible()).toBe(false);
});

test('a hidden overlay is kept for five minutes', async () => {
  await openOnce();
  // Ten seconds before the overlay would be closed. Opening it must stop that countdown, so the
  // next 400 seconds don't close it, and hiding it again starts a full five minutes.
  vi.advanceTimersByTime(290_000);
  await open();
  vi.advanceTimersByTime(400_000);
  expect(overlay()).not.toBeNull();
  await request('hide-area-overlay');
  vi.advanceTimersByTime(300_000);
  expect(appWindows.areaOverlay).toBeNull();
});

test('Enter confirms an area, and nothing after the selection has ended', async () => {
  await openOnce();
  await open();
  // Nothing is selected yet, so this has no effect. The one sent by the dock further down is
  // ignored too, because only the overlay's own page may confirm. One confirmation is left.
  tell('area-selection-confirm');
  tell('area-selection-result', area);
  tell('area-selection-confirm');
  ipcMain.message(dock.webContents, 'area-selection-confirm');
  const drawn = { displayId: left.id, ...area };
  expect(messagesToDock()).toEqual([['area-rect-updated', drawn], ['area-selection-confirmed']]);
  tell('area-selection-cancel');
  tell('area-selection-confirm');
  expect(messagesToDock().slice(2)).toEqual([['area-cancelled']]);
  expect(await selected()).toBeNull();
});

test('the shortcut leaves the focus where it is, and belongs to the dock', async () => {
  await openOnce();
  // The option `activate` has no effect here: this channel lets the current application keep the
  // focus, unlike `open-area-overlay`.
  await request('begin-capture-area-selection', { activate: true });
  expect(calls.slice(-3)).toEqual(['hide dock', 'hide picker', 'freeze at 0']);
  expect(overlay().asked.map(([name]) => name)).not.toContain('focus');

  const refusal = 'Area capture shortcut is unavailable.';
  const fromOverlay = ipcMain.request(overlay().webContents, 'begin-capture-area-selection');
  await expect(fromOverlay).rejects.toThrow(refusal);
  vi.stubEnv('LUMAREK_PLATFORM', 'darwin');
  // Now the request comes from the dock but is refused all the same, because the permissions are
  // no longer verified.
  appState.preferences = { ...appState.preferences, mediaPermissionsVerified: false };
  await expect(request('begin-capture-area-selection')).rejects.toThrow(refusal);
  expect(app.asked).toEqual([]);
});
