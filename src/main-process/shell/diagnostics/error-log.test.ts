/*
 * Checks the error log through the file it leaves on disk, with one JSON record per line. Errors
 * come in from the main process directly and from pages through a channel. The tests also cover
 * the move to a second file, a log that can't be written, and the cleaning of records that pages
 * send.
 */
import { existsSync, readFileSync, statSync, truncateSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { app, BrowserWindow, ipcMain } from '../../testing/electron-double';
import { temporaryFolder } from '../../testing/temporary-folder';
import { markTrustedWindow } from '../ipc/trusted-senders';
import { logMainError, normalizeErrorLogRecord, registerErrorLogChannel } from './error-log';

let folder: string;
let logPath: string;

beforeEach(() => {
  folder = temporaryFolder();
  // None of these folders exists, so the first record has to create them all.
  app.setPath('logs', path.join(folder, 'not', 'made', 'yet'));
  logPath = path.join(app.getPath('logs'), 'app-errors.log');
});

const records = () =>
  readFileSync(logPath, 'utf8')
    .trimEnd()
    .split('\n')
    .map((line) => JSON.parse(line));

test('errors of the main process are written whole, one line each', () => {
  // Longer than the 8,000 characters that a page may send per field, which shows that errors of
  // the main process aren't cut.
  const long = new Error('x'.repeat(10_000));
  logMainError('main.uncaughtException', long);
  logMainError('main.unhandledRejection', 42);
  // Has no `toString`, so `String` throws and the text comes from `inspect`.
  logMainError('main.unhandledRejection', Object.create(null));

  expect(records()).toEqual([
    { scope: 'main.uncaughtException', message: long.message, stack: long.stack, at: expect.any(Number) },
    { scope: 'main.unhandledRejection', message: '42', at: expect.any(Number) },
    { scope: 'main.unhandledRejection', message: '[Object: null prototype] {}', at: expect.any(Number) },
  ]);
});

test('the log moves aside once it is larger than 5 MiB', () => {
  const limit = 5 * 1024 * 1024;
  logMainError('first', 'fills the log');
  // Extends the file to exactly the limit. The log moves only when it is larger, so the second
  // record is still added and the third causes the move.
  truncateSync(logPath, limit);
  logMainError('second', 'still fits');
  expect(statSync(logPath).size).toBeGreaterThan(limit);

  // Shows that the move replaces an earlier `.old` file, so at most two logs exist.
  writeFileSync(`${logPath}.old`, 'an older log');
  logMainError('third', 'starts afresh');
  expect(records()).toMatchObject([{ scope: 'third' }]);
  expect(statSync(`${logPath}.old`).size).toBeGreaterThan(limit);
});

test('pages report their errors, whatever their window is for', async () => {
  registerErrorLogChannel();
  const window = new BrowserWindow();
  markTrustedWindow(window as never, 'auth');
  expect(await ipcMain.request(window.webContents, 'log:report', ['no record'])).toBeUndefined();
  await ipcMain.request(window.webContents, 'log:report', [{ scope: 'dock', message: 'm', at: 7 }]);
  expect(records()).toEqual([{ scope: 'dock', message: 'm', at: 7 }]);
});

test('a log that can not be written loses the record quietly', () => {
  // A file now stands where the path needs a folder, so creating the log folder fails.
  writeFileSync(path.join(folder, 'not'), 'a file where the folder should be');
  logMainError('main.uncaughtException', new Error('lost'));
  expect(existsSync(logPath)).toBe(false);
});

// An expected null means that the whole record is refused. Fields of a wrong type are dropped one
// by one, and an invalid time becomes the current one. A text of 8,000 characters stays whole,
// while one of 8,001 loses its last character to an ellipsis.
test.each([
  ['no object', 'text', null],
  ['a list', ['scope'], null],
  ['an empty scope', { scope: '', message: 'm' }, null],
  ['no message', { scope: 's' }, null],
  ['an empty message', { scope: 's', message: '', at: 7 }, { scope: 's', message: '', at: 7 }],
  [
    'fields of other types',
    { scope: 's', message: 'm', stack: 1, extra: {}, other: 'x', at: Number.NaN },
    { scope: 's', message: 'm', at: expect.toSatisfy((at) => Math.abs(at - Date.now()) < 5000) },
  ],
  [
    'long texts',
    { scope: 's', message: 'm'.repeat(8000), stack: 'k'.repeat(8001), extra: 'e', at: 7 },
    { scope: 's', message: 'm'.repeat(8000), stack: `${'k'.repeat(8000)}…`, extra: 'e', at: 7 },
  ],
])('a report of a page with %s', (_case, payload, record) => {
  expect(normalizeErrorLogRecord(payload)).toEqual(record);
});
