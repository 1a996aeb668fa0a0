/*
 * Drives the recording channels as a page would, through requests to the IPC double, and checks
 * the files that end up in a temporary folder. The handlers are registered once, so streams
 * outlive a test unless their page ends, and each test gets a new page and folder. Requests are
 * sent from whatever window `page` holds at that moment. Disk failures, sign-outs and the media
 * helper are simulated, while the recording files themselves are real.
 */
import { mkdir, open, readdir, readFile, utimes, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { appState, appWindows } from '../../app-state';
import { markTrustedWindow } from '../../shell/ipc/trusted-senders';
import { app, BrowserWindow, ipcMain, powerSaveBlocker } from '../../testing/electron-double';
import { provideHelper } from '../../testing/provide-helper';
import { providePartialServices } from '../../testing/provide-partial-services';
import { temporaryFolder } from '../../testing/temporary-folder';
import { makeVideo } from '../../testing/videos';
import { registerRecordingStreams } from './recording-streams';
import { protectFromCleanup, recordingsFolder } from './recordings-folder';

const MIB = 1024 * 1024;
const webm = { kind: 'screen', mimeType: 'video/webm;codecs=vp9' };

let temporary: string;
let folder: string;
let page: BrowserWindow;
/**
 * The service below hands out this very set, so a path added in a test is seen by the next sweep.
 */
const leasedPaths = new Set<string>();
let isSignedIn: boolean;

registerRecordingStreams();
providePartialServices({
  account: { hasVerifiedActiveSession: () => isSignedIn },
  editorRecovery: { getLeasedPaths: () => leasedPaths },
});

beforeEach(() => {
  temporary = temporaryFolder();
  folder = path.join(temporary, 'unsaved-work/lumarek-recordings');
  app.paths.userData = temporary;
  for (const method of ['error', 'warn', 'log'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  isSignedIn = true;
  page = openPage();
});
afterEach(async () => {
  // Ending the page drops the streams that a test has left open. Otherwise they would keep their
  // places among the four that may run at once.
  page.destroy();
  appState.isAppQuitting = false;
  appWindows.dock = null;
  vi.useRealTimers();
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

function openPage(): BrowserWindow {
  const window = new BrowserWindow();
  markTrustedWindow(window as never, 'app');
  return window;
}

// biome-ignore lint/suspicious/noExplicitAny: each test knows what its request answers.
const request = (channel: string, ...args: unknown[]): Promise<any> =>
  ipcMain.request(page.webContents, `recording-stream:${channel}`, args);
/**
 * Gives a bare ArrayBuffer, one of the two chunk types that append accepts. The other is a
 * Uint8Array.
 */
const bytes = (text: string) => new TextEncoder().encode(text).buffer;
const files = () => readdir(folder);

/**
 * Makes the next `writeFile` of whichever file handle comes first fail, and only that one. The
 * temporary folder is opened merely to reach the prototype that all handles share, so call this
 * directly before the write that should fail.
 */
async function failNextWrite(code: string): Promise<void> {
  const handle = await open(temporary);
  const failure = Object.assign(new Error(`${code}: no space left on device, write`), { code });
  vi.spyOn(Object.getPrototypeOf(handle), 'writeFile').mockRejectedValueOnce(failure);
  await handle.close();
}

test('a page that records the screen keeps the display awake until its recording ends, however it does', async () => {
  const isAwake = () => powerSaveBlocker.held.size > 0;
  // The page's end has to come last, because no request can begin a stream for a destroyed page.
  for (const end of ['abort', 'page']) {
    const token = await request('begin', webm);
    expect(isAwake()).toBe(true);
    if (end === 'page') page.destroy();
    else await request('abort', token);
    await vi.waitFor(() => expect(isAwake()).toBe(false));
  }
});

test('chunks land in the order in which they were sent, whether or not the page waits', async () => {
  const token = await request('begin', webm);
  // All three are sent before any is answered. Each write is chained to the one before, so the
  // order of the calls decides.
  await Promise.all(['one ', 'two ', 'three '].map((text) => request('append', token, bytes(text))));
  await request('append', token, new Uint8Array(bytes('four')));
  const { videoPath, filePath, cursorPath } = await request('finish', { token, cursorData: '{"positions":[ ]}' });

  expect(filePath).toBe(videoPath);
  expect(path.relative(folder, videoPath)).toMatch(/^recording-\d+\.webm$/);
  expect(await readFile(videoPath, 'utf8')).toBe('one two three four');
  expect(path.relative(folder, cursorPath)).toMatch(/^cursor-\d+\.json$/);
  // The space inside the brackets shows that the text is stored as it was sent, not parsed and
  // written anew.
  expect(await readFile(cursorPath, 'utf8')).toBe('{"positions":[ ]}');
  await expect(request('append', token, bytes('late'))).rejects.toThrow('Unknown recording stream token');
});

test.each([
  [{ kind: 'camera', mimeType: 'video/mp4;codecs=h264,aac' }, /^camera-\d+\.mp4$/],
  [{ kind: 'voiceover', mimeType: 'audio/webm' }, /^voiceover-\d+\.webm$/],
  [{ kind: 'music', mimeType: 'audio/webm' }, null],
  [{ kind: 'screen' }, null],
  [undefined, null],
])('a request for %j makes the file %s', async (start, name) => {
  // Null stands for a refused request: an unknown kind, a missing type or no object at all. In the
  // other rows the extension depends only on whether the type contains `mp4`.
  if (name === null) {
    await expect(request('begin', start)).rejects.toThrow('Invalid recording stream request');
    return;
  }
  const token = await request('begin', start);
  await request('append', token, bytes('video'));
  expect(await request('finish', { token })).toEqual({
    videoPath: expect.stringMatching(path.join(folder, '')),
    filePath: path.join(folder, (await files())[0]!),
  });
  expect(await files()).toEqual([expect.stringMatching(name)]);
});

test('four streams run at once, in files of their own', async () => {
  // With the clock standing still, all streams ask for the same number. A name that is taken makes
  // the creation move on to the next number.
  vi.useFakeTimers({ toFake: ['Date'] });
  const started = await Promise.allSettled(Array.from({ length: 5 }, () => request('begin', webm)));
  // Streams count from before their files are created. The fifth request therefore finds 0 running
  // and 4 opening, and is refused.
  expect(started.map(({ status }) => status).sort()).toEqual([...Array(4).fill('fulfilled'), 'rejected']);
  expect(started.find(({ status }) => status === 'rejected')).toMatchObject({
    reason: { message: 'Too many concurrent recording streams' },
  });
  expect(await files()).toHaveLength(4);
  const [first] = started as PromiseFulfilledResult<string>[];
  // Finishing without data deletes the file and still frees the place, which the last request of
  // this test needs.
  await expect(request('finish', { token: first!.value })).rejects.toThrow('Recording stream finished without data');
  expect(await files()).toHaveLength(3);
  await request('begin', webm);
});

test('chunks have a size between one byte and 64 MiB, and come from the page that began', async () => {
  const token = await request('begin', webm);
  await expect(request('append', token, 'video')).rejects.toThrow(/^Invalid recording stream chunk$/);
  // These are the nearest sizes outside the range, and the append below uses the largest one
  // inside it. It also shows that a refused chunk doesn't end the stream.
  for (const size of [0, 64 * MIB + 1]) {
    await expect(request('append', token, new ArrayBuffer(size))).rejects.toThrow(
      'Invalid recording stream chunk size',
    );
  }
  await request('append', token, new ArrayBuffer(64 * MIB));

  const owner = page;
  // Swapping the variable changes the sender of the following requests, while the token stays
  // valid for its owner.
  page = openPage();
  await expect(request('append', token, bytes('x'))).rejects.toThrow('Unknown recording stream token');
  await expect(request('finish', { token })).rejects.toThrow('Unknown recording stream token');
  // Aborting with another page's token does nothing and doesn't throw. The owner can still finish
  // below.
  await request('abort', token);
  page.destroy();
  page = owner;
  expect((await readFile((await request('finish', { token })).filePath)).length).toBe(64 * MIB);
});

test.each([
  ['is closed', () => page.destroy(), 0],
  ['crashes', () => page.webContents.emit('render-process-gone'), 1],
  [
    'is closed by the quit',
    () => {
      appState.isAppQuitting = true;
      page.destroy();
    },
    1,
  ],
  [
    'is closed because the session has ended',
    () => {
      isSignedIn = false;
      page.destroy();
    },
    1,
  ],
])('when the page %s, its unfinished files are given up or kept', async (_case, end, kept) => {
  const token = await request('begin', webm);
  await request('append', token, bytes('video'));
  // This second stream never gets data, so its file is deleted however the page ends. That is why
  // at most one of the two files is kept.
  await request('begin', webm);
  end();
  await vi.waitFor(async () => expect(await files()).toHaveLength(kept));
});

test('nobody closes the dock, so its video stays when the system takes its window away', async () => {
  // The dock has to be set before the stream begins, since that is when the stream notes whether
  // its page is the dock.
  appWindows.dock = page as never;
  const token = await request('begin', webm);
  await request('append', token, bytes('video'));
  page.destroy();
  // One file exists before and after the decision, so counting files at once would prove nothing.
  // The log entry shows that the decision was made.
  await vi.waitFor(() => expect(console.log).toHaveBeenCalledWith(expect.stringContaining('Kept the unfinished')));
  expect(await files()).toHaveLength(1);
});

test('a page that dies while its streams begin leaves no file, and takes no place from the next page', async () => {
  // The requests aren't awaited, so the page dies while the files are still being created. Each of
  // them is then removed again and its request rejected.
  const begun = Array.from({ length: 4 }, () => request('begin', webm));
  page.webContents.emit('render-process-gone');
  await Promise.allSettled(begun);
  expect(await files()).toEqual([]);
  // Succeeds only if all four failed beginnings have given back their places.
  await request('begin', webm);
});

test('on a full disk every write fails from the first on, and what was written before is the recording', async () => {
  const token = await request('begin', webm);
  await request('append', token, bytes('one'));
  await failNextWrite('ENOSPC');
  // Only the first of these writes meets the simulated error. The second is refused because of the
  // recorded failure, as the file would otherwise read `onethree`, with a gap.
  const appended = await Promise.allSettled([
    request('append', token, bytes('two')),
    request('append', token, bytes('three')),
  ]);
  expect(appended.map(({ status }) => status)).toEqual(['rejected', 'rejected']);
  // By saying that the recording is cut short, the page shows that it knows of the failure, so it
  // gets the file instead of an error.
  const { filePath } = await request('finish', { token, isCutShort: true });
  expect(await readFile(filePath, 'utf8')).toBe('one');

  const empty = await request('begin', webm);
  await failNextWrite('ENOSPC');
  await request('append', empty, bytes('one')).catch(() => {});
  // Nothing was written before the failure, so the empty file is deleted. The error is that of the
  // disk, not the one about missing data.
  await expect(request('finish', { token: empty })).rejects.toThrow('ENOSPC');
  expect(await files()).toEqual([path.basename(filePath)]);
});

test('a page that has missed a failed write is not told that its recording is whole, and the beginning stays', async () => {
  const token = await request('begin', webm);
  await request('append', token, bytes('one'));
  await failNextWrite('ENOSPC');
  // The page doesn't wait for this chunk. Finishing waits for pending writes, so it still learns
  // of the failure, and throws because the page hasn't reported a cut.
  request('append', token, bytes('two')).catch(() => {});
  await expect(request('finish', { token })).rejects.toThrow('ENOSPC');
  expect(await readFile(path.join(folder, (await files())[0]!), 'utf8')).toBe('one');
});

test('an aborted stream leaves nothing, unless the disk failed it', async () => {
  const healthy = await request('begin', webm);
  await request('append', healthy, bytes('video'));
  await request('abort', healthy);
  expect(await files()).toEqual([]);

  const failed = await request('begin', webm);
  await request('append', failed, bytes('video'));
  await failNextWrite('ENOSPC');
  await request('append', failed, bytes('more')).catch(() => {});
  await request('abort', failed);
  expect(await files()).toHaveLength(1);
});

test('a video without its cursor track is still a video', async () => {
  const token = await request('begin', webm);
  await request('append', token, bytes('video'));
  // The video's chunk has been written by now, so the failure hits the cursor file. That file is
  // removed, and the result has no `cursorPath`.
  await failNextWrite('ENOSPC');
  const recorded = await request('finish', { token, cursorData: '{}' });
  expect(Object.keys(recorded)).toEqual(['videoPath', 'filePath']);
  expect(await files()).toEqual([path.basename(recorded.filePath)]);
});

/**
 * Compares the whole argument list before copying the input, `$3`, to the output, `$5`. With any
 * other arguments nothing is copied.
 */
const copyAsAsked = `[ "$*" = "normalize-camera --input-path $3 --output-path $5 --wall-duration 0.161000" ] && cp "$3" "$5"`;
// The second row would have a working helper, but a cut recording isn't indexed. The last two
// leave a partial or an empty output, which must be gone afterwards, because exactly one file may
// remain.
test.each([
  ['with an index', false, copyAsAsked, /^camera-\d+-normalized\.mp4$/],
  ['as recorded on a full disk', true, copyAsAsked, /^camera-\d+\.webm$/],
  ['as recorded when the helper fails', false, 'echo half > "$5"; exit 1', /^camera-\d+\.webm$/],
  ['as recorded when the helper writes nothing', false, 'touch "$5"', /^camera-\d+\.webm$/],
])('a camera recording is one file, %s, and keeps its own times', async (_case, isCutShort, helper, name) => {
  provideHelper(temporary, 'lumarek-media-helper', helper);
  const video = new Uint8Array(await makeVideo('webm', { frameTimesMs: [0, 35, 81, 121] })).buffer;
  const token = await request('begin', { ...webm, kind: 'camera' });
  await request('append', token, video);
  // Times that the page has seen: those of the last three frames, and one that the recorder has dropped.
  const pictureTimes = { startedAtEpochMs: 9990, takenAtEpochMs: [10035, 10060, 10081, 10121] };
  const { filePath, startedAtEpochMs } = await request('finish', { token, isCutShort, pictureTimes });
  // The frames at 35, 81 and 121 ms were seen at 10035, 10081 and 10121, which all put the start
  // at 10000. The page's own 9990 is corrected, and 10060 matches no frame.
  expect(startedAtEpochMs).toBeCloseTo(10_000);
  expect(await files()).toEqual([path.basename(filePath)]);
  expect(path.basename(filePath)).toMatch(name);
  expect((await readFile(filePath)).buffer.byteLength).toBe(video.byteLength);
});

test('the sweep deletes recordings that nobody has written to for a day', async () => {
  await request('begin', webm);
  const [open] = await files();
  const hoursAgo = (hours: number) => new Date(Date.now() - hours * 60 * 60 * 1000);
  // The limit is 24 hours, so 25 is too old and 23 isn't. A recording is judged by its newest
  // file: the part aged 30 hours stays because the other is 1 hour old.
  const ages: Record<string, number> = {
    'voiceover-1.mp4': 25,
    'voiceover-2.mp4': 23,
    // The two parts of this recording have a long pause in between.
    'voiceover-3-seg1.mp4': 30,
    'voiceover-3-seg2.mp4': 1,
    'voiceover-4.mp4': 25,
    'cursor-5.json': 25,
    'voiceover-6.mp4': 25,
    [open!]: 25,
  };
  for (const [name, hours] of Object.entries(ages)) {
    // Writing renews a file's time, so the age is set afterwards. The open stream's file is aged
    // too, and survives only because it is still being written.
    await writeFile(path.join(folder, name), 'video');
    await utimes(path.join(folder, name), hoursAgo(hours), hoursAgo(hours));
  }
  leasedPaths.add(path.join(folder, 'voiceover-4.mp4'));
  const release = protectFromCleanup(path.join(folder, 'voiceover-6.mp4'));
  await recordingsFolder.cleanupRecordingsDir();
  expect((await files()).sort()).toEqual(
    [
      'voiceover-2.mp4',
      'voiceover-3-seg1.mp4',
      'voiceover-3-seg2.mp4',
      'voiceover-4.mp4',
      'voiceover-6.mp4',
      open!,
    ].sort(),
  );
  // The file is still 25 hours old, so without its protection the next sweep takes it.
  release();
  await recordingsFolder.cleanupRecordingsDir();
  expect(await files()).not.toContain('voiceover-6.mp4');
});

test('a folder that can’t be listed has nothing to sweep', async () => {
  await mkdir(path.dirname(folder), { recursive: true });
  // A plain file in the folder's place has a real path but can't be listed, which counts as an
  // empty folder.
  await writeFile(folder, 'no folder');
  await expect(recordingsFolder.cleanupRecordingsDir()).resolves.toBeUndefined();
});
