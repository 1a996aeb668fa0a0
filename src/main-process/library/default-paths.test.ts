/*
 * Tests the default paths of exports and projects, mostly through the messages that pages send,
 * with a double of Electron and real files in a temporary home folder. The handlers are registered
 * once, while the home folder and the preferences are new for each test. That works because the
 * handlers read both at each request.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { createDefaultAppPreferences } from '#contracts/application/preferences';
import { appState } from '../app-state';
import { isManagedReadPath, isManagedWritePath } from '../shell/files/managed-paths';
import { markTrustedWindow } from '../shell/ipc/trusted-senders';
import { app, BrowserWindow, ipcMain } from '../testing/electron-double';
import { temporaryFolder } from '../testing/temporary-folder';
import { registerDefaultPaths } from './default-paths';
import { reserveUniquePath } from './unique-path';

let home: string;
const page = new BrowserWindow();
markTrustedWindow(page as never, 'app');
registerDefaultPaths();

const exportPath = (extension: unknown) => ipcMain.request(page.webContents, 'get-default-export-path', [extension]);
const projectPath = (...args: unknown[]) =>
  ipcMain.request(page.webContents, 'get-default-project-path', args) as Promise<string>;

beforeEach(() => {
  home = temporaryFolder();
  app.setPath('home', home);
  appState.preferences = createDefaultAppPreferences(false);
  // Months count from zero, so 6 is July. The parts are in local time like the file names, and
  // their single digits show that names are padded with zeros.
  vi.setSystemTime(new Date(2026, 6, 9, 5, 7, 3));
  // Vitest runs the returned function after each test.
  return () => void vi.useRealTimers();
});

const STEM = 'Recording LK-2026-07-09 at 05.07.03';

test('exports of the same second get numbers, and pages may write them', async () => {
  const inLumarek = (name: string) => path.join(home, 'Lumarek', name);
  // Leading dots are dropped, and an empty extension becomes "mp4".
  expect(await exportPath('..gif')).toBe(inLumarek(`${STEM}.gif`));
  expect(await exportPath('')).toBe(inLumarek(`${STEM}.mp4`));
  // With the plain name and number 2 taken on the disk, the next free name has number 3.
  for (const name of [`${STEM}.mp4`, `${STEM}-2.mp4`]) writeFileSync(inLumarek(name), 'video');
  expect(await exportPath('mp4')).toBe(inLumarek(`${STEM}-3.mp4`));
  // Asking for a path opens its folder for writing, even under a name that wasn't handed out, but
  // doesn't make the folder itself readable.
  expect([await isManagedWritePath(inLumarek('new.mp4')), await isManagedReadPath(inLumarek(''))]).toEqual([
    true,
    false,
  ]);
});

// Null fails the check for text. The other value starts with a slash, so no dots are removed, and
// it fails the check for word characters.
test.each([null, '/../../evil'])('the extension %s is refused', async (extension) => {
  await expect(exportPath(extension)).rejects.toThrow();
});

// Null means that the hint is unusable and the dated name is used. Known extensions are removed in
// either case, but ".v2" stays because it isn't one. Names that are blank, start with a dot or
// contain a backslash or line break are refused, and long ones are cut to 120 characters.
test.each([
  ['/tmp/My clip.MP4', 'My clip'],
  ['  Plan.v2.png ', 'Plan.v2'],
  ['/tmp/.hidden.png', null],
  ['   ', null],
  ['a\\b.png', null],
  ['line\nbreak.png', null],
  [`/tmp/${'x'.repeat(300)}.png`, 'x'.repeat(120)],
  [undefined, null],
])('the project of "%s" is called "%s"', async (exportedFile, name) => {
  // "capture" is no known kind, so it counts as a recording, whose dated name is `STEM`.
  expect(await projectPath('capture', exportedFile)).toBe(path.join(home, 'Lumarek', `${name ?? STEM}.lumarek`));
});

test('projects lie in the folder that the user has chosen', async () => {
  appState.preferences.recordingProjectFolder = path.join(home, 'Videos');
  const project = await projectPath('Screenshot');
  expect(project).toBe(path.join(home, 'Videos', 'Screenshot LK-2026-07-09 at 05.07.03.lumarek'));
  mkdirSync(project);
  expect(await isManagedReadPath(project)).toBe(true);
});

test('without the disk of the chosen folder, files go to the usual one', async () => {
  // A plain file where the parent folder should be makes creating the chosen folder fail, as a
  // missing disk would.
  writeFileSync(path.join(home, 'no disk'), '');
  appState.preferences.recordingProjectFolder = path.join(home, 'no disk/Videos');
  expect(await exportPath('mp4')).toBe(path.join(home, 'Lumarek', `${STEM}.mp4`));
  expect(await projectPath('Recording')).toBe(path.join(home, 'Lumarek', `${STEM}.lumarek`));
});

test('a reserved path is given to nobody else until it is released', () => {
  // No file is created here, so the reservation alone makes the next caller get number 2.
  const first = reserveUniquePath(home, 'shot.png');
  expect(path.basename(reserveUniquePath(home, 'shot.png').filePath)).toBe('shot-2.png');
  first.release();
  expect(path.basename(reserveUniquePath(home, 'shot.png').filePath)).toBe('shot.png');
});
