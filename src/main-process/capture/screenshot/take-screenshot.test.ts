/*
 * Sends screenshot requests through the app's real handler and checks the results, with Electron
 * replaced by a double and the command-line tools by shell scripts. A request goes from the dock
 * window's page to the handler, the scripts log their arguments to files in a temporary folder,
 * and the replaced neighbours log to `events` and `recents`. `beforeEach` rebuilds the folder,
 * preferences, display and neighbours, but module state such as the remembered permission verdict
 * lives on from test to test. A request may therefore run a test capture of its own first, which
 * is why many checks read just the last logged command.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createDefaultAppPreferences } from '#contracts/application/preferences';
import type { CaptureTakeOptions, CaptureTakeResult } from '#contracts/capture/screenshot';
import type { DashboardReceipt } from '#contracts/library/dashboard';
import { appState, appWindows } from '../../app-state';
import { markTrustedWindow } from '../../shell/ipc/trusted-senders';
import { app, BrowserWindow, clipboard, ipcMain, screen } from '../../testing/electron-double';
import { makePicture, readPlace } from '../../testing/pictures';
import { provideTool } from '../../testing/provide-helper';
import { temporaryFolder } from '../../testing/temporary-folder';
import { replaceNeighbours } from '../testing/replace-neighbours';
import { areaFreeze } from './area-freeze';
import { registerScreenshots } from './take-screenshot';

/**
 * The display doesn't start at 0, so that a missing conversion to global points shows up: x 10 on
 * this display is 1450 on the desktop.
 */
const display = { x: 1440, y: 0, width: 400, height: 300 };

let folder: string;
let picture: Buffer;
let dock: BrowserWindow;
let recents: DashboardReceipt[];
/** Changes to windows and desktop icons, in order. */
let events: string[];
let screencapture: (script: string) => void;

registerScreenshots();

beforeEach(async () => {
  // Without this, a machine other than a Mac would skip the permission check and the marking of
  // files with `xattr`.
  vi.stubEnv('LUMAREK_PLATFORM', 'darwin');
  folder = temporaryFolder();
  app.setPath('userData', path.join(folder, 'user-data'));
  for (const method of ['error', 'warn', 'log'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  const captureFolder = path.join(folder, 'shots');
  // The sound is off by default, so that `xattr` can be the first entry in the log of tools.
  appState.preferences = { ...createDefaultAppPreferences(false), captureFolder, playCaptureSoundEffect: false };

  // Two pixels per point of the 400 × 300 display, so positions and sizes in a cut-out picture are
  // twice those of the selection.
  picture = await makePicture(800, 600);
  writeFileSync(path.join(folder, 'screen.png'), picture);
  // Replaces the command for the captures that follow. It logs its arguments before the script
  // runs, so failing captures are logged too. `out` is the last argument, where `runScreencapture`
  // puts the file path.
  screencapture = (script) =>
    provideTool(folder, 'screencapture', `echo "$*" >> '${folder}/commands'; out="\${@: -1}"; ${script}`);
  // Delivers the whole picture whatever region is asked for. Tests of live captures therefore
  // check the region in the logged arguments.
  screencapture(`cp '${folder}/screen.png' "$out"`);
  for (const tool of ['xattr', 'afplay']) provideTool(folder, tool, `echo "${tool} $*" >> '${folder}/tools'`);

  screen.displays = [{ id: 2, bounds: display, workArea: display }];
  events = [];
  recents = [];
  const note = (event: string) => () => void events.push(event);
  replaceNeighbours({
    areaSelection: { parkAreaSelectionWindow: note('park the selection') },
    pickers: { hideWindowSelectionOverlay: note('hide the picker') },
    captureDock: {
      // Really hides the window, so that a second screenshot in the same test finds the dock
      // hidden already.
      hideDockWindow: () => {
        events.push('hide the dock');
        dock.hide();
      },
      revealDockWindow: note('show the dock'),
    },
    desktopIcons: {
      // The result true says that the icons were changed. `captureScreen` brings them back only
      // after such an answer.
      setDesktopIconsHidden: async (hidden) => {
        events.push(hidden ? 'hide the icons' : 'show the icons');
        return true;
      },
    },
    receipts: {
      add(receipt) {
        recents.push(receipt);
        return receipt;
      },
    },
  });
  dock = new BrowserWindow();
  dock.show();
  appWindows.dock = dock as never;
  markTrustedWindow(dock as never, 'app');
});
afterEach(() => {
  for (const window of BrowserWindow.getAllWindows()) window.destroy();
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

/**
 * Accepts incomplete options, so that tests can send faulty requests. A refused request resolves
 * with `ok: false` and doesn't reject.
 */
const take = (options: Partial<CaptureTakeOptions>) =>
  ipcMain.request(dock.webContents, 'capture:take', [options]) as Promise<CaptureTakeResult>;
/**
 * A tool that hasn't run has no log, which counts as no lines.
 */
const readLines = (name: string) =>
  existsSync(path.join(folder, name)) ? readFileSync(path.join(folder, name), 'utf8').trim().split('\n') : [];
const shots = () => (existsSync(path.join(folder, 'shots')) ? readdirSync(path.join(folder, 'shots')) : []);

/**
 * The half point in the height checks that fractions reach the command without rounding.
 */
const rect = { displayId: 2, x: 10, y: 20, width: 100, height: 50.5 };

test.each<[string, CaptureTakeOptions, string]>([
  ['an area, placed on its display', { mode: 'area', rect }, '-R 1450,20,100,50.5'],
  ['a window without its shadow', { mode: 'window', windowId: 42 }, '-o -l 42'],
  ['one display', { mode: 'full-screen', rect: display }, '-R 1440,0,400,300'],
  ['the whole screen', { mode: 'full-screen' }, ''],
])('takes %s', async (_what, options, target) => {
  appState.preferences.playCaptureSoundEffect = true;
  const result = await take(options);
  const filePath = path.join(folder, 'shots', shots()[0]!);
  expect(result).toEqual({ ok: true, path: filePath, dir: path.dirname(filePath), timestamp: expect.any(Number) });
  expect(path.basename(filePath)).toMatch(/^Screenshot LK-\d{4}-\d\d-\d\d at \d\d\.\d\d\.\d\d\.png$/);
  // For the whole screen the target is empty. Filtering it out avoids a double space in the
  // expected line.
  expect(readLines('commands').at(-1)).toBe(['-x -t png', target, filePath].filter(Boolean).join(' '));
  expect(recents).toEqual([
    {
      id: expect.any(String),
      kind: 'capture',
      filePath,
      thumbnailPath: filePath,
      title: path.parse(filePath).name,
      createdAtIso: expect.any(String),
    },
  ]);
  // After a success the dock isn't shown again, and without `hideDesktopIcons` the icons are left
  // alone.
  expect(events).toEqual(['hide the dock', 'park the selection', 'hide the picker']);
  await vi.waitFor(() => expect(readLines('tools')[0]).toMatch(/^afplay .*shutter/));
});

test('screenshots that begin in the same second are files of their own', async () => {
  // Sets only the date, since fake timers aren't on: the delays in the capture still pass in real
  // time. Months count from 0, so 6 is July.
  vi.setSystemTime(new Date(2026, 6, 29, 15, 17, 53));
  // Two requests overlap, so the second must avoid a name whose file may not exist yet. The third
  // meets finished files.
  const results = await Promise.all([take({ mode: 'full-screen' }), take({ mode: 'full-screen' })]);
  await take({ mode: 'full-screen' });
  vi.useRealTimers();
  expect(results.every(({ ok }) => ok)).toBe(true);
  const name = 'Screenshot LK-2026-07-29 at 15.17.53';
  // The plain name sorts last because "-" comes before "." in character order.
  expect(shots().sort()).toEqual([`${name}-2.png`, `${name}-3.png`, `${name}.png`]);
});

test.each<[string, Partial<CaptureTakeOptions>, string]>([
  ['no area', { mode: 'area' }, 'No area selected.'],
  ['no window', { mode: 'window' }, 'No window selected.'],
  ['nothing that is known', { mode: 'video' as never }, '"video" is nothing that a screenshot can show'],
])('with %s selected, nothing happens', async (_case, options, error) => {
  expect(await take(options)).toEqual({ ok: false, error: expect.stringContaining(error) });
  // The request is checked before windows are hidden or a command runs, so a refusal leaves the
  // screen as it was.
  expect([events, readLines('commands')]).toEqual([[], []]);
});

test.each([
  ['fails', 'echo no permission >&2; exit 1', 'no permission'],
  ['writes half a file and fails', 'echo half > "$out"; exit 1', 'Command failed'],
  ['writes nothing', ':', 'ENOENT'],
  ['writes an empty file', ': > "$out"', 'Screenshot capture is empty.'],
  ['writes something else', 'echo This is no picture. > "$out"', 'Screenshot capture is not a PNG image.'],
])('a capture that %s leaves no file, and brings the dock back', async (_case, script, error) => {
  // Leaves an earlier screenshot that must survive the failure. It also hides the dock, which is
  // therefore shown again below.
  await take({ mode: 'full-screen' });
  dock.show();
  const [first] = shots();
  // Lets only the permission check succeed, which captures the area 0,0,2,2.
  screencapture(`[[ "$*" = *0,0,2,2* ]] && exec cp '${folder}/screen.png' "$out"; ${script}`);
  expect(await take({ mode: 'full-screen' })).toEqual({ ok: false, error: expect.stringContaining(error) });
  expect(shots()).toEqual([first]);
  expect(events.at(-1)).toBe('show the dock');
  expect(recents).toHaveLength(1);
});

test.each([
  ['cut', 0.5],
  ['cut below the part that the card shows', 0.9],
])('a picture that is %s is reported and kept', async (_damage, part) => {
  // The card shows 300 × 205 pixels of this picture, from row 398 to row 603. A file cut at 90% is
  // damaged well below that, where cropping doesn't look, so only the check of the whole PNG finds
  // it.
  const tall = await makePicture(300, 1000);
  writeFileSync(path.join(folder, 'screen.png'), tall.subarray(0, tall.length * part));
  expect(await take({ mode: 'full-screen' })).toEqual({ ok: false, error: 'Screenshot capture could not be decoded.' });
  // Unlike a failed capture, a damaged picture stays in the folder, but it isn't added to the
  // recent items.
  expect([shots().length, recents]).toEqual([1, []]);
});

test('the picture is copied when the user wants it, as it is', async () => {
  clipboard.picture = null;
  await take({ mode: 'full-screen' });
  // Gives a copy that the request didn't wait for a chance to reach the clipboard before the
  // check.
  await new Promise(setImmediate);
  expect(clipboard.picture).toBeNull();
  appState.preferences.copyCapturesToClipboard = true;
  await take({ mode: 'full-screen' });
  await vi.waitFor(() => expect(clipboard.picture).toEqual({ type: 'public.png', png: picture }));
});

test('the later of two screenshots stays on the clipboard, though the earlier one is ready after it', async () => {
  appState.preferences.copyCapturesToClipboard = true;
  const area = await makePicture(100, 50);
  writeFileSync(path.join(folder, 'area.png'), area);
  const mayFinish = path.join(folder, 'may-finish');
  // Captures of a region, including the permission check, finish at once. The one of the whole
  // screen waits until the file `may-finish` exists.
  screencapture(
    `[[ "$*" = *-R* ]] && exec cp '${folder}/area.png' "$out"
    until [ -e '${mayFinish}' ]; do sleep 0.01; done; cp '${folder}/screen.png' "$out"`,
  );
  const display = take({ mode: 'full-screen' });
  await take({ mode: 'area', rect });
  writeFileSync(mayFinish, '');
  await display;
  await new Promise(setImmediate);
  expect(clipboard.picture?.png).toEqual(area);
});

test('the icons of the desktop are away only while the picture is taken', async () => {
  await take({ mode: 'full-screen', hideDesktopIcons: true });
  expect(events.slice(-2)).toEqual(['hide the icons', 'show the icons']);
});

/**
 * Asks for hidden icons because only a live capture hides them. The events thus tell whether the
 * frozen picture was used.
 */
const takeFrozen = (options?: Partial<CaptureTakeOptions>) =>
  take({ mode: 'area', rect, useFrozenAreaScreenshot: true, hideDesktopIcons: true, ...options });
const temporaryAssets = () => readdirSync(path.join(folder, 'user-data/unsaved-work/lumarek-export-assets'));

test('an area is cut out of the picture that was frozen when its selection began', async () => {
  await areaFreeze.beginAreaFreezeRequest({ generation: 1, traceId: 1, bounds: display }).ended;
  // From here on a live capture would fail, so a success must come from the frozen picture.
  screencapture('exit 1');
  const result = await takeFrozen();
  const png = readFileSync((result as { path: string }).path);
  // Bytes 16 and 20 of a PNG hold its width and height. At two pixels per point, 100 × 50.5 points
  // become 200 × 101 pixels, and the corner 10,20 becomes 20,40.
  expect([png.readUInt32BE(16), png.readUInt32BE(20), await readPlace(png)]).toEqual([200, 101, [20, 40]]);
  expect(events).not.toContain('hide the icons');
  await vi.waitFor(() =>
    expect(readLines('tools')[0]).toMatch(/^xattr -wx com\.apple\.metadata:kMDItemIsScreenCapture 62706c/),
  );
  await vi.waitFor(() => expect(temporaryAssets()).toEqual([]));
});

test.each([
  ['is damaged', false],
  ['shows the icons', true],
])('a frozen picture that %s is replaced by a new one', async (_fault, isForLoupeOnly) => {
  await areaFreeze.beginAreaFreezeRequest({ generation: 1, traceId: 1, bounds: display, isForLoupeOnly }).ended;
  const damaged = isForLoupeOnly ? [] : temporaryAssets();
  for (const name of damaged)
    writeFileSync(path.join(folder, 'user-data/unsaved-work/lumarek-export-assets', name), 'damaged');
  expect(await takeFrozen()).toMatchObject({ ok: true });
  expect(readLines('commands').at(-1)).toContain('-R 1450,20,100,50.5');
  expect(events.slice(-2)).toEqual(['hide the icons', 'show the icons']);
});

test('a frozen picture that doesn’t come is not waited for', async () => {
  // Stalls only the frozen picture, whose file name contains "loupe". `waitForFreeze` gives up
  // after 2750 ms, and a live capture follows.
  screencapture(`[[ "$out" = *loupe* ]] && exec sleep 600; cp '${folder}/screen.png' "$out"`);
  const { ended } = areaFreeze.beginAreaFreezeRequest({ generation: 1, traceId: 1, bounds: display });
  expect(await takeFrozen()).toMatchObject({ ok: true });
  expect(readLines('commands').at(-1)).toContain('-R 1450,20,100,50.5');
  // The script would sleep for ten minutes, so this resolves in time only because the frozen
  // capture is given up early.
  expect(await ended).toBeNull();
});

test('a folder that can’t be made leaves no selection lying over the screen', async () => {
  // `screen.png` is a file, so no folder can be created below it. This rules out both the chosen
  // folder and the default one.
  appState.preferences.captureFolder = path.join(folder, 'screen.png', 'shots');
  app.setPath('desktop', path.join(folder, 'screen.png', 'Desktop'));
  const error = 'Lumarek can\'t save files in "Desktop". Choose another capture folder in the settings.';
  expect(await takeFrozen()).toEqual({ ok: false, error });
  expect(events).toEqual(['hide the dock', 'park the selection', 'hide the picker', 'show the dock']);
  // Provides the default folder for screenshots, as when only the chosen folder is on a missing disk.
  app.setPath('desktop', path.join(folder, 'Desktop'));
  expect(await takeFrozen()).toMatchObject({ ok: true, dir: path.join(folder, 'Desktop') });
});

test('a folder that refuses only the file itself costs no screenshot, and the person hears where it is', async () => {
  app.setPath('desktop', path.join(folder, 'Desktop'));
  // Puts a file in place of the folder during the capture, so the folder passes any earlier check
  // and fails only when the picture is written.
  const breakFolder = `rm -r '${folder}/shots'; touch '${folder}/shots'; exit 1`;
  screencapture(`[[ "$out" = */shots/* ]] && { ${breakFolder}; }; cp '${folder}/screen.png' "$out"`);
  const result = await take({ mode: 'full-screen' });
  expect(result).toMatchObject({
    ok: true,
    dir: path.join(folder, 'Desktop'),
    notice: expect.stringContaining('Lumarek can\'t save files in "shots", so this screenshot is in "Desktop".'),
  });
  expect(readFileSync((result as { path: string }).path)).toEqual(picture);
  expect(recents).toHaveLength(1);
});

test('a selection that opens meanwhile doesn’t take the frozen picture away', async () => {
  // The delay keeps the first frozen picture unfinished while the second selection begins.
  screencapture(`sleep 0.3; cp '${folder}/screen.png' "$out"`);
  areaFreeze.beginAreaFreezeRequest({ generation: 1, traceId: 1, bounds: display });
  const screenshot = takeFrozen();
  const next = areaFreeze.beginAreaFreezeRequest({ generation: 2, traceId: 2, bounds: display });
  expect(await screenshot).toMatchObject({ ok: true });
  await next.ended;
  expect(areaFreeze.loupeScreenshot).toMatchObject({ generation: 2 });
  await vi.waitFor(() => expect(temporaryAssets()).toHaveLength(1));
  // Expects one picture for each of the two selections, and none for the screenshot, which uses the first of them.
  expect(readLines('commands').filter((command) => !command.includes('0,0,2,2'))).toHaveLength(2);
});

test('a selection makes room for the next one at once, though its picture is still to come', async () => {
  // Confirms the permission and hides the dock, so that neither a test capture nor a dock event
  // disturbs what follows.
  await take({ mode: 'full-screen' });
  events = [];
  screencapture(`sleep 0.3; cp '${folder}/screen.png' "$out"`);
  areaFreeze.beginAreaFreezeRequest({ generation: 1, traceId: 1, bounds: display });
  const screenshot = takeFrozen();
  // One turn of the event loop is far shorter than the 0.3 seconds of the capture, so these events
  // can't have waited for the picture.
  await new Promise(setImmediate);
  expect(events).toEqual(['park the selection', 'hide the picker']);
  expect(await screenshot).toMatchObject({ ok: true });
  expect(events).toHaveLength(2);
});

test('a permission that has lapsed is noticed, and asked for again after two seconds', async () => {
  await take({ mode: 'full-screen' });
  const [{ length: before }, start] = [shots(), Date.now()];
  screencapture('exit 1');
  // Stops the clock, so that the age of the permission verdict changes only when the test moves
  // the time.
  vi.setSystemTime(start);
  const refusal = {
    ok: false,
    error: 'Screen Recording permission is required. Enable Lumarek in System Settings and try again.',
  };
  expect(await take({ mode: 'full-screen' })).toEqual(refusal);
  expect(shots()).toHaveLength(before);

  // Without the permission to capture, a selection must disappear, because it would cover the system's dialog. The dock
  // stays.
  events = [];
  dock.show();
  screencapture(`cp '${folder}/screen.png' "$out"`);
  // The command works again, but the refusal is remembered for 2000 ms and no time has passed.
  expect(await takeFrozen()).toEqual(refusal);
  expect(events).toEqual(['park the selection', 'hide the picker', 'show the dock']);
  // 2500 ms is past the refusal's expiry at 2000 ms, so a new test capture runs and succeeds.
  vi.setSystemTime(start + 2500);
  expect(await takeFrozen()).toMatchObject({ ok: true });
  vi.useRealTimers();
});
