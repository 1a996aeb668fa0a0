/*
 * Takes export files from open through write to finalize or abort, with windows of the Electron
 * double as the pages. Ownership is decided here by two shared variables, the set of runners and
 * the output path, so a test ends an export by clearing the set. Before each test, a new folder
 * and a new runner replace the old ones, while the handlers stay registered.
 */
import { mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { registerManagedRoot } from '../shell/files/managed-paths';
import { markTrustedWindow } from '../shell/ipc/trusted-senders';
import { BrowserWindow, ipcMain, type WebContents } from '../testing/electron-double';
import { providePartialServices } from '../testing/provide-partial-services';
import { temporaryFolder } from '../testing/temporary-folder';
import { registerExportOutputs } from './export-output';

const MIB = 1024 * 1024;

let folder: string;
let outputPath: string;
let runner: BrowserWindow;
/** Pages that are running an export. */
const runners = new Set<WebContents>();

registerExportOutputs();
// Reads both variables at the time of the call, so one registration is enough although the path
// changes before each test.
providePartialServices({
  exports: { ownsOutput: (page, filePath) => runners.has(page as never) && filePath === outputPath },
});

/**
 * Each window opened here counts as an owner of the output path, so a second one can differ from
 * the first only by its token.
 */
function openRunner(): BrowserWindow {
  const window = new BrowserWindow();
  markTrustedWindow(window as never, 'export');
  runners.add(window.webContents);
  return window;
}

beforeEach(async () => {
  folder = temporaryFolder();
  // The videos folder doesn't exist yet. Opening the output creates it, and tests that need it
  // earlier make it themselves.
  outputPath = path.join(folder, 'videos/.video.mp4.exporting');
  await registerManagedRoot(folder);
  runners.clear();
  runner = openRunner();
});

const requestFrom = (window: BrowserWindow, channel: string, ...args: unknown[]) =>
  ipcMain.request(window.webContents, `export-output:${channel}`, args) as Promise<string>;
const request = (channel: string, ...args: unknown[]) => requestFrom(runner, channel, ...args);
const bytes = (text: string) => new TextEncoder().encode(text).buffer;
const files = () => readdirSync(path.join(folder, 'videos'));

test('pieces of a video land at their positions, whatever their order', async () => {
  mkdirSync(path.dirname(outputPath));
  // This text is longer than the 13 bytes written below, so its tail would still follow them if
  // opening didn't truncate the file.
  writeFileSync(outputPath, 'what an earlier export has left behind');
  const token = await request('open', outputPath);
  // "one " fills bytes 0 to 3, "two " bytes 4 to 7 and "three" bytes 8 to 12. The last piece is
  // sent first, which leaves a gap until the others arrive.
  await Promise.all([request('write', token, 8, bytes('three')), request('write', token, 0, bytes('one '))]);
  await request('write', token, 4, bytes('two '));
  await request('finalize', token);
  expect(readFileSync(outputPath, 'utf8')).toBe('one two three');
  await expect(request('write', token, 0, bytes('late'))).rejects.toThrow('Invalid export output token.');
  runner.destroy();
  // Gives a handler for the page's end time to run. Finalizing has removed that handler, so
  // closing the page must not delete the finished video.
  await new Promise(setImmediate);
  expect(files()).toEqual(['.video.mp4.exporting']);
});

test('only the running export’s own file is opened', async () => {
  const other = path.join(folder, 'videos/video.mp4');
  await expect(request('open', other)).rejects.toThrow('Output does not belong to an active export.');
  runners.clear();
  await expect(request('open', outputPath)).rejects.toThrow('Output does not belong to an active export.');
  await expect(request('open', '/etc/video.mp4')).rejects.toThrow('filePath is outside managed writable roots.');
  // Both the path and the owner are checked before the folder is made, so a refused request leaves
  // not even an empty videos folder.
  expect(readdirSync(folder)).toEqual([]);
});

test('a link that appears after the check is not followed', async () => {
  const precious = path.join(folder, 'precious.txt');
  writeFileSync(precious, 'precious');
  mkdirSync(path.dirname(outputPath));
  // The ownership check runs after the path check and before the file is opened, so laying the
  // link here hits exactly the gap between the two.
  vi.spyOn(runners, 'has').mockImplementationOnce(() => {
    symlinkSync(precious, outputPath);
    return true;
  });
  await expect(request('open', outputPath)).rejects.toThrow('ELOOP');
  expect(readFileSync(precious, 'utf8')).toBe('precious');
});

test('a piece has a position and at most 8 MiB', async () => {
  const token = await request('open', outputPath);
  // 2 ** 53 is one above the largest safe integer. All cases use the same token, because a refused
  // piece leaves the output open.
  for (const [position, data, message] of [
    [-1, bytes('x'), 'Invalid export output position.'],
    [1.5, bytes('x'), 'Invalid export output position.'],
    [2 ** 53, bytes('x'), 'Invalid export output position.'],
    ['0', bytes('x'), 'Invalid export output position.'],
    [0, 'x', 'data must be an ArrayBuffer.'],
    [0, new ArrayBuffer(8 * MIB + 1), 'Export output chunk exceeds 8 MiB.'],
  ] as const) {
    await expect(request('write', token, position, data)).rejects.toThrow(message);
  }
  // The limit itself is allowed: only a piece of more than 8 MiB is refused.
  await request('write', token, 0, new ArrayBuffer(8 * MIB));
  await request('finalize', token);
  expect(readFileSync(outputPath)).toHaveLength(8 * MIB);
});

test('a token is of use to its own page alone', async () => {
  const token = await request('open', outputPath);
  // The stranger passes the ownership check as well, so only the page stored with the token can
  // turn it away.
  const stranger = openRunner();
  await expect(requestFrom(stranger, 'write', token, 0, bytes('x'))).rejects.toThrow('Invalid export output token.');
  await expect(requestFrom(stranger, 'finalize', token)).rejects.toThrow('Invalid export output token.');
  // Aborting with another page's token does nothing and reports no error, unlike writing and
  // finalizing. The write below shows that the file is still open.
  await requestFrom(stranger, 'abort', token);
  stranger.destroy();
  await request('write', token, 0, bytes('video'));
  await request('abort', token);
  expect(files()).toEqual([]);
  // A second abort finds no output for the token and simply returns, so a page may repeat it.
  await request('abort', token);
});

test('after its end an export writes nothing more, but may close its file', async () => {
  const token = await request('open', outputPath);
  await request('write', token, 0, bytes('video'));
  runners.clear();
  await expect(request('write', token, 4, bytes('more'))).rejects.toThrow('Export is no longer active.');
  // Finalizing checks only the token and its page, not whether the export still runs. Otherwise a
  // job that ends first would keep its page from closing the file.
  await request('finalize', token);
  expect(readFileSync(outputPath, 'utf8')).toBe('video');
});

test.each([
  ['closed', () => runner.destroy()],
  ['dead', () => runner.webContents.emit('render-process-gone')],
])('a %s runner leaves no unfinished file', async (_name, end) => {
  const token = await request('open', outputPath);
  // The write races with the end of the page and may succeed or fail. Its result is ignored,
  // because the folder must end up empty either way.
  const writing = request('write', token, 0, new ArrayBuffer(8 * MIB)).catch(() => {});
  end();
  await writing;
  // Nobody waits for the cleanup that the page's end starts, so the test has to poll for it.
  await vi.waitFor(() => expect(files()).toEqual([]));
});

test('a runner that is closed while its file is opened leaves none', async () => {
  const opening = request('open', outputPath);
  // The page closes before the output is registered, so no handler for its end exists yet. It is
  // still in the set of runners, hence the error comes from the check made after opening, which
  // also deletes the file.
  runner.destroy();
  await expect(opening).rejects.toThrow('Output does not belong to an active export.');
  expect(files()).toEqual([]);
});
