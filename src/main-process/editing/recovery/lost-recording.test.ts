/*
 * Offers a recording that was never opened in an editor, then asks for its discard twice: once
 * with the question cancelled, once confirmed. The offer's session id links the steps, and each
 * answer has to be queued before its request.
 */
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { appWindows } from '../../app-state';
import { getRecordingsTempDir } from '../../shell/files/managed-folders';
import { markTrustedWindow } from '../../shell/ipc/trusted-senders';
import { app, BrowserWindow, dialog, ipcMain } from '../../testing/electron-double';
import { providePartialServices } from '../../testing/provide-partial-services';
import { temporaryFolder } from '../../testing/temporary-folder';
import { editorRecovery, registerRecoveryRequests } from './recovery-requests';

/**
 * The response is the index of the pressed button in the message box.
 */
const DELETE = { response: 0 };
const CANCEL = { response: 1 };

registerRecoveryRequests();
providePartialServices({
  captureDock: { stayBelowDialog: () => () => {} },
  cursorTracker: { isTracking: false },
  exports: { isBeingExported: () => false, isExportUnfinished: () => false, untilExported: async () => true },
  lifecycle: { cancelQuit: () => {} },
});

beforeEach(() => {
  app.paths.userData = temporaryFolder();
  appWindows.dock = new BrowserWindow() as never;
  markTrustedWindow(appWindows.dock!, 'app');
});
afterEach(() => {
  appWindows.dock!.destroy();
  appWindows.dock = null;
});

test('a recording that is waiting is deleted only after a question', async () => {
  const videoPath = path.join(getRecordingsTempDir(), 'sck-1.mp4');
  mkdirSync(path.dirname(videoPath), { recursive: true });
  writeFileSync(videoPath, 'a talk');
  await editorRecovery.offerRecording({ videoPath, hasMicAudio: false });
  const offer = editorRecovery.getLatestSummary()!;
  const discard = () =>
    ipcMain.request(appWindows.dock!.webContents as never, 'editor-recovery:discard', [offer.sessionId]);

  // The refusal comes first, because a confirmed discard removes both the file and the offer it
  // needs.
  dialog.answers.push(CANCEL);
  expect(await discard()).toBe(false);
  // The unchanged session id shows that the same offer is still there, not a new one for the same
  // file.
  expect([existsSync(videoPath), editorRecovery.getLatestSummary()?.sessionId]).toEqual([true, offer.sessionId]);
  dialog.answers.push(DELETE);
  expect(await discard()).toBe(true);
  // The file and its offer must go together, or the dock would offer a video that can't be opened.
  expect([existsSync(videoPath), editorRecovery.getLatestSummary()]).toEqual([false, null]);
});
