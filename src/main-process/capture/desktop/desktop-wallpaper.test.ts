/*
 * Tests the import of the desktop wallpaper through its IPC channels, with a shell script in place
 * of the helper program. Each run of the macOS scripts adds a line to the file `runs`, which shows
 * whether an answer came from the helper or from the cache. The handlers are registered once for
 * all tests, so the last import stays cached from one test to the next, and tests move the clock
 * to let it expire.
 */
import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { markTrustedWindow } from '../../shell/ipc/trusted-senders';
import { app, BrowserWindow, ipcMain, shell } from '../../testing/electron-double';
import { provideHelper } from '../../testing/provide-helper';
import { temporaryFolder } from '../../testing/temporary-folder';
import { registerDesktopWallpaper } from './desktop-wallpaper';

let folder: string;
const page = new BrowserWindow();
markTrustedWindow(page as never, 'app');
registerDesktopWallpaper();

const request = (channel: string): Promise<unknown> => ipcMain.request(page.webContents, channel);
const importWallpaper = () =>
  request('desktop-wallpaper:import-current') as Promise<{
    ok: boolean;
    path: string;
    assetUrl: string;
    error: string;
  }>;
const answer = (json: string) =>
  provideHelper(
    folder,
    'lumarek-desktop-wallpaper',
    `echo run >> '${folder}/runs'; echo picture > "$1"; echo '${json}'`,
  );
/**
 * Unlike the fixed answer above, this one names the file that it was told to write, as a
 * successful export does. The double quotes let the shell insert `$1`.
 */
const answerPicture = () =>
  provideHelper(
    folder,
    'lumarek-desktop-wallpaper',
    `echo run >> '${folder}/runs'; echo picture > "$1"; echo "{\\"path\\":\\"$1\\"}"`,
  );
const runs = () =>
  existsSync(`${folder}/runs`) ? readFileSync(`${folder}/runs`, 'utf8').trim().split('\n').length : 0;

beforeEach(() => {
  vi.stubEnv('LUMAREK_PLATFORM', 'darwin');
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  folder = temporaryFolder();
  app.paths.userData = folder;
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

// Each case fails at another step: the helper's own error, an answer without a path, `stat` on a
// missing file, the check for a regular file, and `JSON.parse`. A failure is never cached, so each
// case asks the helper anew.
test.each([
  ['says why it can’t', '{"error":"No picture."}', 'No picture.'],
  ['says nothing', '[]', 'Desktop wallpaper could not be imported.'],
  ['names a file that isn’t there', '{"path":"/nowhere/wallpaper.png"}', 'ENOENT'],
  ['names a folder', '{"path":"/"}', 'Desktop wallpaper path is not a file.'],
  ['talks', 'Sorry.', 'JSON'],
])('a helper that %s', async (_case, output, error) => {
  answer(output);
  expect(await importWallpaper()).toEqual({ ok: false, error: expect.stringContaining(error) });
});

test('without its helper there is no wallpaper', async () => {
  // No helper has been put into this test's new folder.
  Object.assign(process, { resourcesPath: folder });
  expect(await importWallpaper()).toEqual({ ok: false, error: 'Desktop wallpaper helper is not available.' });
});

test('one import serves everybody for a minute, as long as its file is there', async () => {
  answerPicture();
  const start = Date.now();
  expect(await request('desktop-wallpaper:warm-current')).toEqual({ ok: true });
  // Both calls join the import that the warm-up has started, so the helper runs once for all
  // three.
  const [first, second] = await Promise.all([importWallpaper(), importWallpaper()]);
  expect(first).toEqual(second);
  expect(path.relative(folder, first.path)).toMatch(
    /^unsaved-work\/lumarek-export-assets\/\d+-\w+-desktop-wallpaper\.png$/,
  );
  expect(first.assetUrl).toBe(`lumarek-file://${first.path}`);
  vi.setSystemTime(start + 30_000);
  await importWallpaper();
  expect(runs()).toBe(1);

  // The cached import is still fresh here, but its file is gone, which forces a second run.
  rmSync(first.path);
  const next = await importWallpaper();
  expect([runs(), next.path !== first.path]).toEqual([2, true]);
  // The second import was made at 30 seconds and is now 70 seconds old, over the limit of 60. The
  // third run yields the same bytes, so its file is deleted and the earlier path returned.
  vi.setSystemTime(start + 100_000);
  expect(await importWallpaper()).toEqual(next);
  expect(runs()).toBe(3);
  expect(readdirSync(path.dirname(next.path))).toEqual([path.basename(next.path)]);

  // With other bytes in the old file, the next import keeps its own path. The old file stays,
  // because something may still refer to it.
  writeFileSync(next.path, 'another');
  vi.setSystemTime(start + 200_000);
  expect((await importWallpaper()).path).not.toBe(next.path);
  expect(existsSync(next.path)).toBe(true);
});

test('on Windows pages get a copy of the user’s file', async () => {
  vi.stubEnv('LUMAREK_PLATFORM', 'win32');
  // Goes well past the time of the previous test's last import, at 200 seconds, so that its cached
  // result has expired.
  vi.setSystemTime(Date.now() + 400_000);
  const original = path.join(folder, 'Sea & sky.jpg');
  writeFileSync(original, 'picture');
  // Answers only when called without arguments, as on Windows, where the helper names the user's
  // file and exports nothing.
  provideHelper(folder, 'lumarek-desktop-wallpaper', `[ $# = 0 ] && echo '{"path":"${original}"}'`);
  const { path: copy } = await importWallpaper();
  // The space, the ampersand and the second space each become a hyphen, which gives three in a
  // row.
  expect(path.relative(folder, copy)).toMatch(/^unsaved-work\/lumarek-export-assets\/\d+-\w+-Sea---sky\.jpg$/);
  expect(readFileSync(copy, 'utf8')).toBe('picture');
});

test('the settings open where the folder of the wallpaper is allowed', async () => {
  await request('desktop-wallpaper:open-access-settings');
  expect(shell.opened.at(-1)).toBe('x-apple.systempreferences:com.apple.preference.security?Privacy_FilesAndFolders');
});
