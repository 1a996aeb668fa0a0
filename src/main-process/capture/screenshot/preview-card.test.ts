/*
 * Plays the part of the preview card's page: it sends the page's messages and requests, moves fake
 * time forward and checks the window, the pushes and the calls to neighbouring services. A typical
 * test prepares the card, delivers a screenshot under the token it got, and reports the picture as
 * loaded. The token ties later requests to that screenshot. Handlers and neighbours are registered
 * once, while the folder, the file and the editor's state are made anew before each test.
 */
import { existsSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createDefaultAppPreferences } from '#contracts/application/preferences';
import { appState, appWindows } from '../../app-state';
import { registerManagedRoot } from '../../shell/files/managed-paths';
import { app, BrowserWindow, clipboard, ipcMain, screen } from '../../testing/electron-double';
import { makePicture } from '../../testing/pictures';
import { temporaryFolder } from '../../testing/temporary-folder';
import { enableInput, makeClickThrough } from '../selection/selection-overlay';
import { replaceNeighbours } from '../testing/replace-neighbours';
import { capturePreview, deliverCapturePreview, prepareCapturePreviewWindow } from './preview-card';
import { registerCapturePreview } from './preview-card-actions';
import { buildCapturePreviewThumbnail, findCoverPart } from './preview-thumbnail';

const png = await makePicture(30, 20);

let folder: string;
let filePath: string;
let editor: { opened: unknown[]; isFree: boolean };
/** Failures that the user was notified of. */
const failures: string[] = [];

registerCapturePreview();
// These functions read `editor` and `filePath` when they are called, so they follow the values
// that `beforeEach` and single tests assign later.
replaceNeighbours({
  capturePreview,
  captureDock: { clearScreenForEditor: () => void editor.opened.push('dock hidden') },
  shell: { ensureDockIcon: () => {} },
  notifications: { announceFailure: (_title: string, body: string) => void failures.push(body) },
  receipts: {
    listAll: () => [{ id: 'shot', kind: 'capture', filePath, thumbnailPath: null, title: '', createdAtIso: '' }],
  },
  editorWindows: {
    // Returns false when the editor is taken, which the edit action turns into an error.
    openScreenshot: async (...args) => {
      if (editor.isFree) editor.opened.push(args);
      return editor.isFree;
    },
  },
});

beforeEach(async () => {
  // Set again before each test, because the tests with an open selection or picker change these
  // values.
  replaceNeighbours({
    areaSelection: { isAreaSelectionShown: false },
    pickers: { isWindowPickerShown: false, isDisplayPickerShown: false },
  });
  // Only these two are faked. Reading and deleting files must go on in real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  vi.stubEnv('LUMAREK_PLATFORM', 'darwin');
  for (const method of ['error', 'warn', 'log'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  appState.preferences = createDefaultAppPreferences(false);
  folder = temporaryFolder();
  filePath = path.join(folder, 'shot.png');
  writeFileSync(filePath, png);
  // Copying and deleting accept only paths inside a managed root.
  await registerManagedRoot(folder);
  editor = { opened: [], isFree: true };
  app.asked.length = 0;
});
afterEach(() => {
  for (const window of BrowserWindow.getAllWindows()) window.destroy();
  vi.useRealTimers();
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

/**
 * Looked up on each call, because the window can be destroyed and replaced within a test.
 */
const card = () => appWindows.capturePreview as never as BrowserWindow;
const tell = (channel: string, action?: object) => ipcMain.message(card().webContents, channel, action);
const ask = (channel: string, token: number) => ipcMain.request(card().webContents, channel, [{ token }]);
/**
 * Empties the window's list of messages, so each call returns only what was sent since the last
 * one. Messages on other channels are dropped as well.
 */
const pushes = () =>
  card()
    .webContents.sent.splice(0)
    .filter(([channel]) => String(channel).startsWith('capture-preview:'));
/**
 * The asynchronous variant also lets pending promises go on, so even a step of 0 ms moves a
 * delivery forward.
 */
const passTime = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds);

/** Shows a screenshot on the preview card. `isLoaded` is whether the card's page has loaded the picture. */
async function showCapture({ isLoaded = true, mode = 'window' as 'area' | 'window' } = {}): Promise<number> {
  const token = prepareCapturePreviewWindow();
  tell('capture-preview:renderer-ready');
  const displayDimensions = mode === 'area' ? { width: 3, height: 2 } : undefined;
  // Not awaited: the card waits for the page's `ready` message or for a fake timer, and both come
  // only from later lines.
  void deliverCapturePreview({ filePath, thumbnail: png, timestamp: 7, mode, displayDimensions }, token);
  await passTime(0);
  if (isLoaded) tell('capture-preview:ready', { token });
  await passTime(0);
  return token;
}

test('the card shows once its picture is loaded, and slides away after five seconds', async () => {
  const token = await showCapture({ isLoaded: false });
  expect(card().isVisible()).toBe(false);
  // A message with an older token must not show the card, since it speaks of another picture.
  tell('capture-preview:ready', { token: token - 1 });
  await passTime(0);
  expect(card().isVisible()).toBe(false);
  tell('capture-preview:ready', { token });
  await passTime(0);
  // `showInactive` shows the window without taking the focus from the application in use.
  expect(card().asked.at(-1)).toEqual(['showInactive']);
  expect(pushes()).toEqual([['capture-preview:show', { path: filePath, token, timestamp: 7, position: 'right' }]]);
  expect(capturePreview.capturePreviewThumbnail).toBe(png);

  await passTime(4999);
  expect(pushes()).toEqual([]);
  await passTime(1);
  expect(pushes()).toEqual([['capture-preview:will-close']]);
  // The slide takes 320 ms, and only then is the window hidden and the thumbnail released. This is
  // why other tests wait for 5000 + 320 = 5320 ms.
  await passTime(320);
  expect([card().isVisible(), capturePreview.capturePreviewThumbnail]).toEqual([false, null]);
});

test('a picture that never loads holds the card up for a second and a half', async () => {
  await showCapture({ isLoaded: false });
  await passTime(1499);
  expect(card().isVisible()).toBe(false);
  await passTime(1);
  expect(card().isVisible()).toBe(true);
});

test('the mouse holds the card, also while it slides away', async () => {
  const token = await showCapture();
  await ask('capture-preview:extend', token);
  await passTime(60_000);
  expect(card().isVisible()).toBe(true);
  await ask('capture-preview:release', token);
  // Stops 200 ms into the slide of 320 ms. The release that follows brings the card back and
  // starts the five seconds again, so it goes after 4000 + 1320 = 5320 ms.
  await passTime(5000 + 200);
  await ask('capture-preview:release', token);
  await passTime(4000);
  expect(card().isVisible()).toBe(true);
  await passTime(1320);
  expect(card().isVisible()).toBe(false);
});

test('the mouse also holds a card whose picture comes late', async () => {
  const token = await showCapture({ isLoaded: false });
  await passTime(1500);
  await ask('capture-preview:extend', token);
  // The late picture must not start the countdown while the mouse holds the card.
  tell('capture-preview:ready', { token });
  await passTime(60_000);
  expect(card().isVisible()).toBe(true);
});

test('the card is out of the way while the next capture is selected, and goes at its usual time', async () => {
  // The last call decides: `setIgnoreMouseEvents(false)` means that the card takes the mouse.
  const takesMouse = () => card().asked.findLast(([name]) => name === 'setIgnoreMouseEvents')?.[1] === false;
  // Checks the opacity too, because a window that is fully transparent still counts as visible.
  const isInView = () => card().isVisible() && card().getOpacity() === 1;
  const overlay = new BrowserWindow() as never;
  enableInput(overlay);
  const token = await showCapture();
  expect([takesMouse(), isInView()]).toEqual([false, false]);
  makeClickThrough(overlay);
  expect([takesMouse(), isInView()]).toEqual([true, true]);

  await ask('capture-preview:extend', token);
  enableInput(overlay);
  expect([takesMouse(), isInView()]).toEqual([false, false]);
  // The mouse held the card, yet it goes after the usual 5320 ms: the start of a selection ends
  // the hold.
  await passTime(5320);
  expect(card().isVisible()).toBe(false);
  // Undoes `enableInput`, so that the selection doesn't outlast the test.
  makeClickThrough(overlay);
});

test('a new screenshot takes the place of the last one at once', async () => {
  const first = await showCapture();
  const second = prepareCapturePreviewWindow();
  expect(card().isVisible()).toBe(false);
  expect(capturePreview.capturePreviewThumbnail).toBeNull();
  // The first token became invalid when the next card was prepared, even though no new picture has
  // arrived yet.
  expect(await ask('capture-preview:copy', first)).toEqual({ ok: false, error: 'No active capture preview.' });

  // Picture of an earlier screenshot, which arrives after a newer one has started.
  const late = { filePath, thumbnail: png, timestamp: 7, mode: 'window' as const, displayDimensions: undefined };
  const third = prepareCapturePreviewWindow();
  await deliverCapturePreview(late, second);
  expect(card().isVisible()).toBe(false);
  // Each preparation raises the token by one, and the late delivery under the second token changes
  // nothing.
  expect(third).toBe(first + 2);
});

test('a page that is loaded again has nothing to show', async () => {
  await showCapture();
  // A main-frame navigation to another document is a reload, after which the page no longer has
  // its picture.
  card().webContents.emit('did-start-navigation', { isMainFrame: true, isSameDocument: false });
  expect(card().isVisible()).toBe(false);
});

test('a page that has loaded only after the card was shown gets its screenshot, for the usual time', async () => {
  const token = prepareCapturePreviewWindow();
  void deliverCapturePreview(
    { filePath, thumbnail: png, timestamp: 7, mode: 'window', displayDimensions: undefined },
    token,
  );
  await passTime(3000);
  expect(card().isVisible()).toBe(true);
  await passTime(4000);
  // Throws away earlier pushes, so that the next check sees only what the loaded page brings
  // about.
  pushes();
  tell('capture-preview:renderer-ready');
  card().webContents.emit('did-finish-load');
  // Both signals of a loaded page together cause a single push.
  expect(pushes()).toMatchObject([['capture-preview:show', { token }]]);
  tell('capture-preview:ready', { token });
  await passTime(4999);
  expect(card().isVisible()).toBe(true);
  // 4999 + 321 = 5320 ms, counted from the page's `ready` message and not from the 7000 ms that
  // passed before it.
  await passTime(321);
  expect(card().isVisible()).toBe(false);
});

test('the window is given back after five minutes, and made anew for the next screenshot', async () => {
  capturePreview.warmCapturePreviewPool();
  // Kept in a variable, because `card()` gives null once the window is given back.
  const warmed = card();
  await passTime(4 * 60_000);
  await showCapture();
  expect(card()).toBe(warmed);
  // The use after four minutes starts the wait anew: the five minutes count from the moment the
  // card is hidden, 5320 ms after it was shown.
  await passTime(5320 + 5 * 60_000 - 1);
  expect(warmed.isDestroyed()).toBe(false);
  await passTime(1);
  expect([warmed.isDestroyed(), appWindows.capturePreview]).toEqual([true, null]);
  await showCapture();
  expect(card().isVisible()).toBe(true);
});

test('copying says so for a second, and leaves the application in which the user goes on', async () => {
  const token = await showCapture();
  expect(await ask('capture-preview:copy', token)).toEqual({ ok: true });
  expect(clipboard.picture?.png).toEqual(png);
  // A release normally starts five seconds. After a copy it must not prolong the one second.
  await ask('capture-preview:release', token);
  await passTime(999);
  expect([card().isVisible(), app.asked]).toEqual([true, []]);
  await passTime(1);
  expect([card().isVisible(), app.asked]).toEqual([false, [['hide']]]);
});

test.each([
  ['an area', { areaSelection: { isAreaSelectionShown: true } }],
  ['a window', { pickers: { isWindowPickerShown: true } }],
  ['a display', { pickers: { isDisplayPickerShown: true } }],
])('the choice of %s that begins while the card says "Copied" stays on the screen', async (_what, choice) => {
  // The selection begins after the copy, within the second that the card stays. Hiding the
  // application then would take the selection off the screen too, so `app.asked` must stay empty.
  await ask('capture-preview:copy', await showCapture());
  replaceNeighbours(choice);
  await passTime(1000);
  expect([card().isVisible(), app.asked]).toEqual([false, []]);
});

test('a copy that ends late doesn’t close the card of the next screenshot', async () => {
  const copying = ask('capture-preview:copy', await showCapture());
  // Prepares the next card before the copy has finished reading the file. The copy then finds
  // another screenshot on the card and leaves it open.
  const next = showCapture();
  expect(await copying).toEqual({ ok: true });
  await next;
  // Longer than the second after a copy, but shorter than the usual five.
  await passTime(4000);
  expect([card().isVisible(), app.asked]).toEqual([true, []]);
});

test('a copy that fails keeps the card', async () => {
  const token = await showCapture();
  writeFileSync(filePath, 'This is no picture.');
  expect(await ask('capture-preview:copy', token)).toEqual({
    ok: false,
    error: 'Failed to load image from PNG data.',
  });
  expect(card().isVisible()).toBe(true);
});

test('the editor opens with what is known of the screenshot', async () => {
  expect(await ask('capture-preview:edit', await showCapture({ mode: 'area' }))).toEqual({ ok: true });
  const options = {
    captureMode: 'area',
    displayDimensions: { width: 3, height: 2 },
    defaultSource: 'area-capture-edit',
  };
  expect(editor.opened).toEqual([[filePath, 7, options], 'dock hidden']);
  expect(card().isVisible()).toBe(false);
  // A taken editor makes the request fail, although the card was hidden before the editor was
  // asked.
  editor.isFree = false;
  expect(await ask('capture-preview:edit', await showCapture())).toMatchObject({ ok: false });
});

test('deleting reports what stays on the disk, and takes a file that is gone for deleted', async () => {
  const library = new BrowserWindow();
  expect(await ask('capture-preview:delete', await showCapture())).toEqual({ ok: true });
  expect(existsSync(filePath)).toBe(false);
  expect(library.webContents.sent).toEqual([['dashboard:receipt-updated', expect.objectContaining({ filePath })]]);
  // The file is already gone, which `force` accepts, so the second deletion succeeds as well.
  expect(await ask('capture-preview:delete', await showCapture())).toEqual({ ok: true });
  // Lies outside the managed root, so the path is refused before anything is removed.
  filePath = path.join(temporaryFolder(), 'elsewhere.png');
  writeFileSync(filePath, png);
  expect(await ask('capture-preview:delete', await showCapture())).toEqual({
    ok: false,
    error: 'capturePreviewPath is outside managed writable roots.',
  });
  expect(existsSync(filePath)).toBe(true);
  // Only the refused deletion was announced. The list is never emptied, so this covers the earlier
  // tests too.
  expect(failures).toEqual([`It is still at ${filePath}.`]);
});

test('a card whose file is dragged stays until its page sees the pointer again, or for a minute', async () => {
  const drag = async () => {
    const token = await showCapture();
    pushes();
    tell('capture-preview:start-drag', { token });
    // One second short of the drag's limit of 60,000 ms, and far beyond the usual five seconds.
    await passTime(59_000);
    expect([card().webContents.dragged, card().isVisible(), pushes()]).toEqual([filePath, true, []]);
    return token;
  };
  const token = await drag();
  await ask('capture-preview:extend', token);
  // Brings the total to 69 seconds, past the drag's limit, so the returning pointer must have
  // cancelled it.
  await passTime(10_000);
  expect(card().isVisible()).toBe(true);
  await ask('capture-preview:release', token);
  await passTime(5320);
  expect(card().isVisible()).toBe(false);

  await drag();
  // 59,000 + 1320 = 60,320 ms: the limit of a minute and then the slide.
  await passTime(1320);
  expect(card().isVisible()).toBe(false);
});

test('a drag that can not start leaves the card to its usual time', async () => {
  const token = await showCapture();
  pushes();
  vi.spyOn(card().webContents, 'startDrag').mockImplementation(() => {
    throw new Error('No such file.');
  });
  tell('capture-preview:start-drag', { token });
  // Tells the page that the drag is over, since no drag has started that could end.
  expect(pushes()).toEqual([['capture-preview:drag-finished']]);
  await passTime(5320);
  expect(card().isVisible()).toBe(false);
});

// The gap to the work area is 8 points: 1440 - 222 - 8 = 1210 for the right side, and 25 + 875 -
// 152 - 8 = 740 from the top.
test.each([
  ['left', { x: 8, y: 740 }],
  ['right', { x: 1210, y: 740 }],
] as const)('on the %s, the card lies in the corner of the display with the mouse', (position, corner) => {
  const displays = screen.displays;
  screen.displays = [
    { id: 1, bounds: { x: 0, y: 0, width: 1440, height: 900 }, workArea: { x: 0, y: 25, width: 1440, height: 875 } },
  ];
  appState.preferences.capturePreviewPosition = position;
  prepareCapturePreviewWindow();
  // Put back before the check, so that a failure doesn't leave the changed display to later tests.
  screen.displays = displays;
  expect(card().getBounds()).toMatchObject({ ...corner, width: 222, height: 152 });
});

// The part has the card's proportions, 222 to 152. For the tall picture, the height is 1000 * 152
// / 222 ≈ 685 and the top is (3000 - 685) / 2 = 1157.5, rounded to 1158. For the wide one, the
// width is 2160 * 222 / 152 ≈ 3155. A single pixel stays a whole pixel.
test.each([
  [
    { width: 1000, height: 3000 },
    { x: 0, y: 1158, width: 1000, height: 685 },
  ],
  [
    { width: 3840, height: 2160 },
    { x: 343, y: 0, width: 3155, height: 2160 },
  ],
  [
    { width: 1, height: 1 },
    { x: 0, y: 0, width: 1, height: 1 },
  ],
])('of a picture of %o the card shows the middle', (size, part) => {
  expect(findCoverPart(size)).toEqual(part);
});

test('the thumbnail has twice the card’s pixels, and a damaged picture none', async () => {
  vi.useRealTimers();
  const thumbnail = await buildCapturePreviewThumbnail(png);
  // Twice the card's 222 by 152 points, read from the PNG's header.
  expect([thumbnail!.readUInt32BE(16), thumbnail!.readUInt32BE(20)]).toEqual([444, 304]);
  // The first 50 bytes still contain the header with the size, but not the complete pixel data, so
  // the damage shows only on decoding.
  expect(await buildCapturePreviewThumbnail(png.subarray(0, 50))).toBeNull();
});
