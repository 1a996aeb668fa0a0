/*
 * Runs the capture editor with real files in a temporary folder, while Electron and the
 * neighbouring services are doubles. A test opens a screenshot, then plays the part of the page:
 * it requests the launch data and answers the questions that closing raises. The helpers always
 * address the current editor window, since opening another screenshot replaces it.
 */
import { existsSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createDefaultAppPreferences } from '#contracts/application/preferences';
import { fingerprintPng } from '#contracts/editing/png-fingerprint';
import { appState, appWindows } from '../app-state';
import { app, BrowserWindow, ipcMain } from '../testing/electron-double';
import { makePicture } from '../testing/pictures';
import { providePartialServices } from '../testing/provide-partial-services';
import { temporaryFolder } from '../testing/temporary-folder';
import {
  createCaptureEditorWindow,
  getCaptureTimestampFromPath,
  getOpenCapture,
  registerCaptureEditor,
} from './capture-editor';
import { readSessionOfPage } from './recovery/page-sessions';

// Keeps the real functions but makes them replaceable, which one test needs for a single call.
vi.mock('./recovery/page-sessions', { spy: true });

let folder: string;
let pngPath: string;
/**
 * Answer of the receipts double to whether the library lists a file. It decides if edits outlive
 * an agreed close.
 */
let isListed = false;

registerCaptureEditor();
providePartialServices({
  captureDock: { hideDockForEditor: () => {} },
  desktopWallpaper: { warmCurrentDesktopWallpaper: () => {} },
  editorRecovery: { endSession: () => false, keepSession: () => {} },
  lifecycle: { cancelQuit: () => {} },
  receipts: { ownsFile: () => isListed, hasLostItems: () => false },
  shell: { ensureDockIcon: () => {} },
});

const editor = () => appWindows.captureEditor as unknown as BrowserWindow;
const collect = (window = editor()) => ipcMain.request(window.webContents, 'consume-pending-capture-data');
/**
 * Takes the latest request, because an editor that stayed open may be asked again. Undefined if
 * there was none.
 */
const tokenOf = (question: string) => editor().webContents.sent.findLast(([channel]) => channel === question)?.[1];

let answeredToken: unknown;

/** Answers the editor's close request, as its page would. */
async function answerClose(confirmed: boolean): Promise<void> {
  const page = editor().webContents;
  // An editor that was kept open still has its old request among the sent messages. Waiting for a
  // token that is neither missing nor already answered avoids replying to that one, which would be
  // ignored.
  await vi.waitFor(() => expect([undefined, answeredToken]).not.toContain(tokenOf('editor:close-request')));
  answeredToken = tokenOf('editor:close-request');
  ipcMain.message(page, 'editor:close-decision', { token: answeredToken, confirmed });
  if (!confirmed) return;
  // Agreeing isn't the end: the page is then asked to save its last changes, and that request has
  // its own token.
  await vi.waitFor(() => expect(tokenOf('capture-editor:flush-request')).toBeDefined());
  ipcMain.message(page, 'capture-editor:flush-complete', { token: tokenOf('capture-editor:flush-request'), ok: true });
}

beforeEach(async () => {
  folder = temporaryFolder();
  // Edits of loose screenshots are stored below this folder, so each test starts without any.
  app.paths.userData = path.join(folder, 'data');
  appState.preferences = createDefaultAppPreferences(false);
  pngPath = path.join(folder, 'Screenshot LK-2026-07-29 at 15.17.53.png');
  writeFileSync(pngPath, await makePicture(80, 60));
});
afterEach(() => {
  // Destroys the windows instead of closing them, because closing would wait for an answer from
  // the page.
  for (const window of BrowserWindow.getAllWindows()) window.destroy();
});

test('the page gets the screenshot and how it was taken, as often as it asks', async () => {
  const facts = { captureMode: 'area', defaultSource: 'area-capture-edit' } as const;
  expect(await createCaptureEditorWindow(pngPath, undefined, facts)).toBe(true);
  // No timestamp was passed, so it comes from the file name; month 6 is July. The picture states
  // no resolution, so the scale factor of the display is used and marked as guessed.
  const data = {
    pngPath,
    pngDimensions: { width: 80, height: 60, pixelsPerPoint: 2, isResolutionGuessed: true },
    pngFingerprint: fingerprintPng(readFileSync(pngPath)),
    captureTimestamp: new Date(2026, 6, 29, 15, 17, 53).getTime(),
    manifest: null,
    ...facts,
    startWithSystemWallpaper: true,
  };
  expect(await collect()).toEqual(data);
  // Despite the channel's name, a request doesn't use up the data.
  expect(await collect()).toEqual(data);
  const other = new BrowserWindow();
  await expect(collect(other)).rejects.toThrow('untrusted');
});

test('a page that loads itself again after a Save gets its edits, and the size of the new picture', async () => {
  await createCaptureEditorWindow(pngPath, undefined, { initialFrameStyle: { padding: 0 } });
  // Replaces the 80 × 60 file as a save would. The data from the opening still has the old size,
  // so the answer must come from a new measurement.
  writeFileSync(pngPath, await makePicture(100, 90));
  const checkpointJson = JSON.stringify({ kind: 'capture', manifest: { sourceRevision: 1 } });
  // Applies to the next call only, which is the one made by the request below.
  vi.mocked(readSessionOfPage).mockResolvedValueOnce({ kind: 'capture', checkpointJson } as never);
  const data = await collect();
  expect(data).toMatchObject({ pngDimensions: { width: 100, height: 90 }, manifest: { sourceRevision: 1 } });
  expect(data).not.toHaveProperty('initialFrameStyle');
});

test('edits of an earlier time are opened with it, and stay with their project', async () => {
  const manifestPath = path.join(folder, 'manifest.json');
  // The stored time 7 must win over the time in the file name.
  writeFileSync(manifestPath, JSON.stringify({ pngPath, captureTimestamp: 7, settings: {} }));
  await createCaptureEditorWindow(pngPath, undefined, { defaultSource: 'area-capture-edit' });
  expect(await collect()).toMatchObject({ captureTimestamp: 7, manifest: { settings: {} } });
  // The source is meant for new screenshots only and is left out once there are stored edits.
  expect(await collect()).not.toHaveProperty('defaultSource');
  editor().close();
  await answerClose(true);
  await vi.waitFor(() => expect(appWindows.captureEditor).toBeNull());
  expect(existsSync(manifestPath)).toBe(true);
});

test('edits of a loose screenshot outlive its editor while the library lists it, or when its page is lost', async () => {
  const open = async () => {
    await createCaptureEditorWindow(pngPath);
    const { manifestPath } = getOpenCapture()!;
    expect(path.dirname(manifestPath)).toBe(path.join(folder, 'data/capture-manifests'));
    // Takes the place of the page's autosave.
    writeFileSync(manifestPath, '{"settings":{}}');
    return manifestPath;
  };
  const manifestPath = await open();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  editor().webContents.emit('render-process-gone', {}, { reason: 'crashed', exitCode: 5 });
  // This writes the edits again, but only after the editor has read them. What the page gets next
  // therefore proves that the first edits survived the crash.
  await open();
  expect(await collect()).toMatchObject({ manifest: { settings: {} } });
  isListed = true;
  editor().close();
  await answerClose(true);
  await createCaptureEditorWindow(pngPath, undefined, { initialFrameStyle: { padding: 0 } });
  const reopened = await collect();
  expect(reopened).toMatchObject({ manifest: { settings: {} } });
  expect(reopened).not.toHaveProperty('initialFrameStyle');

  // Must change before the close, because the library is asked only when the window has closed.
  isListed = false;
  editor().close();
  await answerClose(true);
  // The edits are deleted in the background after the close, so their removal has to be waited
  // for.
  await vi.waitFor(() => expect(existsSync(manifestPath)).toBe(false));
});

test('a second screenshot takes the place of the first if its user agrees', async () => {
  await createCaptureEditorWindow(pngPath);
  const otherPath = path.join(folder, 'other.png');
  // Not awaited here, since the call can't finish before the first editor's page has answered.
  const kept = createCaptureEditorWindow(otherPath);
  await answerClose(false);
  expect(await kept).toBe(false);
  expect(getOpenCapture()?.data.pngPath).toBe(pngPath);

  const opened = createCaptureEditorWindow(otherPath);
  await answerClose(true);
  expect(await opened).toBe(true);
  // The second file was never written. The editor opens all the same, with unknown dimensions.
  expect(await collect()).toMatchObject({ pngPath: otherPath, pngDimensions: null });
  expect(BrowserWindow.getAllWindows()).toHaveLength(1);
});

test('a screenshot that is open comes forward with its edits, by whatever name', async () => {
  await createCaptureEditorWindow(pngPath);
  const open = editor();
  const linkPath = path.join(folder, 'link.png');
  symlinkSync(pngPath, linkPath);
  for (const samePath of [pngPath, linkPath]) {
    // Hidden first, so that being visible afterwards shows that the call brought the window back.
    open.hide();
    expect(await createCaptureEditorWindow(samePath)).toBe(true);
    expect(open.isVisible()).toBe(true);
  }
  // Without a close request, the editor was reused and its unsaved edits were never at stake.
  expect(tokenOf('editor:close-request')).toBeUndefined();
  expect(BrowserWindow.getAllWindows()).toEqual([open]);
});

test.each([
  ['/a/screencapture-1700000000000.png', 1_700_000_000_000],
  ['/a/Screenshot LK-2026-01-02 at 03.04.05.lumarek/screenshot.png', new Date(2026, 0, 2, 3, 4, 5).getTime()],
  ['/a/holiday.png', null],
])('%s was taken at %s', (filePath, timestamp) => {
  expect(getCaptureTimestampFromPath(filePath)).toBe(timestamp);
});
