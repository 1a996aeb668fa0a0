/*
 * Exercises the two text recognition channels end to end, through a doubled `ipcMain` and dialog,
 * real files in a temporary folder and a small shell script in place of the helper program. The
 * page and the channels are set up once for all the tests, while `folder` and `shot` are made anew
 * before each one.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { registerManagedRoot } from '../../shell/files/managed-paths';
import { markTrustedWindow } from '../../shell/ipc/trusted-senders';
import { app, BrowserWindow, dialog, ipcMain } from '../../testing/electron-double';
import { provideHelper } from '../../testing/provide-helper';
import { temporaryFolder } from '../../testing/temporary-folder';
import { registerTextRecognition } from './text-recognition';

let folder: string;
let shot: string;
const page = new BrowserWindow();
markTrustedWindow(page as never, 'app');
registerTextRecognition();

const recognize = (pngPath: unknown) => ipcMain.request(page.webContents, 'capture:recognize-text', [pngPath]);
/**
 * The answer is queued before the request is sent, because the handler opens the dialog while it
 * serves the request.
 */
const select = (answer: object) => {
  dialog.answers.push(answer);
  return ipcMain.request(page.webContents, 'capture:select-ocr-image') as Promise<{ ok: boolean; path: string }>;
};

beforeEach(async () => {
  vi.stubEnv('LUMAREK_PLATFORM', 'darwin');
  vi.spyOn(console, 'error').mockImplementation(() => {});
  folder = temporaryFolder();
  app.paths.userData = folder;
  mkdirSync(path.join(folder, 'shots'));
  // The upper-case extension makes the selection test also cover that `.PNG` counts as `.png`.
  shot = path.join(folder, 'shots', 'SHOT.PNG');
  writeFileSync(shot, 'picture');
  await registerManagedRoot(path.dirname(shot));
  // Pictures chosen outside the managed folders are copied here, as the last test expects.
  await registerManagedRoot(path.join(folder, 'unsaved-work/lumarek-export-assets'));
  // Vitest runs the returned function after each test, so a stubbed platform doesn't leak into the
  // next one.
  return () => {
    vi.unstubAllEnvs();
    vi.restoreAllMocks();
  };
});

test('the helper reads the picture where it lies, and only whole regions are passed on', async () => {
  const bounds = { x: 0.1, y: 0.2, width: 0.3, height: 0.04 };
  const regions = [
    { text: 'Harbour', bounds, line: 0 },
    { text: 'walk', bounds },
  ];
  // Each entry breaks one rule of the region check: no bounds, bounds without `y`, `width` and
  // `height`, no object at all, and a text that is a number.
  const broken = [{ text: 'no place' }, { text: 'half a place', bounds: { x: 1 } }, null, { text: 7, bounds }];
  // The script prints the answer only if its whole argument list equals the path of `shot`. A path
  // to a copy or an extra argument would make it fail.
  provideHelper(folder, 'lumarek-ocr-helper', `[ "$*" = '${shot}' ] && cat '${folder}/answer'`);
  writeFileSync(path.join(folder, 'answer'), JSON.stringify([...broken, ...regions]));
  expect(await recognize(shot)).toEqual({ ok: true, regions });
});

// Empty output fails in `JSON.parse`, whereas `{}` parses but has no `filter`, and both end in the
// same message. In the third case the helper's own error output must reach the page.
test.each([
  ['prints nothing', '', 'Failed to parse OCR results.'],
  ['prints no list', 'echo {}', 'Failed to parse OCR results.'],
  ['fails', 'echo no engine >&2; exit 3', 'no engine'],
])('a helper that %s', async (_case, script, error) => {
  provideHelper(folder, 'lumarek-ocr-helper', script);
  expect(await recognize(shot)).toEqual({ ok: false, error: expect.stringContaining(error) });
});

test('only pictures that pages may read are recognised, and only where there is a helper', async () => {
  expect(await recognize('SHOT.PNG')).toEqual({ ok: false, error: 'pngPath must be an absolute path.' });
  expect(await recognize('/etc/hosts')).toEqual({ ok: false, error: 'pngPath is outside managed readable roots.' });
  vi.stubEnv('LUMAREK_PLATFORM', 'linux');
  // The same picture is recognised on darwin, so only the platform can cause this refusal.
  expect(await recognize(shot)).toEqual({
    ok: false,
    error: 'Text recognition is not supported on this platform.',
  });
});

test('a picture that the user chooses becomes readable, wherever it lies', async () => {
  expect(await select({ canceled: true, filePaths: [] })).toEqual({ ok: false, cancelled: true });
  expect(dialog.shown.at(-1)).toMatchObject({ filters: [{ name: 'PNG Images', extensions: ['png'] }] });
  expect(await select({ canceled: false, filePaths: [shot] })).toEqual({ ok: true, path: shot });
  expect(await select({ canceled: false, filePaths: ['/etc/hosts'] })).toEqual({
    ok: false,
    error: 'Selected file must be a PNG image.',
  });

  const elsewhere = path.join(temporaryFolder(), 'other.png');
  writeFileSync(elsewhere, 'other picture');
  // The page gets the path of a copy, not the path that the user chose.
  const { path: copy } = await select({ canceled: false, filePaths: [elsewhere] });
  expect(path.dirname(copy)).toBe(path.join(folder, 'unsaved-work/lumarek-export-assets'));
  expect(readFileSync(copy, 'utf8')).toBe('other picture');
});
