/*
 * Tests the two export channels as a page uses them, through IPC requests from a trusted window.
 * The dialog double hands out queued answers, and the managed-path checks then show which files
 * the choice has opened to pages. Each test gets a new folder, whose recordings subfolder is the
 * default place for exports.
 */
import path from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { createDefaultAppPreferences } from '#contracts/application/preferences';
import { appState } from '../app-state';
import { isManagedReadPath, isManagedWritePath } from '../shell/files/managed-paths';
import { markTrustedWindow } from '../shell/ipc/trusted-senders';
import { BrowserWindow, dialog, ipcMain, shell } from '../testing/electron-double';
import { temporaryFolder } from '../testing/temporary-folder';
import { registerExportDestination } from './export-destination';

let folder: string;
const window = new BrowserWindow();
markTrustedWindow(window as never);
const request = (channel: string, ...args: unknown[]) => ipcMain.request(window.webContents, channel, args);

registerExportDestination();

beforeEach(() => {
  folder = temporaryFolder();
  appState.preferences = {
    ...createDefaultAppPreferences(false),
    recordingProjectFolder: path.join(folder, 'recordings'),
  };
});

// Leading dots and upper case don't matter for GIF. Any other wish, or none, falls back to MP4, so
// "mov" gives a name that ends in .mp4.
test.each([
  ['..GIF', 'gif', 'GIF'],
  ['mov', 'mp4', 'MP4'],
  [undefined, 'mp4', 'MP4'],
])('for the extension %s the user chooses a name that ends in .%s', async (wanted, extension, name) => {
  const showSaveDialog = vi.spyOn(dialog, 'showSaveDialog');
  // Differs from the suggested recordings folder, so that the checks below follow the user's
  // answer and not the default.
  const filePath = path.join(folder, 'videos', `video.${extension}`);
  dialog.answers.push({ canceled: false, filePath });
  expect(await request('export:choose-output-path', wanted)).toBe(filePath);
  expect(showSaveDialog).toHaveBeenLastCalledWith(window, {
    title: 'Export recording',
    defaultPath: expect.stringMatching(new RegExp(`^${folder}/recordings/Recording LK-.*\\.${extension}$`)),
    filters: [{ name, extensions: [extension] }],
  });
  // Choosing video.mp4 also opens its hidden neighbour .video.mp4.exporting for writing, but not
  // the folder above.
  expect(await isManagedWritePath(path.join(folder, 'videos', `.video.${extension}.exporting`))).toBe(true);
  expect(await isManagedReadPath(folder)).toBe(false);
});

test('a user who cancels opens nothing to pages', async () => {
  dialog.answers.push({ canceled: true, filePath: '' });
  expect(await request('export:choose-output-path', 'mp4')).toBeNull();
  expect(await isManagedWritePath(path.join(folder, 'recordings/video.mp4'))).toBe(false);
});

test('a file is shown in its folder', async () => {
  await request('export:reveal-path', '/videos/video.mp4');
  await expect(request('export:reveal-path', 'video.mp4')).rejects.toThrow('filePath must be an absolute path.');
  expect(shell.revealed).toEqual(['/videos/video.mp4']);
});
