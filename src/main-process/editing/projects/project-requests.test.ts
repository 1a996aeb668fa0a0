import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { createDefaultAppPreferences } from '#contracts/application/preferences';
import { appState, appWindows } from '../../app-state';
import { markTrustedWindow } from '../../shell/ipc/trusted-senders';
import { app, BrowserWindow, dialog, ipcMain } from '../../testing/electron-double';
import { providePartialServices } from '../../testing/provide-partial-services';
import { temporaryFolder } from '../../testing/temporary-folder';
import { createEditorWindow } from '../recording-editor';
import { editorRecoveryManager } from '../recovery/recovery-manager';
import { registerProjectRequests } from './project-requests';

const opened: string[] = [];
providePartialServices({
  account: { hasVerifiedActiveSession: () => false },
  captureDock: { makeWayForEditor: () => {}, stayBelowDialog: () => () => {} },
  cursorTracker: { isTracking: false },
  desktopWallpaper: { warmCurrentDesktopWallpaper: () => {} },
  editorWindows: { openProjectBundle: async (projectDir) => void opened.push(projectDir) },
});
registerProjectRequests();
afterEach(() => {
  appWindows.dock = null;
});

test.each([
  ['a recording', 'project.json', { isGiven: true, isOpened: false, isRefused: false }],
  ['a screenshot', 'screenshot.png', { isGiven: false, isOpened: true, isRefused: false }],
  ['something else', 'notes.txt', { isGiven: false, isOpened: false, isRefused: true }],
])('the dock opens a chosen project of %s, or says why not', async (_content, fileName, expected) => {
  const folder = temporaryFolder();
  appState.preferences = { ...createDefaultAppPreferences(false), recordingProjectFolder: folder };
  const projectDir = path.join(folder, 'Walk.lumarek');
  mkdirSync(projectDir);
  writeFileSync(path.join(projectDir, fileName), '{}');
  const dock = new BrowserWindow();
  markTrustedWindow(dock as never);
  appWindows.dock = dock as never;
  dialog.answers.push({ canceled: false, filePaths: [projectDir] }, { response: 0 });

  const shownBefore = dialog.shown.length;

  const chosen = await ipcMain.request(dock.webContents, 'open-project-dialog', []);
  expect(dialog.shown[shownBefore]).toMatchObject({ defaultPath: folder });
  expect({
    isGiven: Object(chosen).projectDir === projectDir,
    isOpened: opened.includes(projectDir),
    isRefused: dialog.answers.length === 0,
  }).toEqual(expected);
  dialog.answers.length = 0;
});

test('a save goes over the own project, but not over one that is open elsewhere or has lost work', async () => {
  const folder = temporaryFolder();
  app.paths.userData = folder;
  appState.preferences = { ...createDefaultAppPreferences(false), recordingProjectFolder: folder };
  const [own, other] = ['Own', 'Other'].map((name) => {
    const projectDir = path.join(folder, `${name}.lumarek`);
    mkdirSync(projectDir);
    return { projectDir, page: createEditorWindow(JSON.stringify({ projectDir })).webContents };
  }) as [{ projectDir: string; page: never }, { projectDir: string; page: never }];
  const lost = { projectDir: path.join(folder, 'Lost.lumarek') };
  const launchPayload = JSON.stringify(lost);
  const sessionId = await editorRecoveryManager.createSession({ kind: 'recording', title: '', launchPayload });
  await editorRecoveryManager.markRecoverable(sessionId);
  const chooseFor = async ({ projectDir }: { projectDir: string }) => {
    dialog.answers.push({ canceled: false, filePath: projectDir });
    return ipcMain.request(own.page, 'save-project-dialog', []);
  };
  expect(await chooseFor(own)).toEqual({ canceled: false, projectDir: own.projectDir });
  for (const [project, message] of [
    [other, '"Other.lumarek" is open in another window.'],
    [lost, '"Lost.lumarek" has unsaved changes waiting in the dock.'],
  ] as const) {
    const choice = chooseFor(project);
    dialog.answers.push({ response: 0 });
    expect(await choice).toEqual({ canceled: true, projectDir: null });
    expect(dialog.shown.at(-1)?.message).toBe(message);
  }
});
