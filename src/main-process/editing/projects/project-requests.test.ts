import { randomUUID } from 'node:crypto';
import { cpSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { open } from 'node:fs/promises';
import path from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { createDefaultAppPreferences } from '#contracts/application/preferences';
import { appState, appWindows } from '../../app-state';
import { markTrustedWindow } from '../../shell/ipc/trusted-senders';
import { app, BrowserWindow, dialog, ipcMain } from '../../testing/electron-double';
import { providePartialServices } from '../../testing/provide-partial-services';
import { temporaryFolder } from '../../testing/temporary-folder';
import { createEditorWindow } from '../recording-editor';
import { editorRecoveryManager } from '../recovery/recovery-manager';
import { noteProjectPlace } from './project-places';
import { registerProjectRequests } from './project-requests';

vi.mock('node:fs/promises', async (importOriginal) => {
  const real = await importOriginal<typeof import('node:fs/promises')>();
  return { ...real, open: vi.fn(real.open) };
});

/** Removes the time limit, because a busy machine may need longer. */
const timeLimit = vi.spyOn(AbortSignal, 'timeout').mockImplementation(() => new AbortController().signal);

const opened: string[] = [];
const listed: string[] = [];
providePartialServices({
  account: { hasVerifiedActiveSession: () => false },
  captureDock: { hideDockForEditor: () => {}, stayBelowDialog: () => () => {} },
  cursorTracker: { isTracking: false },
  desktopWallpaper: { warmCurrentDesktopWallpaper: () => {} },
  editorWindows: { openProjectBundle: async (projectDir) => void opened.push(projectDir) },
  savedProjects: { list: () => listed },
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
  const showPanel = vi.spyOn(dialog, 'showSaveDialog');
  expect(await chooseFor(own)).toEqual({ canceled: false, projectDir: own.projectDir });
  // Expects the dialog to be attached to the editor's window. A separate dialog could end up behind the editor, which
  // waits for the answer.
  expect(showPanel).toHaveBeenCalledWith(BrowserWindow.fromWebContents(own.page), expect.anything());
  for (const [project, message] of [
    [other, '"Other.lumarek" is open in another window.'],
    [lost, '"Lost.lumarek" has unsaved changes.'],
  ] as const) {
    const choice = chooseFor(project);
    dialog.answers.push({ response: 0 });
    expect(await choice).toEqual({ canceled: true, projectDir: null });
    expect(dialog.shown.at(-1)?.message).toBe(message);
  }
});

/** Creates projects in one folder, and functions that copy them and return their id after opening. */
function makeProjects() {
  const folder = temporaryFolder();
  const id = randomUUID();
  app.paths.userData = folder;
  listed.length = 0;
  const at = (name: string) => path.join(folder, `${name}.lumarek`);
  const readFile = (name: string) => JSON.parse(readFileSync(path.join(at(name), 'project.json'), 'utf8'));
  const page = createEditorWindow(JSON.stringify({ projectDir: at('A') })).webContents as never;
  return {
    id,
    at,
    write(name: string, fields: { projectName?: string; savedAt?: string; videoSourceFilenames?: string[] } = {}) {
      const content = { version: 1, projectName: name, ...fields, caption: '"projectId":"b"', projectId: id };
      mkdirSync(at(name));
      writeFileSync(path.join(at(name), 'project.json'), JSON.stringify(content, null, 2));
    },
    copy: (name: string, copy: string) => cpSync(at(name), at(copy), { recursive: true }),
    async openAndReadId(name: string): Promise<string> {
      const before = readFile(name);
      const { projectJson } = Object(await ipcMain.request(page, 'open-project', [at(name)]));
      const { projectId } = readFile(name);
      expect(JSON.parse(projectJson)).toEqual({ ...before, projectId });
      return projectId;
    },
  };
}

test('a project that was moved keeps its id, and with it its link; a copy gets one of its own', async () => {
  const { id, at, write, copy, openAndReadId } = makeProjects();
  write('A');
  for (const name of ['Copy', 'Second copy']) copy('A', name);
  // Simulates another machine, which has only opened the copy of a project.
  listed.push(at('Copy'));

  const copyId = await openAndReadId('Copy');
  expect([await openAndReadId('A'), await openAndReadId('Copy')]).toEqual([id, copyId]);
  listed.length = 0;
  const secondId = await openAndReadId('Second copy');
  expect(new Set([id, copyId, secondId]).size).toBe(3);
  renameSync(at('A'), at('Moved'));
  expect([await openAndReadId('Moved'), await openAndReadId('Second copy')]).toEqual([id, secondId]);

  // Simulates a project that was moved from a disk that is now missing. Its name there is the same, so it isn't a copy.
  noteProjectPlace(id, '/Volumes/Archive/Moved.lumarek');
  expect(await openAndReadId('Moved')).toBe(id);
  noteProjectPlace(id, '/Volumes/Archive/Original.lumarek');
  expect(await openAndReadId('Moved')).not.toBe(id);
});

test.each(['Walk', 'Export 2', 'Copy of export 2'])(
  'of the projects that an older version saved under one id, the last one keeps the link; "%s" is opened first',
  async (first) => {
    const { id, at, write, copy, openAndReadId } = makeProjects();
    for (const [index, name] of ['Walk', 'Export 1', 'Export 2'].entries()) {
      write(name, {
        projectName: 'Walk',
        savedAt: `2026-0${index + 1}`,
        videoSourceFilenames: [`g-${index}-video.mp4`],
      });
      listed.push(at(name));
    }
    copy('Export 2', 'Copy of export 2');
    listed.push(at('Copy of export 2'));
    const openedId = await openAndReadId(first);
    expect(openedId === id).toBe(first === 'Export 2');
    expect(await openAndReadId('Export 2')).toBe(id);
    expect(await openAndReadId(first)).toBe(openedId);
  },
);

test('a copy that has the name of its original, in another folder, leaves it the link', async () => {
  const { id, at, write, copy, openAndReadId } = makeProjects();
  mkdirSync(path.dirname(at('Movies/Walk')));
  write('Movies/Walk', { projectName: 'Walk' });
  listed.push(at('Movies/Walk'));
  copy('Movies/Walk', 'Walk');
  expect(await openAndReadId('Walk')).not.toBe(id);
  expect(await openAndReadId('Movies/Walk')).toBe(id);
});

test('a project opens while its neighbours can’t be read, and is told from its original later', async () => {
  const { id, at, write, copy, openAndReadId } = makeProjects();
  write('Walk');
  copy('Walk', 'Walk copy');
  const limit = new AbortController();
  timeLimit.mockReturnValueOnce(limit.signal);
  const realOpen = vi.mocked(open).getMockImplementation()!;
  vi.mocked(open).mockImplementation((file, ...rest) => {
    if (!String(file).startsWith(at('Walk'))) return realOpen(file, ...rest);
    setImmediate(() => limit.abort());
    return new Promise(() => {});
  });
  expect(await openAndReadId('Walk copy')).toBe(id);

  vi.mocked(open).mockImplementation(realOpen);
  expect(await openAndReadId('Walk copy')).not.toBe(id);
  expect(await openAndReadId('Walk')).toBe(id);
});
