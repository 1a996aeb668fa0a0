/*
 * Runs the recorder as a separate program against the screen of a test bench, then judges it by
 * the lines it prints, the files it leaves and the pictures and sound in its videos. Commands go
 * to the program's standard input, and its JSON lines wait in a queue from which the tests take
 * them strictly in order. Most expectations rest on colours painted at known moments, so a blue or
 * red picture tells when it was taken. All tests share one bench, so a test that changes its
 * settings or environment for a recorder changes them back. Helpers at the top read videos while
 * they are still being written, and simulate crashes, slow encoders and full disks.
 */
import { type ChildProcess, execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { createInterface } from 'node:readline';
import { text } from 'node:stream/consumers';
import { expect, test } from 'vitest';
import { exitOf, startProgram } from '../start-program';
import { playVideo, type Video } from '../video';
import { ToolBench, until } from './testing/tool-bench';

/**
 * One JSON line from the recorder. The status decides which other fields are present:
 * "firstSample" has its own clock field, "paused" and "resumed" use wallClock, "stopped" has the
 * duration with a path or segmentPaths, and "error" has the code and message.
 */
interface Line {
  status: string;
  firstSampleWallClock?: number;
  wallClock?: number;
  path?: string;
  segmentPaths?: string[];
  duration?: number;
  error?: string;
  message?: string;
}

const bench = new ToolBench({ width: 1500, height: 700 });
const RED = '#c00000';
const BLUE = '#0000c0';

/**
 * Numbers the folders, because recordings use the same file name by default. With a folder each,
 * recorders can run at the same time, and a test can check everything that a recording leaves
 * behind.
 */
let recordings = 0;

/** A recorder that is controlled as by the main process. */
class Recorder {
  readonly outputPath: string;
  readonly folder: string;
  readonly program: ChildProcess;
  /**
   * Printed lines that no test has read yet. The constructor starts collecting them at once, so a
   * line that arrives before its hear() call isn't lost.
   */
  private readonly lines: Line[] = [];

  constructor(config: Record<string, unknown> = {}) {
    this.folder = path.join(bench.folder, `recording-${++recordings}`);
    mkdirSync(this.folder);
    this.outputPath = path.join(this.folder, 'sck-17.mp4');
    const usual = { type: 'display', displayId: 1, fps: 30, resolution: '720p', outputPath: this.outputPath };
    // The given values replace the usual ones. A value of undefined removes an entry, because
    // JSON.stringify leaves it out.
    this.program = bench.start('lumarek-sck-recorder', JSON.stringify({ ...usual, ...config }));
    createInterface({ input: this.program.stdout! }).on('line', (line) => this.lines.push(JSON.parse(line)));
  }

  tell = (command: string) => this.program.stdin!.write(`${command}\n`);

  /** Waits until the recorder prints a line with this status, which must be the next unread one. */
  async hear(status: string): Promise<Line> {
    // An empty queue yields undefined, which keeps the wait going. Taking a line removes it, so an
    // unexpected status fails the check below instead of being skipped.
    const line = (await until(`the recorder to say "${status}"`, () => this.lines.shift()))!;
    expect(line).toMatchObject({ status });
    return line;
  }

  async stop(): Promise<Line> {
    this.tell('stop');
    const line = await this.hear('stopped');
    // The program may have ended already, and then its exit event would never come again. Nothing
    // is awaited between this check and the listener, so the event can't slip through.
    if (this.program.exitCode === null) await once(this.program, 'exit');
    expect(this.program.exitCode).toBe(0);
    return line;
  }
}

/**
 * Compares the two channels instead of exact values, since scaling and compression change the
 * painted colours slightly.
 */
const isBlue = ({ red, blue }: { red: number; blue: number }) => blue > red;
const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** The longest distance between key frames, counted in frames. */
const longestDistance = ({ keyFrameIndices, frames }: Video) =>
  Math.max(...[...keyFrameIndices, frames.length].map((index, at, all) => index - (all[at - 1] ?? 0)));

/** Returns the names of an MP4 file's top-level boxes. */
function readBoxes(filePath: string): string[] {
  const file = readFileSync(filePath);
  const names: string[] = [];
  // A box starts with its size in four bytes, header included, and then its name in four letters.
  // With a first box of 28 bytes, the name is read from bytes 4 to 8 and the next box from byte
  // 28.
  for (let at = 0; at < file.length; at += file.readUInt32BE(at)) names.push(file.toString('latin1', at + 4, at + 8));
  return names;
}

/** Waits until a video that is still being written has this length. */
const waitForVideo = (filePath: string, seconds: number) =>
  until(`"${filePath}" to last ${seconds} s`, async () => {
    // A file that has no playable part yet makes playVideo fail, which only means another attempt.
    const video = await playVideo(filePath).catch(() => null);
    return video && video.seconds >= seconds && video;
  });

/** Kills the programs that write a video, to simulate a crash. */
function killWriters(filePath: string): void {
  for (const id of readdirSync('/proc').filter((name) => /^\d+$/.test(name))) {
    try {
      // The path appears in the recorder's JSON argument and in the encoder's output argument, so
      // both are found, but no recorder with another folder.
      if (readFileSync(`/proc/${id}/cmdline`, 'utf8').includes(filePath)) process.kill(Number(id), 'SIGKILL');
    } catch {
      // Ignores a program that has already ended.
    }
  }
}

test('a display is recorded in true time, and a pause leaves no gap', async () => {
  await bench.paint(RED);
  const recorder = new Recorder();
  await recorder.hear('started');
  const { firstSampleWallClock: start = 0 } = await recorder.hear('firstSample');
  // Makes sure that red pictures come before the first blue one, because the test looks at the
  // picture before it.
  await waitForVideo(recorder.outputPath, 0.3);
  const turnsBlueAfter = Date.now();
  await bench.paint(BLUE);
  const turnsBlueBefore = Date.now();
  await wait(300);

  recorder.tell('pause');
  const { wallClock: pausedAt = 0 } = await recorder.hear('paused');
  // Red is on the screen only between the two commands, so any red picture after the first blue
  // one must come from the pause.
  await bench.paint(RED);
  await wait(600);
  await bench.paint(BLUE);
  recorder.tell('resume');
  const { wallClock: resumedAt = 0 } = await recorder.hear('resumed');
  const pause = resumedAt - pausedAt;
  // The pause doesn't count in the video's time. If blue was painted 0.8 s after the start, this
  // waits for 1.5 s of video. Only about 0.3 s of blue was recorded before the pause, so the rest
  // proves that the recording went on.
  await waitForVideo(recorder.outputPath, (turnsBlueBefore - start) / 1000 + 0.7);
  const { path: filePath = '', duration = 0 } = await recorder.stop();
  const seconds = (Date.now() - start - pause) / 1000;

  expect(filePath).toBe(recorder.outputPath);
  expect(readdirSync(recorder.folder)).toEqual(['sck-17.mp4']);
  // An index directly after the file type, and no "moof" box, show that the fragmented file was
  // replaced by the ordinary copy that finishVideo makes.
  expect(readBoxes(filePath).slice(0, 2)).toEqual(['ftyp', 'moov']);
  expect(readBoxes(filePath)).not.toContain('moof');
  const video = await playVideo(filePath);
  // The longest side of 1500 shrinks to 1280 for 720p. The height becomes 700 × 1280 / 1500 =
  // 597.3, which toEven rounds to 598.
  expect(video).toMatchObject({ codec: 'h264', width: 1280, height: 598 });
  expect(longestDistance(video)).toBeLessThanOrEqual(10);
  expect(video.seconds).toBeCloseTo(duration, 0);
  expect(video.seconds).toBeLessThan(seconds);

  const frameMs = 1000 / 30;
  const firstBlue = video.frames.findIndex(isBlue);
  // Valid only for pictures before the pause, since later ones lag behind the wall clock by its
  // length.
  const timeOf = (frame: number) => start + video.frames[frame]!.seconds * 1000;
  // Checks the times of the neighbouring pictures, because a busy machine may take a picture late or drop it.
  expect(timeOf(firstBlue - 1)).toBeLessThan(turnsBlueBefore);
  expect(timeOf(firstBlue + 1)).toBeGreaterThan(turnsBlueAfter - frameMs);
  // Expects no red picture, because the screen was red only during the pause.
  expect(video.frames.slice(firstBlue).every(isBlue)).toBe(true);
  expect(video.frames.at(-1)!.seconds).toBeGreaterThan((turnsBlueBefore - start) / 1000 + 0.5);
});

test('a paused recording can also end as one video for each part', async () => {
  bench.change({ recordsSegments: true });
  await bench.paint(RED);
  const recorder = new Recorder({ fps: 60 });
  await recorder.hear('started');
  await recorder.hear('firstSample');
  // Switched back before the pause, yet two parts are expected: what held at the start applies to
  // the whole recording. Later tests also need the usual setting.
  bench.change({ recordsSegments: false });
  await wait(500);
  recorder.tell('pause');
  await recorder.hear('paused');
  // Changes the colour during the pause, so that each part has a single colour and a picture in
  // the wrong part is noticed.
  await bench.paint(BLUE);
  await wait(300);
  recorder.tell('resume');
  await recorder.hear('resumed');
  await wait(500);
  const { segmentPaths = [], duration } = await recorder.stop();

  expect(segmentPaths.map((file) => path.basename(file))).toEqual(['sck-17-seg1.mp4', 'sck-17-seg2.mp4']);
  const [first, second] = await Promise.all(segmentPaths.map(playVideo));
  expect(first!.frames.some(isBlue)).toBe(false);
  expect(second!.frames.every(isBlue)).toBe(true);
  expect(first!.seconds + second!.seconds).toBeCloseTo(duration!, 0);
  expect(first!.seconds).toBeGreaterThan(0.4);
});

test('a recording in parts goes on, and stops, after a resume that has not waited for its pause', async () => {
  bench.change({ recordsSegments: true });
  const recorder = new Recorder();
  await recorder.hear('started');
  await recorder.hear('firstSample');
  bench.change({ recordsSegments: false });
  // Sends both commands in one write, so that the resume is already waiting when the recorder
  // handles the pause.
  recorder.tell('pause\nresume');
  await recorder.hear('paused');
  await recorder.hear('resumed');
  expect((await recorder.stop()).segmentPaths).toHaveLength(2);
});

test('a machine that is too slow for its pictures still hears every command', async () => {
  // Asks for a picture every 0.2 ms, so that the next one is always overdue when a command
  // arrives.
  const recorder = new Recorder({ fps: 5000 });
  await recorder.hear('started');
  await recorder.hear('firstSample');
  recorder.tell('pause');
  await recorder.hear('paused');
  recorder.tell('resume');
  await recorder.hear('resumed');
  await recorder.stop();
});

/** Starts a recording that uses this shell command as its encoder. */
function recordWith(encoder: string): Recorder {
  const usual = bench.environment;
  const tools = mkdtempSync(path.join(bench.folder, 'slow-'));
  // The script is itself named ffmpeg, so it must restore the usual PATH first. Otherwise the
  // encoder command would find the script again instead of the real program.
  writeFileSync(path.join(tools, 'ffmpeg'), `#!/bin/sh\nPATH='${usual.PATH}'\n${encoder}\n`, { mode: 0o755 });
  bench.environment = { ...usual, PATH: `${tools}:${usual.PATH}` };
  const recorder = new Recorder();
  // The environment matters only when the program is started, so it can be restored right after
  // the constructor.
  bench.environment = usual;
  return recorder;
}

test('a recording begins only when its encoder takes pictures, however long that needs to start', async () => {
  const recorder = recordWith('sleep 2; exec ffmpeg "$@"');
  await recorder.hear('started');
  await recorder.hear('firstSample');
  await waitForVideo(recorder.outputPath, 0.3);
  const { frames } = await playVideo((await recorder.stop()).path!);
  // If the clock had started before the encoder was ready, the two seconds of sleep would lie
  // between the first two pictures.
  expect(frames[1]!.seconds).toBeLessThan(2);
});

test('a recording lasts until its stop, also when the encoder takes no second picture before', async () => {
  // Passes on one block of at most 64 KiB and then reads nothing for a second, so the stop after
  // half a second comes while the pipe is stalled.
  const recorder = recordWith('{ dd bs=64k count=1; sleep 1; exec cat; } 2> /dev/null | ffmpeg "$@"');
  await recorder.hear('started');
  await recorder.hear('firstSample');
  await wait(500);
  const { path: filePath = '', duration } = await recorder.stop();
  expect(duration).toBeGreaterThan(0.5);
  expect((await playVideo(filePath)).seconds).toBeCloseTo(duration!, 1);
});

test('an area is cut out in points, and a window is followed until it closes', async () => {
  await bench.paint(RED);
  const window = await bench.openWindow('Recorded', BLUE, '50x12+600+200');
  // Lies inside the blue window. The odd width must come out as 100, because the video needs even
  // sizes. The area isn't enlarged to 720p, since planRecording only scales down.
  const cropRect = { x: window.x + 20, y: window.y + 40, width: 101, height: 60 };
  const area = new Recorder({ cropRect });
  await area.hear('started');
  await area.hear('firstSample');
  await wait(200);
  const areaVideo = await playVideo((await area.stop()).path!);
  expect(areaVideo).toMatchObject({ width: 100, height: 60 });
  expect(areaVideo.frames.every(isBlue)).toBe(true);

  const recorder = new Recorder({ type: 'window', displayId: undefined, windowId: window.id });
  await recorder.hear('started');
  await recorder.hear('firstSample');
  await bench.pointer('windowmove', window.id, 30, 60);
  // Covers the window with red. Moving, covering and resizing it must neither show in the pictures
  // nor change the video's size, which stays that of the start.
  await bench.openWindow('Above', RED, '60x20+10+30');
  await bench.pointer('windowsize', window.id, 300, 200);
  await wait(300);
  await bench.pointer('windowclose', window.id);
  expect(await recorder.hear('error')).toMatchObject({ error: 'window-closed' });
  if (recorder.program.exitCode === null) await once(recorder.program, 'exit');
  const video = await playVideo(recorder.outputPath);
  expect(video).toMatchObject({ width: window.width & ~1, height: window.height & ~1 });
  expect(video.seconds).toBeGreaterThan(0.3);
  expect(video.frames.every(isBlue)).toBe(true);
});

test('a microphone that hears a file records it, and silence after its end', async () => {
  const soundFile = path.join(bench.folder, 'heard.wav');
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'sine=1000:d=0.5', soundFile]);
  // Set only while the recorder starts. planRecording then chooses the file instead of the test
  // tone.
  bench.environment.LUMAREK_MICROPHONE_FILE = soundFile;
  const recorder = new Recorder({ microphoneDeviceId: 'usb-microphone' });
  delete bench.environment.LUMAREK_MICROPHONE_FILE;
  await recorder.hear('started');
  await recorder.hear('firstSample');
  await waitForVideo(recorder.outputPath, 1.2);
  const { path: filePath = '', duration = 0 } = await recorder.stop();

  const samples = execFileSync('ffmpeg', ['-v', 'error', '-i', filePath, '-ar', '8000', '-f', 's16le', '-']);
  // Finds the peak of 80 samples, which is 10 ms or ten waves of the 1000 Hz tone. A sample has
  // two bytes, so 0.25 s begins at byte 4000. At 1 s, the half second of sound is over.
  const peakAt = (seconds: number) =>
    Math.max(...Array.from({ length: 80 }, (_, index) => samples.readInt16LE(2 * (seconds * 8000 + index))));
  expect([peakAt(0.25) > 2000, peakAt(1) > 100]).toEqual([true, false]);
  expect(Math.abs(samples.length / 16_000 - duration)).toBeLessThan(0.2);
});

test('the microphone is heard from the first picture to the last', async () => {
  const recorder = new Recorder({ microphoneDeviceId: 'usb-microphone' });
  await recorder.hear('started');
  await recorder.hear('firstSample');
  await waitForVideo(recorder.outputPath, 1.2);
  const { path: filePath = '' } = await recorder.stop();

  const streams = execFileSync('ffprobe', ['-v', 'error', '-of', 'json', '-show_entries', 'stream=duration', filePath]);
  const [picture, sound] = JSON.parse(String(streams)).streams.map(({ duration }: { duration: string }) => +duration);
  expect(Math.abs(picture - sound)).toBeLessThan(0.1);
  const bytes = execFileSync('ffmpeg', [
    ...['-v', 'error', '-i', filePath, '-t', '1.1', '-ac', '1', '-ar', '48000', '-f', 's16le', '-'],
  ]);
  const samples = Array.from({ length: bytes.length / 2 }, (_, index) => bytes.readInt16LE(2 * index));
  // Expects a tone of a tenth of a second, which fades in and out, after the first second.
  const tone = samples.slice(48_000).map(Math.abs);
  // Averages the positions, weighted by loudness, to find the tone's middle. It should be 0.05 s
  // after the full second, with less than 5 ms of error. The encoder's 1024 samples of silence
  // would already shift it by 21 ms if Take didn't cut them off.
  const middle = tone.reduce((sum, loudness, at) => sum + loudness * at, 0) / tone.reduce((sum, one) => sum + one, 0);
  expect(middle / 48_000).toBeCloseTo(0.05, 2);
  const loud = samples.slice(1.02 * 48_000, 1.08 * 48_000);
  const crossings = loud.filter((sample, at) => at > 0 && sample > 0 !== loud[at - 1]! > 0).length;
  // A wave crosses zero twice, so 880 Hz gives about 106 crossings in these 0.06 s. The precision
  // of -2 allows a difference of 50 Hz. The pitch is that of the second microphone, 440 × 2.
  expect(crossings / 2 / 0.06).toBeCloseTo(880, -2);
});

test('what was recorded until a kill is a video that plays', async () => {
  const start = async () => {
    const recorder = new Recorder();
    await recorder.hear('started');
    await recorder.hear('firstSample');
    // Waits for half a second of video, which can be played during the recording.
    await waitForVideo(recorder.outputPath, 0.5);
    return recorder;
  };
  const [orphaned, killed, allKilled] = await Promise.all([start(), start(), start()]);
  // Three ways to end: the recorder's input closes, which it treats like a stop; the recorder
  // alone is killed; or the encoder is killed with it. Only the first still yields a finished
  // file, but the fragments keep the others playable.
  orphaned.program.stdin!.end();
  killed.program.kill('SIGKILL');
  killWriters(allKilled.outputPath);

  expect(await orphaned.hear('stopped')).toMatchObject({ path: orphaned.outputPath });
  expect(readBoxes(orphaned.outputPath).slice(0, 2)).toEqual(['ftyp', 'moov']);
  for (const { outputPath } of [orphaned, killed, allKilled]) await waitForVideo(outputPath, 0.5);
});

test('a video that somebody deletes while it is recorded is there at its end', async () => {
  const recorder = new Recorder();
  await recorder.hear('started');
  await recorder.hear('firstSample');
  await waitForVideo(recorder.outputPath, 0.5);
  // Removes only the name. The recorder holds the file open, and finishVideo copies from that
  // descriptor to the old path.
  rmSync(recorder.outputPath);
  const { path: filePath = '' } = await recorder.stop();
  expect((await playVideo(filePath)).seconds).toBeGreaterThan(0.5);
});

test('a discarded recording leaves nothing, and one that was stopped can’t be discarded', async () => {
  const [discarded, stopped] = [new Recorder(), new Recorder()];
  await Promise.all([discarded.hear('started'), stopped.hear('started')]);
  discarded.tell('discard');
  stopped.tell('stop');
  // Follows the stop without waiting for its answer, so it arrives while the video is still to be
  // finished.
  stopped.tell('discard');
  await once(discarded.program, 'exit');
  expect(readdirSync(discarded.folder)).toEqual([]);
  await stopped.hear('firstSample');
  const { path: filePath = '' } = await stopped.hear('stopped');
  expect((await playVideo(filePath)).frames.length).toBeGreaterThan(0);
});

/** Records onto a small disk, which other commands can fill. At the end, the video is copied to the kept folder. */
function recordOnSmallDisk(name: string, sizeMib: number, meanwhile = ':') {
  // The kept folder is on the ordinary disk. The small disk is visible only inside the script's
  // namespace, so tests can't read the video there.
  const [folder, kept] = [name, `${name}-kept`].map((each) => path.join(bench.folder, each)) as [string, string];
  for (const each of [folder, kept]) mkdirSync(each);
  const config = { type: 'display', displayId: 1, fps: 30, resolution: '720p', outputPath: `${folder}/sck-17.mp4` };
  // Runs in a mount namespace of its own, which is needed to mount a small disk. The disk's content ends with the
  // process.
  const script = `cd "$1" && mount -t tmpfs -o size=${sizeMib}m tmpfs . && cd "$1" || exit
    { ${meanwhile}; } &
    "$3" "$4"; cp sck-17.mp4 "$2"`;
  // In the script, $1 is the small disk's folder, $2 the kept one, $3 the recorder and $4 its
  // configuration. The recorder runs in the foreground and the copy follows it, so the video is in
  // place when this program exits.
  const program = startProgram(
    'unshare',
    [
      ...['--map-root-user', '--mount', 'sh', '-c', script, 'sh', folder, kept],
      ...[bench.programPath('lumarek-sck-recorder'), JSON.stringify(config)],
    ],
    { env: bench.environment, stdio: ['pipe', 'pipe', 'inherit'] },
  );
  const output = text(program.stdout!);
  const readLastLine = async (): Promise<Line> => JSON.parse((await output).trimEnd().split('\n').at(-1)!);
  return { program, kept, video: path.join(kept, 'sck-17.mp4'), readLastLine };
}

test('a full disk ends the recording with an error and keeps the video', async () => {
  const { program, video, readLastLine } = recordOnSmallDisk('full-disk', 2);
  // Constantly changing text, whose video soon fills the disk.
  const noise = 'while :; do head -c 300 /dev/urandom | base64 -w 60; sleep 0.05; done';
  bench.openTerminal(['-geometry', '60x10+0+0', '-e', 'sh', '-c', noise]);
  await exitOf(program);

  expect(await readLastLine()).toMatchObject({ status: 'error', error: 'disk-full' });
  expect((await playVideo(video)).frames.length).toBeGreaterThan(10);
});

test('a video stays as it was recorded when the disk has no room to finish it', async () => {
  // Records a short video, so that only the last write of its copy fails on the full disk. This error is the easiest to
  // miss.
  await bench.paint(BLUE);
  await bench.showText('A short video');
  const { program, kept, video, readLastLine } = recordOnSmallDisk(
    'nearly-full-disk',
    16,
    // Waits until the video has eight parts, and then leaves only half its size free on the disk. With fewer parts,
    // this wouldn't be enough for the data that the encoder still has to write.
    `while [ -e "$2" ] && [ "$(grep -aos moof sck-17.mp4 | wc -l)" -lt 8 ]; do sleep 0.1; done
    touch "$2/recorded"
    while [ -e "$2" ] && [ ! -e "$2/fill" ]; do sleep 0.02; done
    dd if=/dev/zero of=rest bs=4k 2> "$2/dd.log"
    truncate -s "-$(($(stat -c %s sck-17.mp4) / 2))" rest
    touch "$2/filled"`,
  );
  await until('eight parts to be recorded', () => existsSync(path.join(kept, 'recorded')));
  // Pauses before the disk is filled, so that the video hardly grows while its size decides how
  // much room is left. The marker files keep both sides in step: "recorded", "fill", "filled", and
  // only then the stop.
  program.stdin!.write('pause\n');
  writeFileSync(path.join(kept, 'fill'), '');
  await until('the disk to be filled', () => existsSync(path.join(kept, 'filled')));
  program.stdin!.write('stop\n');
  await exitOf(program);

  expect(await readLastLine()).toMatchObject({ status: 'stopped' });
  expect((await playVideo(video)).seconds).toBeGreaterThan(1);
  // The fragments are still there, so the copy failed and finishVideo left the recorded file in
  // place, while the recorder still reported a normal stop.
  expect(readBoxes(video)).toContain('moof');
});

test('a recording that can’t start says why and ends', async () => {
  const video = path.join(bench.folder, 'sck-16.mp4');
  // Take opens its file with the "wx" flag, which fails if the file exists. The content is
  // compared at the end to show that it wasn't touched.
  writeFileSync(video, 'of another recording');
  const cases: [config: Record<string, unknown>, error: string][] = [
    [{ displayId: 9 }, 'display-not-found'],
    [{ type: 'window', windowId: 5 }, 'window-not-found'],
    [{ microphoneDeviceId: 'gone' }, 'microphone-not-found'],
    [{ resolution: '9k' }, 'invalid-config'],
    [{ outputPath: video }, 'recording-failed'],
    [{ outputPath: '/no/such/folder/sck-1.mp4' }, 'recording-failed'],
  ];
  for (const [config, error] of cases) {
    const recorder = new Recorder(config);
    expect(await recorder.hear('error')).toMatchObject({ error, message: expect.stringMatching(/.+/) });
    if (recorder.program.exitCode === null) await once(recorder.program, 'exit');
    // A failure is told only by the printed line; the exit code is 0 here as well.
    expect(recorder.program.exitCode).toBe(0);
  }
  expect(readFileSync(video, 'utf8')).toBe('of another recording');
});
