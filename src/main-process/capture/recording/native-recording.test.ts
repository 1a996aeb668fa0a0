/*
 * Drives the recording channels through a simulated Electron while a real child process, a small
 * shell script, plays the recorder. A test picks what the script prints for each command, sends
 * requests as the dock's page, and then looks at the answers, the files on disk, the commands the
 * script has logged and the held power save blockers. The recording state lives in the imported
 * modules and outlasts a test, so the cleanup terminates whatever is left. Several tests wait for
 * the recorder to be idle, because its process can end later than the request that ended it.
 */
import { readdirSync, readFileSync, unlinkSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { appWindows } from '../../app-state';
import { markTrustedWindow } from '../../shell/ipc/trusted-senders';
import { app, BrowserWindow, ipcMain, powerSaveBlocker } from '../../testing/electron-double';
import { provideHelper } from '../../testing/provide-helper';
import { temporaryFolder } from '../../testing/temporary-folder';
import { registerNativeRecording, screenRecorder } from './native-recording';
import { terminateSCKRecording } from './sck-recorder';

/**
 * Smallest valid settings. Tests spread it and override one field, so a refusal can only come from
 * that field.
 */
const config = { type: 'display', displayId: 1, fps: 60, resolution: '1080p' };

let temporary: string;
let dock: BrowserWindow;
/**
 * Status events in order of arrival, collected by the callback that the setup installs. They reach
 * the dock's page only if a test broadcasts them itself.
 */
let events: unknown[];

// Registers the channels once for the whole run; the tests then differ only in the dock, the
// folder and the installed helper.
registerNativeRecording();

beforeEach(() => {
  vi.stubEnv('LUMAREK_PLATFORM', 'darwin');
  temporary = temporaryFolder();
  app.paths.userData = temporary;
  for (const method of ['error', 'log'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  dock = openDock();
  events = [];
  screenRecorder.setSCKStatusCallback((event) => events.push(event));
});
// Terminates before anything is restored, while the platform and the folder of the test still
// apply. A recording left running would make the next test's start fail with "already in
// progress".
afterEach(async () => {
  await terminateSCKRecording();
  vi.useRealTimers();
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

/**
 * Opens a window that counts as the app's own and makes it the current dock. A test that has lost
 * its dock calls this again to get a page that can send requests.
 */
function openDock(): BrowserWindow {
  const window = new BrowserWindow();
  markTrustedWindow(window as never, 'app');
  appWindows.dock = window as never;
  return window;
}

// biome-ignore lint/suspicious/noExplicitAny: each test knows what its request answers.
const request = (channel: string, ...args: unknown[]): Promise<any> => ipcMain.request(dock.webContents, channel, args);

/**
 * Answers of the fake recorder, pasted into single-quoted shell strings. A value can therefore
 * hold several lines, but a single quote in it ends the string.
 */
interface RecorderScript {
  /** Lines that the recorder prints in answer to each command. FILE stands for the path of the recording. */
  start?: string;
  /**
   * An empty text keeps the recorder running without a confirmation; a single space makes it exit
   * without one.
   */
  stop?: string;
  pause?: string;
  /** Shell command that the recorder runs when it is told to discard the recording. */
  discard?: string;
}

const STARTED = '{"status":"started"}';
const STOPPED = '{"status":"stopped","path":"FILE"}';

/**
 * Installs a fake recorder. It writes a video with two segments, and exits after its answer to "stop" if there is one.
 */
function provideRecorder({ start = STARTED, stop = STOPPED, pause = '', discard = 'exit' }: RecorderScript = {}): void {
  // The script cuts the output path out of its JSON argument and saves that argument for the tests
  // to read. It writes both video files before it reports the start, so they exist once a start
  // has succeeded. Then it logs each command line before acting on it.
  provideHelper(
    temporary,
    'lumarek-sck-recorder',
    `file=$(sed -E 's/.*"outputPath":"([^"]+)".*/\\1/' <<< "$1")
    say() { echo "\${1//FILE/$file}"; }
    printf '%s' "$1" > '${temporary}/argument'
    for part in .mp4 -seg1.mp4; do echo video > "\${file%.mp4}$part"; done
    say '${start}'
    while read -r command; do
      echo "$command" >> '${temporary}/commands'
      case $command in
        stop) say '${stop}'; ${stop && 'exit'};;
        pause) say '${pause}';;
        discard) ${discard};;
      esac
    done`,
  );
}
/**
 * Commands in the order the recorder read them. The file exists only after the first one, so
 * reading it earlier throws.
 */
const commands = () => readFileSync(path.join(temporary, 'commands'), 'utf8').trim().split('\n');
const recordings = () => readdirSync(path.join(temporary, 'unsaved-work/lumarek-recordings'));
/**
 * Waits until the recording is no longer held, which can be a moment after a request has been
 * answered.
 */
const untilIdle = () => vi.waitFor(() => expect(screenRecorder.recording).toBeNull());

// The page sends a path and an empty microphone; the recorder's argument must contain neither. Two
// simultaneous stops share one result object and send one command, and a terminate after the stop
// deletes nothing, so both files remain.
test('a recording starts with the settings of the page and a path of our own, and stops once', async () => {
  provideRecorder({ start: '{"status":"started","backend":"fast"}\n{"status":"telemetry","frames":1}' });
  const { outputPath } = await request('sck:start', { ...config, microphoneDeviceId: null, outputPath: '/etc/passwd' });

  expect(outputPath).toMatch(new RegExp(`^${temporary}/unsaved-work/lumarek-recordings/sck-\\d+\\.mp4$`));
  expect(JSON.parse(readFileSync(path.join(temporary, 'argument'), 'utf8'))).toEqual({ ...config, outputPath });
  expect([...powerSaveBlocker.held.values()]).toEqual(['prevent-display-sleep']);
  await expect(request('sck:start', config)).rejects.toThrow('Native recording already in progress');

  const [first, second] = await Promise.all([request('sck:stop'), request('sck:stop')]);
  expect(first).toEqual({ videoPath: outputPath, duration: 0, backend: 'fast', telemetry: undefined });
  expect(second).toBe(first);
  await untilIdle();
  expect(commands()).toEqual(['stop']);
  expect(powerSaveBlocker.held.size).toBe(0);
  await expect(request('sck:stop')).rejects.toThrow('No active native recording');
  await request('sck:terminate');
  expect(recordings()).toHaveLength(2);
});

// One segment gives only `videoPath`; two also give `videoPaths`, and the first segment wins over
// `path`. Without any path `videoPath` is empty, and an error beside the status "stopped" doesn't
// make the stop fail.
test.each([
  [
    { segmentPaths: ['/a.mp4'], duration: 2.5 },
    { videoPath: '/a.mp4', duration: 2.5 },
  ],
  [
    { segmentPaths: ['/a.mp4', '/b.mp4'], path: '/c.mp4' },
    { videoPath: '/a.mp4', videoPaths: ['/a.mp4', '/b.mp4'] },
  ],
  [
    { backend: 'x', telemetry: { drops: 0 }, error: 'late' },
    { videoPath: '', backend: 'x', telemetry: { drops: 0 } },
  ],
])('the line %j tells what was recorded', async (line, result) => {
  provideRecorder({ stop: JSON.stringify({ status: 'stopped', ...line }) });
  await request('sck:start', config);
  expect(await request('sck:stop')).toEqual({ duration: 0, backend: 'legacy-avassetwriter', ...result });
});

// The reason is the code and message, the code alone, or the exit code if nothing was printed. The
// pattern with both anchors proves that nothing is appended to a lone code.
test.each([
  [`echo '{"error":"no-permission","message":"Not allowed"}'`, 'no-permission: Not allowed'],
  [`echo '{"status":"error","error":"busy"}'`, /^busy$/],
  ['exit 3', 'SCK recorder exited with code 3 before starting'],
])('a start that fails with %s tells why, and the next one works', async (script, reason) => {
  provideHelper(temporary, 'lumarek-sck-recorder', script);
  await expect(request('sck:start', config)).rejects.toThrow(reason);
  await untilIdle();
  provideRecorder();
  await request('sck:start', config);
  // Exactly one blocker is held, so the failed start has left none behind.
  expect(powerSaveBlocker.held.size).toBe(1);
});

test('a recording never takes the name of one whose parts are still there', async () => {
  provideRecorder();
  // Fakes only the date, which the file name is made from. The timers stay real, since the
  // recorder is a real process.
  vi.useFakeTimers({ now: 1_700_000_000_000, toFake: ['Date'] });
  const first = await request('sck:start', config);
  await request('sck:stop');
  await untilIdle();
  // Removes the main file but leaves "-seg1.mp4". The name ending in 000 is then still taken, and
  // the second recording gets 001.
  unlinkSync(first.outputPath);
  vi.setSystemTime(1_700_000_000_000);
  const second = await request('sck:start', config);
  expect([first, second].map(({ outputPath }) => path.basename(outputPath))).toEqual([
    'sck-1700000000000.mp4',
    'sck-1700000000001.mp4',
  ]);
});

// Each row breaks one rule. The window row still has a `displayId`, which doesn't stand in for the
// missing `windowId`.
test.each([
  [{ ...config, type: 'desktop' }, '"desktop" can\'t be recorded'],
  [{ ...config, type: 'window' }, '"windowId" must be a number'],
  [{ ...config, resolution: '8k' }, '"8k" is no resolution'],
  [{ ...config, cropRect: { x: 0, y: 0, width: 0, height: 9 } }, 'cropRect must be a rectangle with an area'],
  [null, 'its settings are missing'],
])('the settings %j are refused', async (settings, reason) => {
  provideRecorder();
  await expect(request('sck:start', settings)).rejects.toThrow(reason);
  expect(screenRecorder.recording).toBeNull();
});

test('the dock hears of pauses and of the first picture; only while pictures are taken the display stays awake', async () => {
  provideRecorder({
    start: `${STARTED}\n{"status":"telemetry"}\n{"status":"firstSample","firstSampleWallClock":1700000000123.5}`,
    pause: '{"status":"paused","wallClock":1700000009000}',
  });
  await request('sck:start', config);
  // Waits for the first picture before pausing, so that the order of the two events is certain.
  await vi.waitFor(() => expect(screenRecorder.recording?.firstSampleWallClock).toBe(1700000000123.5));
  await request('sck:pause');
  expect(powerSaveBlocker.held.size).toBe(0);
  // Two events from four printed lines: "started" and "telemetry" are not passed on.
  await vi.waitFor(() => expect(events).toHaveLength(2));
  await request('sck:resume');
  expect(powerSaveBlocker.held.size).toBe(1);
  expect(events).toEqual([
    { status: 'firstSample', firstSampleWallClock: 1700000000123.5 },
    { status: 'paused', wallClock: 1700000009000 },
  ]);
  // The callback here only fills `events`, so this explicit broadcast must be the one message the
  // page has received.
  screenRecorder.broadcastSCKStatus({ status: 'paused', wallClock: 1700000009000 });
  expect(dock.webContents.sent).toEqual([['sck:status', { status: 'paused', wallClock: 1700000009000 }]]);
});

// After a failed stop the files are found on disk instead of in the recorder's answer. Terminating
// afterwards must not delete them.
test.each([
  ['the disk is full', { stop: '{"error":"disk-full","message":"No space left"}' }, 'disk-full: No space left'],
  ['it ends without an answer', { stop: ' ' }, 'SCK recorder exited before sending stop confirmation'],
])('when a stop fails because %s, the next one gives what was recorded until then', async (_case, script, reason) => {
  provideRecorder(script);
  const { outputPath } = await request('sck:start', config);
  await expect(request('sck:stop')).rejects.toThrow(reason);
  await untilIdle();
  const result = await request('sck:stop');
  expect(result.videoPaths.map((file: string) => path.basename(file)).sort()).toEqual(recordings().sort());
  expect(result.videoPaths).toContain(outputPath);
  await request('sck:terminate');
  expect(recordings()).toHaveLength(2);
});

test('a recorder that does not answer a stop is killed after 30 seconds, and the next stop gives its files', async () => {
  provideRecorder({ stop: '' });
  const { outputPath } = await request('sck:start', config);
  // Faked only after the start, so that the 30 seconds of the stop are counted from here.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // Attaches the expectation before the clock moves; otherwise the rejection would come while
  // nobody handles it.
  const stopped = expect(request('sck:stop')).rejects.toThrow('SCK recorder stop timed out after 30 seconds');
  await vi.advanceTimersByTimeAsync(29_999);
  expect(screenRecorder.recording).not.toBeNull();
  await vi.advanceTimersByTimeAsync(1);
  await stopped;
  expect((await request('sck:stop')).videoPaths).toContain(outputPath);
  await vi.waitFor(() => expect(powerSaveBlocker.held.size).toBe(0));
  await request('sck:terminate');
  expect(recordings()).toHaveLength(2);
});

// `exec sleep 20` replaces the shell with a process that reads no more commands, so the files must
// go without the recorder's help.
test.each([
  ['obeys', 'exit'],
  ['does not listen', 'exec sleep 20'],
])('a discarded recording is gone with its segments when the recorder %s', async (_case, discard) => {
  provideRecorder({ discard });
  await request('sck:start', config);
  // Catches at once, because the terminate may make this stop fail. Either outcome is accepted, as
  // long as it settles.
  const stopped = request('sck:stop').catch((error: Error) => error.message);
  await request('sck:terminate');
  expect(recordings()).toEqual([]);
  expect(events).toEqual([]);
  expect(await stopped).toBeDefined();
});

// The new dock terminates once while the old recording may still be ending and once after it. The
// log must hold "stop" alone, without "discard", and both files must survive even though the stop
// reports an error.
test.each([
  ['closes', () => dock.destroy()],
  ['crashes', () => dock.webContents.emit('render-process-gone')],
])('when the page of a recording %s, the recording is finished, and kept whatever comes next', async (_case, lose) => {
  provideRecorder({ stop: '{"error":"disk-full"}' });
  await request('sck:start', config);
  lose();
  dock = openDock();
  await request('sck:terminate');
  await untilIdle();
  await request('sck:terminate');
  expect(commands()).toEqual(['stop']);
  expect(recordings()).toHaveLength(2);
});

test('a page that dies as it asks for a recording leaves no recorder that nobody would stop', async () => {
  provideRecorder();
  // Not awaited, so that the page dies while the start is still under way.
  const started = request('sck:start', config);
  dock.webContents.emit('render-process-gone');
  await started.catch(() => {});
  expect(screenRecorder.recording).toBeNull();
});

test('a recorder that was killed says so, and the stop gives what it has written', async () => {
  // The quotes close the string inside the script, so that on "pause" the shell kills itself and
  // can't report anything.
  provideRecorder({ pause: "'; kill -9 $$; echo '" });
  const { outputPath } = await request('sck:start', config);
  await request('sck:pause');
  await untilIdle();
  expect(events).toEqual([expect.objectContaining({ status: 'error', error: 'recorder-ended' })]);
  // Simulates a recorder that was killed right after creating a third segment, which is empty and can't be opened.
  writeFileSync(outputPath.replace('.mp4', '-seg2.mp4'), '');
  expect((await request('sck:stop')).videoPaths).toEqual([outputPath.replace('.mp4', '-seg1.mp4'), outputPath]);
});

// Columns: system version, platform, whether the recorder is installed, expected capabilities,
// expected microphones. The microphone helper is installed in all rows, so an empty list comes
// from the capability check.
test.each([
  ['15.1', 'darwin', true, { sckAvailable: true, sckMicrophoneAvailable: true }, [{ id: 'a' }]],
  ['14.7', 'darwin', true, { sckAvailable: true, sckMicrophoneAvailable: false }, []],
  ['15.1', 'darwin', false, { sckAvailable: false, sckMicrophoneAvailable: false }, []],
  ['15.1', 'linux', true, { sckAvailable: false, sckMicrophoneAvailable: false }, []],
])(
  'version %s of %s (recorder installed: %s) can record %j',
  async (version, system, isInstalled, capabilities, devices) => {
    // Makes the imports below load fresh modules. Trust and channels must come from these same
    // copies, because those imported at the top keep separate state.
    vi.resetModules();
    const { registerNativeRecording: register } = await import('./native-recording');
    const { markTrustedWindow: trust } = await import('../../shell/ipc/trusted-senders');
    const { ipcMain: channels } = await import('../../testing/electron-double');
    register();
    trust(dock as never, 'app');
    const ask = (channel: string) => channels.request(dock.webContents as never, channel);

    vi.stubEnv('LUMAREK_PLATFORM', system);
    // Electron adds this function to `process`; plain Node has none that could be spied on.
    process.getSystemVersion = () => version;
    provideHelper(temporary, 'lumarek-microphone-devices', `echo '[{"id":"a"}]'`);
    if (isInstalled) provideRecorder();
    expect(await ask('get-native-capture-capabilities')).toEqual(capabilities);
    expect(await ask('get-native-microphone-devices')).toEqual(devices);
  },
);
