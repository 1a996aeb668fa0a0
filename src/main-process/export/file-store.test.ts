import { existsSync, mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { copyFile, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { registerManagedRoot } from '../shell/files/managed-paths';
import { markTrustedWindow } from '../shell/ipc/trusted-senders';
import { app, BrowserWindow, ipcMain } from '../testing/electron-double';
import { temporaryFolder } from '../testing/temporary-folder';
import { registerFileStore } from './file-store';
import { holdMedia } from './media-in-use';

vi.mock('node:fs/promises', async (importOriginal) => {
  const real = await importOriginal<typeof import('node:fs/promises')>();
  const isOnOtherDisk = (filePath: string) => filePath.includes('/other-disk/');
  return {
    ...real,
    copyFile: vi.fn(real.copyFile),
    writeFile: vi.fn(real.writeFile),
    async rename(from: string, to: string) {
      if (isOnOtherDisk(from) !== isOnOtherDisk(to)) throw Object.assign(new Error('EXDEV'), { code: 'EXDEV' });
      await real.rename(from, to);
    },
  };
});

let folder: string;
const at = (...names: string[]) => path.join(folder, ...names);
const read = (name: string) => readFileSync(at(name), 'utf8');
const bytes = (text: string) => new TextEncoder().encode(text).buffer;

const window = new BrowserWindow();
markTrustedWindow(window as never);
const request = (channel: string, ...args: unknown[]) => ipcMain.request(window.webContents, channel, args);

registerFileStore();

beforeEach(async () => {
  folder = temporaryFolder();
  app.paths.userData = folder;
  for (const name of ['root/other-disk', 'outside']) mkdirSync(at(name), { recursive: true });
  writeFileSync(at('root/video.tmp'), 'new video');
  writeFileSync(at('outside/secret'), 'secret');
  symlinkSync(at('outside/secret'), at('root/link'));
  symlinkSync(at('outside'), at('root/folder'));
  symlinkSync(at('outside/new'), at('root/dangling'));
  await registerManagedRoot(at('root'));
});

test('a page writes a file, replaces it, moves it and deletes it', async () => {
  await request('file:write-binary', at('root/exports/notes.txt'), bytes('a longer first draft'));
  await request('file:write-binary', at('root/exports/notes.txt'), bytes('second'));
  expect(read('root/exports/notes.txt')).toBe('second');
  await request('file:promote', at('root/exports/notes.txt'), at('root/new/final.txt'));
  expect(read('root/new/final.txt')).toBe('second');
  expect(readdirSync(at('root/exports'))).toEqual([]);
  await request('file:delete-path', at('root/new/final.txt'));
  await request('file:delete-path', at('root/new/final.txt'));
  expect(readdirSync(at('root/new'))).toEqual([]);
});

test('a file that a page deletes while an export reads it goes after the export, for which the page doesn’t wait', async () => {
  const release = holdMedia({ entries: [{ durableSource: at('root/video.tmp') }] });
  await request('file:delete-path', at('root/video.tmp'));
  expect(read('root/video.tmp')).toBe('new video');
  release(true);
  await vi.waitUntil(() => !existsSync(at('root/video.tmp')));
});

const attempts: [name: string, label: string, (filePath: string) => unknown[]][] = [
  ['written', 'filePath', (filePath) => ['file:write-binary', filePath, bytes('x')]],
  ['deleted', 'filePath', (filePath) => ['file:delete-path', filePath]],
  ['promoted', 'tempPath', (filePath) => ['file:promote', filePath, at('root/stolen')]],
  ['replaced', 'finalPath', (filePath) => ['file:promote', at('root/video.tmp'), filePath]],
];
test.each(attempts)('nothing outside of the managed folders is %s', async (_name, label, attempt) => {
  for (const [filePath, message] of [
    ['video.mp4', `${label} must be an absolute path.`],
    [at('outside/secret'), `${label} is outside managed writable roots.`],
    [at('root/link'), `${label} is outside managed writable roots.`],
    [at('root/folder/new'), `${label} is outside managed writable roots.`],
    [at('root/dangling'), 'is a link to something that does not exist'],
  ]) {
    const [channel, ...args] = attempt(filePath!) as [string, ...unknown[]];
    await expect(request(channel, ...args), filePath).rejects.toThrow(message);
  }
  expect(readdirSync(at('outside'))).toEqual(['secret']);
  expect(read('outside/secret')).toBe('secret');
  expect(read('root/video.tmp')).toBe('new video');
});

test('a link to a file that pages may write stays a link', async () => {
  writeFileSync(at('root/video.mp4'), 'old video');
  symlinkSync('video.mp4', at('root/latest.mp4'));
  await request('file:write-binary', at('root/latest.mp4'), bytes('edited video'));
  expect(read('root/video.mp4')).toBe('edited video');
  await request('file:promote', at('root/video.tmp'), at('root/latest.mp4'));
  expect(read('root/video.mp4')).toBe('new video');
});

test('a project cannot lay links where a file is written before it gets its name', async () => {
  await request('file:write-binary', at('root/project.json'), bytes('first'));
  const lastDraft = String(vi.mocked(writeFile).mock.lastCall?.[0]);
  // A name that an attacker could guess from the last one.
  const nextDraft = lastDraft.replace(/\d+(?=\.tmp$)/, (number) => String(Number(number) + 1));
  for (const draft of new Set([lastDraft, nextDraft])) symlinkSync(at('outside/secret'), draft);
  await request('file:write-binary', at('root/project.json'), bytes('second'));
  expect([read('root/project.json'), read('outside/secret')]).toEqual(['second', 'secret']);
});

test('who deletes a link keeps the file that it points to', async () => {
  symlinkSync('video.tmp', at('root/latest.tmp'));
  await request('file:delete-path', at('root/latest.tmp'));
  expect(readdirSync(at('root'))).not.toContain('latest.tmp');
  expect(read('root/video.tmp')).toBe('new video');

  symlinkSync(at('root/video.tmp'), at('outside/link-in'));
  await expect(request('file:delete-path', at('outside/link-in'))).rejects.toThrow(
    'filePath is outside managed writable roots.',
  );
  expect(read('outside/link-in')).toBe('new video');
});

test('a folder stays where it is: the links in it would move to paths that have been checked', async () => {
  await expect(request('file:promote', at('root/other-disk'), at('root/new'))).rejects.toThrow(
    'tempPath must be a file.',
  );
  expect(readdirSync(at('root'))).toContain('other-disk');
});

test('a video reaches another disk as one file', async () => {
  await request('file:promote', at('root/video.tmp'), at('root/other-disk/video.mp4'));
  expect(read('root/other-disk/video.mp4')).toBe('new video');
  expect(readdirSync(at('root/other-disk'))).toEqual(['video.mp4']);
  expect(readdirSync(at('root'))).not.toContain('video.tmp');
});

test('a disk that is full half way costs neither the old file nor the new one', async () => {
  const fillUp = async (_source: unknown, destination: unknown) => {
    writeFileSync(destination as string, 'new');
    throw new Error('ENOSPC: no space left on device');
  };
  writeFileSync(at('root/other-disk/video.mp4'), 'old video');
  vi.mocked(copyFile).mockImplementationOnce(fillUp);
  await expect(request('file:promote', at('root/video.tmp'), at('root/other-disk/video.mp4'))).rejects.toThrow(
    'ENOSPC',
  );
  vi.mocked(writeFile).mockImplementationOnce((destination) => fillUp(null, destination));
  await expect(request('file:write-binary', at('root/other-disk/video.mp4'), bytes('new video'))).rejects.toThrow(
    'ENOSPC',
  );
  expect(read('root/other-disk/video.mp4')).toBe('old video');
  expect(read('root/video.tmp')).toBe('new video');
  expect(readdirSync(at('root/other-disk'))).toEqual(['video.mp4']);

  vi.mocked(writeFile).mockImplementationOnce((destination) => fillUp(null, destination));
  await expect(request('asset:persist-temp', 'video.mp4', bytes('new video'))).rejects.toThrow('ENOSPC');
  expect(readdirSync(at('unsaved-work/lumarek-export-assets'))).toEqual([]);
});

test.each([
  ['holiday/my video.mp4', /^\d+-[a-z0-9]{1,8}-my-video\.mp4$/],
  ['/', /^\d+-[a-z0-9]{1,8}-asset\.bin$/],
])('what a page keeps as %s gets a name of its own', async (name, expected) => {
  const assetPath = (await request('asset:persist-temp', name, bytes('video'))) as string;
  expect(path.dirname(assetPath)).toBe(at('unsaved-work/lumarek-export-assets'));
  expect(path.basename(assetPath)).toMatch(expected);
  expect(readFileSync(assetPath, 'utf8')).toBe('video');
});

test.each([
  ['asset:persist-temp', [' ', bytes('x')], 'filename must not be empty.'],
  ['asset:persist-temp', ['video.mp4', new Uint8Array(1)], 'data must be an ArrayBuffer.'],
  ['file:write-binary', () => [at('root/video.mp4'), 'text'], 'data must be an ArrayBuffer.'],
])('%s refuses %s', async (channel, args, message) => {
  await expect(request(channel, ...(typeof args === 'function' ? args() : args))).rejects.toThrow(message);
  expect(readdirSync(at('root'))).not.toContain('video.mp4');
});
