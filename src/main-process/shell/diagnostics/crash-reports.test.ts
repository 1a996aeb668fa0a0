/*
 * Sends requests as the dock and as an editor, and follows a crash report from its creation to the
 * saved copy. Dialogs take their answers from a queue that each test fills beforehand, and record
 * what they were shown. The store under test is the one shared by the whole module, so its state
 * carries over from one test to the next.
 */
import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { gunzipSync } from 'node:zlib';
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { appWindows } from '../../app-state';
import { provideServices, type services } from '../../services';
import { app, BrowserWindow, dialog, ipcMain } from '../../testing/electron-double';
import { temporaryFolder } from '../../testing/temporary-folder';
import { markTrustedWindow } from '../ipc/trusted-senders';
import { createCrashReportForRenderer, registerCrashReportChannels, startCrashReports } from './crash-reports';
import { appendLocalDiagnostic } from './local-diagnostics';

const dock = new BrowserWindow();
const editor = new BrowserWindow();
/**
 * Records when the dock makes way for a dialog and when it returns. It is emptied in place before
 * each test, because the service below keeps using this same array.
 */
const dockMouse: unknown[] = [];

beforeAll(() => {
  for (const window of [dock, editor]) markTrustedWindow(window as never, 'app');
  appWindows.dock = dock as never;
  registerCrashReportChannels();
  provideServices({
    captureDock: {
      stayBelowDialog: () => {
        dockMouse.push('through');
        return () => void dockMouse.push('taken');
      },
    } as typeof services.captureDock,
  });
});
beforeEach(() => {
  app.setPath('userData', temporaryFolder());
  dockMouse.length = 0;
  dialog.shown.length = 0;
});

const ask = (window: BrowserWindow, what: string) => ipcMain.request(window.webContents, `crash-report:${what}`);

test('the dock offers the report of a lost editor until the user has saved it', async () => {
  await startCrashReports();
  appendLocalDiagnostic('renderer', 'recording-editor-gone', { reason: 'crashed' });
  await createCrashReportForRenderer('recording', 'crashed', 11);
  const status = await ask(dock, 'get-status');
  expect(status).toMatchObject({ available: true });
  expect(await ask(editor, 'get-status')).toEqual({ available: false });
  expect(await ask(editor, 'open')).toBe(false);
  expect(await ask(editor, 'dismiss')).toBe(false);

  // Response 1 is the Cancel button. The request still returns true, which only means that the
  // dock was allowed to ask.
  dialog.answers.push({ response: 1 });
  expect(await ask(dock, 'open')).toBe(true);
  // Agrees to save but cancels the choice of a file, which must leave the report pending.
  dialog.answers.push({ response: 0 }, { canceled: true, filePath: '' });
  await ask(dock, 'open');
  expect(await ask(dock, 'get-status')).toEqual(status);

  const copy = path.join(app.getPath('userData'), 'copy.json.gz');
  dialog.answers.push({ response: 0 }, { canceled: false, filePath: copy });
  await ask(dock, 'open');
  expect(JSON.parse(gunzipSync(readFileSync(copy)).toString()).crash).toMatchObject({
    crashKind: 'renderer',
    editorKind: 'recording',
    exitCode: 11,
    memory: { rss: expect.any(Number) },
    diagnostics: [{ event: 'recording-editor-gone', details: { reason: 'crashed' } }],
  });
  expect(dialog.shown.at(-1)?.defaultPath).toMatch(/^Lumarek Crash Report \d{4}-\d\d-\d\d\.json\.gz$/);
  expect(dockMouse).toEqual(['through', 'taken', 'through', 'taken', 'through', 'taken']);
  // Only the creation and the saving change the report, so the two cancelled dialogs send nothing.
  expect(editor.webContents.sent).toEqual([
    ['crash-report:status-changed', status],
    ['crash-report:status-changed', { available: false }],
  ]);

  await ask(dock, 'open');
  // The three earlier requests showed 1 + 2 + 2 dialogs. The last one adds none, since no report
  // is left.
  expect(dialog.shown).toHaveLength(5);
});

test('a report that can not be made costs a warning', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  // A device can't contain folders, so writing the report must fail.
  app.setPath('userData', '/dev/null');
  await createCrashReportForRenderer('capture', 'oom', 5);
  expect(warn).toHaveBeenLastCalledWith('[crash-report] Failed to create local report:', expect.any(Error));
  expect(existsSync('/dev/null/crash-reports')).toBe(false);
  warn.mockRestore();
});
