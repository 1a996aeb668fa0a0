/*
 * Sends requests through the Electron double to the file dialog and shell utility handlers, then
 * checks both the answers and what the double recorded. The handlers and the window are set up
 * once and shared, so recorded state carries over between tests; that is why checks on dialogs
 * look at the last one shown. A test queues the answers of its dialogs before it sends the
 * requests that use them up.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';
import { createDefaultAppPreferences } from '#contracts/application/preferences';
import { appState } from '../app-state';
import { BrowserWindow, clipboard, dialog, ipcMain, shell } from '../testing/electron-double';
import { temporaryFolder } from '../testing/temporary-folder';
import { registerFileDialogHandlers } from './files/file-dialogs';
import { isManagedReadPath, isManagedWritePath } from './files/managed-paths';
import { markTrustedWindow } from './ipc/trusted-senders';
import { registerShellUtilityHandlers } from './shell-utilities';

registerFileDialogHandlers();
registerShellUtilityHandlers();

const window = new BrowserWindow();
// Requests are checked for the role of their window before the handler runs, so without this line
// they would all be rejected.
markTrustedWindow(window as never, 'app');
const request = (channel: string, ...args: unknown[]) => ipcMain.request(window.webContents, channel, args);

test('text up to four million characters is copied, anything else leaves the clipboard as it is', async () => {
  // This is 4,194,304 characters, exactly the handler's limit. It passes because the handler
  // refuses only longer text; one more "x" fails.
  const longest = 'x'.repeat(4 * 1024 * 1024);
  await request('clipboard:write-text', longest);
  expect(clipboard.text).toBe(longest);
  await expect(request('clipboard:write-text', `${longest}x`)).rejects.toThrow('Invalid clipboard text.');
  await expect(request('clipboard:write-text', 5)).rejects.toThrow('Invalid clipboard text.');
  expect(clipboard.text).toBe(longest);
  // Empty text is valid, since the handler checks just the type and the length.
  await request('clipboard:write-text', '');
  expect(clipboard.text).toBe('');
});

test('only secure links leave the application, in their standard form', async () => {
  // The URL parser puts the scheme and host in lower case and turns the space into %20.
  await request('legal:open-external-link', 'HTTPS://Example.ORG/Release notes');
  // The cases stop at different steps: null at the type check, "/legal" in the URL constructor
  // because it has no base, and the first two at the protocol check.
  for (const [link, message] of [
    ['http://example.org/', 'Only HTTPS external links are allowed.'],
    ['file:///etc/passwd', 'Only HTTPS external links are allowed.'],
    ['/legal', 'Invalid URL'],
    [null, 'External link must be a string.'],
  ]) {
    await expect(request('legal:open-external-link', link)).rejects.toThrow(message!);
  }
  // The list holds one entry, so none of the refused links reached the system.
  expect(shell.opened).toEqual(['https://example.org/Release%20notes']);
});

test('the folder of the file that the user chose to save can be written, and only after the choice', async () => {
  const folder = temporaryFolder();
  const filePath = path.join(folder, 'report.json');
  const options = { defaultPath: 'report.json', filters: [{ name: 'JSON report', extensions: ['json'] }] };

  // The first answer serves the cancelled request and the second the one that names a file.
  dialog.answers.push({ canceled: true, filePath: '' }, { canceled: false, filePath });
  expect(await request('show-save-dialog', options)).toEqual({ canceled: true, filePath: '' });
  expect(await isManagedWritePath(filePath)).toBe(false);
  expect(await request('show-save-dialog', options)).toEqual({ canceled: false, filePath });
  // A sibling file is writable too: the choice opens the whole folder, not just the chosen file.
  expect(await isManagedWritePath(path.join(folder, 'other.json'))).toBe(true);
  // The permission covers writing and doesn't extend to reading.
  expect(await isManagedReadPath(folder)).toBe(false);
  expect(dialog.shown.at(-1)).toEqual(options);
});

test('a folder is picked with a title and a starting place that make sense', async () => {
  dialog.answers.push({ canceled: false, filePaths: ['/Users/me/Movies'] }, { canceled: true, filePaths: [] });
  // The title is not text, so the default title appears; the path loses its surrounding spaces.
  const picked = await request('show-directory-picker', { title: 5, defaultPath: ' /Users/me ' });
  expect(picked).toEqual({ canceled: false, filePath: '/Users/me/Movies' });
  expect(dialog.shown.at(-1)).toMatchObject({ title: 'Choose folder', defaultPath: '/Users/me' });

  expect(await request('show-directory-picker')).toEqual({ canceled: true, filePath: null });
  // Without a starting place the key is left out altogether, not set to undefined.
  expect(dialog.shown.at(-1)).not.toHaveProperty('defaultPath');
});

test('one file is opened, from where the recordings are, and a cancelled dialog names none', async () => {
  // The request names no folder, so the dialog has to start in the one from the preferences.
  appState.preferences = { ...createDefaultAppPreferences(false), recordingProjectFolder: '/Users/me/Movies' };
  const filters = [{ name: 'Videos', extensions: ['mp4'] }];
  dialog.answers.push({ canceled: false, filePaths: ['/Users/me/a.mp4'] }, { canceled: true, filePaths: [] });
  expect(await request('show-open-dialog', { filters })).toEqual({ canceled: false, filePath: '/Users/me/a.mp4' });
  expect(dialog.shown.at(-1)).toEqual({ filters, properties: ['openFile'], defaultPath: '/Users/me/Movies' });
  // The strict comparison would also fail on a filePath key that holds undefined.
  expect(await request('show-open-dialog', { filters })).toStrictEqual({ canceled: true });
});

test('a packaged application reads the licences among its resources', async () => {
  const resourcesPath = temporaryFolder();
  // Electron sets this property, and plain Node doesn't. The handler reads it at each request, so
  // setting it after registration is early enough.
  Object.assign(process, { resourcesPath });
  // The folder doesn't exist yet, which shows that a read error reaches the page that asked.
  await expect(request('legal:get-third-party-notices')).rejects.toThrow('ENOENT');
  mkdirSync(path.join(resourcesPath, 'licenses'));
  // The dash lies outside ASCII, so a wrong text encoding would show.
  writeFileSync(path.join(resourcesPath, 'licenses/THIRD_PARTY_NOTICES.md'), '# Notices – complete');
  expect(await request('legal:get-third-party-notices')).toBe('# Notices – complete');
});
