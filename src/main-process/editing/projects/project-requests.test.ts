import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { appWindows } from '../../app-state';
import { markTrustedWindow } from '../../shell/ipc/trusted-senders';
import { BrowserWindow, dialog, ipcMain } from '../../testing/electron-double';
import { providePartialServices } from '../../testing/provide-partial-services';
import { temporaryFolder } from '../../testing/temporary-folder';
import { registerProjectRequests } from './project-requests';

const opened: string[] = [];
providePartialServices({ editorWindows: { openProjectBundle: async (projectDir) => void opened.push(projectDir) } });
registerProjectRequests();
afterEach(() => {
  appWindows.dock = null;
});

test.each([
  ['a recording', 'project.json', { isGiven: true, isOpened: false, isRefused: false }],
  ['a screenshot', 'screenshot.png', { isGiven: false, isOpened: true, isRefused: false }],
  ['something else', 'notes.txt', { isGiven: false, isOpened: false, isRefused: true }],
])('the dock opens a chosen project of %s, or says why not', async (_content, fileName, expected) => {
  const projectDir = path.join(temporaryFolder(), 'Walk.lumarek');
  mkdirSync(projectDir);
  writeFileSync(path.join(projectDir, fileName), '{}');
  const dock = new BrowserWindow();
  markTrustedWindow(dock as never);
  appWindows.dock = dock as never;
  dialog.answers.push({ canceled: false, filePaths: [projectDir] }, { response: 0 });

  const chosen = await ipcMain.request(dock.webContents, 'open-project-dialog', []);
  expect({
    isGiven: Object(chosen).projectDir === projectDir,
    isOpened: opened.includes(projectDir),
    isRefused: dialog.answers.length === 0,
  }).toEqual(expected);
  dialog.answers.length = 0;
});
