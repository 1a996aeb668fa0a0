/*
 * Runs the freezing of a display against shell scripts that stand in for `screencapture`, so that
 * the file, the messages to the overlay and the state of `areaFreeze` can be checked together. The
 * service keeps its current picture in module state, which outlives a test, so the cleanup has to
 * discard it. The last tests call the crop directly with a known picture and need no freeze.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { appWindows } from '../../app-state';
import { app, BrowserWindow } from '../../testing/electron-double';
import { makePicture, readPlace } from '../../testing/pictures';
import { provideTool } from '../../testing/provide-helper';
import { temporaryFolder } from '../../testing/temporary-folder';
import { areaFreeze, cropAreaSelectionScreenshotToPath } from './area-freeze';

/** Bounds of the display in points. The picture has twice as many pixels in each direction. */
const bounds = { x: -400, y: 0.5, width: 400, height: 300 };

let folder: string;
let overlay: BrowserWindow;

beforeEach(async () => {
  folder = temporaryFolder();
  app.paths.userData = folder;
  for (const method of ['error', 'log'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  writeFileSync(path.join(folder, 'screen.png'), await makePicture(800, 600));
  // Logs its arguments and copies the prepared picture to the last one, the output path. The
  // backslash keeps `${@: -1}` for the shell instead of the template string.
  provideTool(folder, 'screencapture', `echo "$*" >> '${folder}/commands'; cp '${folder}/screen.png' "\${@: -1}"`);
  overlay = new BrowserWindow();
  appWindows.areaOverlay = overlay as never;
});
afterEach(() => {
  areaFreeze.invalidateAreaFreezeRequest(0);
  overlay.destroy();
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

const begin = (generation: number) => areaFreeze.beginAreaFreezeRequest({ generation, traceId: generation, bounds });
const files = () => readdirSync(path.join(folder, 'unsaved-work/lumarek-export-assets'));

test('the overlay gets the frozen picture, and hears when it is gone', async () => {
  // `ended` resolves after the picture has been published, so the overlay already has its message
  // here.
  await begin(5).ended;
  expect(readFileSync(path.join(folder, 'commands'), 'utf8')).toMatch(/^-x -t png -R -400,0\.5,400,300 \//);
  const [name] = files();
  const loupeScreenshot = {
    generation: 5,
    assetUrl: `lumarek-file://${folder}/unsaved-work/lumarek-export-assets/${name}`,
    logicalWidth: 400,
    logicalHeight: 300,
  };
  expect(areaFreeze.loupeScreenshot).toEqual(loupeScreenshot);
  areaFreeze.invalidateAreaFreezeRequest(6);
  // The second message carries the number given to the invalidation, 6, not the picture's own 5.
  expect(overlay.webContents.sent).toEqual([
    ['loupe-screenshot', loupeScreenshot],
    ['loupe-screenshot-cleared', 6],
  ]);
  expect(areaFreeze.loupeScreenshot).toBeNull();
  // `drop` doesn't wait for the deletion, so the file may still be there for a moment.
  await vi.waitFor(() => expect(files()).toEqual([]));
});

test('a capture that nobody waits for any more is ended, and leaves no file', async () => {
  // Leaves half a file and then hangs. `exec` lets the sleep take over the shell's process, so
  // ending that process leaves no child behind.
  provideTool(folder, 'screencapture', `echo half > "\${@: -1}"; touch '${folder}/running'; exec sleep 20`);
  const first = begin(1);
  // Without this wait, the cancellation could come before the tool starts, and no running capture
  // would be ended.
  await vi.waitFor(() => expect(existsSync(path.join(folder, 'running'))).toBe(true));
  areaFreeze.invalidateAreaFreezeRequest(2);
  expect(await first.ended).toBeNull();
  // Needs no waiting: a cancelled `take` deletes its file before `ended` resolves.
  expect(files()).toEqual([]);
  expect(console.error).not.toHaveBeenCalled();
});

test('a failed capture costs only the loupe', async () => {
  provideTool(folder, 'screencapture', 'exit 1');
  expect(await begin(3).ended).toBeNull();
  expect(overlay.webContents.sent).toEqual([['loupe-screenshot-cleared', 3]]);
  expect(areaFreeze.activeAreaFreezeRequest).toBeNull();
});

// Points and expected pixels, each as left, top, width and height. The scale is 800 / 400 = 2. In
// the second row, the right edge (350 + 100) * 2 = 900 is cut to 800, which leaves 800 - 700 =
// 100. In the fourth, the left edge 1000 becomes 799, the last column, and the width stays at
// least 1.
test.each([
  ['points become pixels', [10, 20, 100, 50], [20, 40, 200, 100]],
  ['a part outside is cut off', [350, 250, 100, 100], [700, 500, 100, 100]],
  ['also at the left and the top', [-10, -10, 30, 20], [0, 0, 40, 20]],
  ['what lies outside gives one pixel', [500, 10, 10, 10], [799, 20, 1, 20]],
  ['fractions are rounded to the nearest pixel', [0.2, 0.3, 0.1, 10], [0, 1, 1, 20]],
])('%s', async (_fact, [x = 0, y = 0, width = 0, height = 0], [left, top, pixelWidth, pixelHeight]) => {
  const screenshot = { generation: 1, assetUrl: '', logicalWidth: 400, logicalHeight: 300 };
  const output = path.join(folder, 'crop.png');
  const filePath = path.join(folder, 'screen.png');
  await cropAreaSelectionScreenshotToPath({ ...screenshot, filePath }, { x, y, width, height }, output);
  const png = readFileSync(output);
  // A PNG's header holds the width at byte 16 and the height at byte 20.
  expect([png.readUInt32BE(16), png.readUInt32BE(20)]).toEqual([pixelWidth, pixelHeight]);
  expect(await readPlace(png)).toEqual([left! % 256, top! % 256]);
});
