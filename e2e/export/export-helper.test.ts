/*
 * Runs the export helper as a process of its own and judges its files by what can be read back
 * from them. The source videos carry a number in each frame, a colour per source and a tone that
 * changes every half second, so picture and sound lead back to a moment of a recording. Tests of
 * finished exports go through `exportScene`, while those of failed and stopped ones start the
 * helper directly and follow its events. They rely on the tools and videos from `beforeAll`.
 */
import { execFile } from 'node:child_process';
import { mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { promisify } from 'node:util';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { DEFAULT_CAMERA_SETTINGS } from '../../src/contracts/capture/camera-bubble';
import type { ExportScene } from '../../src/contracts/export/export-scene';
import { createSampleScene, createSampleSettings } from '../../src/export-engine/testing/sample-scene';
import { deleteWithProcesses, processesOf } from '../../stand-ins/processes-of';
import { projectFolder } from '../../stand-ins/project-folder';
import { EXPORT_HELPER, exportWithHelper, runMediaTool, startExportHelper } from '../support/export/export-helper';
import { describeStreams, distance, readFrames } from '../support/export/read-video';
import {
  makeNumberedVideo,
  readFrameNumber,
  readFrameNumbers,
  readSound,
  SOURCE_COLORS,
  toneAt,
} from '../support/numbered-video';

vi.setConfig({ testTimeout: 120_000, hookTimeout: 120_000 });

const execute = promisify(execFile);
/**
 * Made while the module loads, because the paths below and the table of failing exports are built
 * from it before a hook runs.
 */
const folder = mkdtempSync(path.join(os.tmpdir(), 'export-helper-'));
/**
 * The position in this list is the source number, 0 to 2, that the readers later report. The ü
 * sends a path beyond plain ASCII through the helper.
 */
const [first, second, camera] = ['first ü.mp4', 'second.mp4', 'camera.mp4'].map((name) => path.join(folder, name)) as [
  string,
  string,
  string,
];
const { exportSettings } = createSampleScene([]);

beforeAll(async () => {
  await Promise.all([
    execute(process.execPath, [path.join(projectFolder(), 'scripts/build.mjs'), 'tools']),
    ...[first, second, camera].map((file, source) =>
      makeNumberedVideo(file, { seconds: 8, source, width: 640, height: 360 }),
    ),
  ]);
});
afterAll(() => deleteWithProcesses(folder));

/**
 * A new folder for each output lets a directory listing show exactly what one export left behind.
 */
const newOutput = (name = 'Clip.mp4') => path.join(mkdtempSync(path.join(folder, 'out-')), name);

async function exportScene(changes: Partial<ExportScene>, name?: string): Promise<string> {
  const file = newOutput(name);
  await exportWithHelper(createSampleScene([first, second], changes), file, folder);
  expect(readdirSync(path.dirname(file))).toEqual([path.basename(file)]);
  return file;
}

const count = (length: number, item: (index: number) => unknown) => Array.from({ length }, (_, index) => item(index));

// The segments fill output seconds 0 to 1, 2 to 4 (4 s at double speed) and 4 to 6 (1 s at half
// speed), with the card in between, which makes 180 frames. Camera times belong to the segments'
// timeline: 4 lies in the fast segment, which starts at 2, so the camera appears at 2 + (4 - 2) /
// 2 = 3 s. Voiceover times are already those of the output, and its speed stays normal.
test('after a cut, two speeds and a title card, picture, camera and sound are each where the editor has them', async () => {
  const file = await exportScene({
    videoSegments: [
      { id: 'moved', startTime: 0, endTime: 1, sourceStartTime: 5, sourceEndTime: 6 },
      { id: 'fast', startTime: 2, endTime: 6, speed: 2, sourceIndex: 1, sourceStartTime: 0, sourceEndTime: 4 },
      { id: 'slow', startTime: 6, endTime: 7, speed: 0.5, sourceStartTime: 1, sourceEndTime: 2 },
    ],
    fillerBlocks: [
      { id: 'card', sequenceIndex: 1, duration: 1, animationStyle: 'none', backgroundColor: '#30C080', layers: [] },
    ],
    cameraSegments: ['shown', 'hidden'].map((id, index) => {
      const [startTime, endTime] = index === 0 ? [4, 5] : [0, 1];
      return {
        id,
        startTime,
        endTime,
        videoUrl: camera,
        recordingStartTime: 3,
        originalStartTime: 0,
        originalEndTime: 8,
      };
    }),
    hiddenCameraSegmentIds: ['hidden'],
    cameraSettingsById: { shown: { ...DEFAULT_CAMERA_SETTINGS, shape: '16:9', padding: 0, radius: 0, mirrored: true } },
    videoAudioSegmentSettingsById: { slow: { volume: 50, fadeOutEnabled: true, endVolume: 0, fadeDuration: 1 } },
    voiceoverSegments: [{ id: 'voice', audioUrl: camera, startTime: 2.5, endTime: 3.5, sourceOffset: 2 }],
  });

  expect(await describeStreams(file)).toMatchObject([
    {
      codec_name: 'h264',
      pix_fmt: 'yuv420p',
      color_space: 'bt709',
      color_range: 'tv',
      avg_frame_rate: '30/1',
      duration: '6.000000',
    },
    { codec_name: 'aac', channels: 2, duration: '6.000000' },
  ]);
  const bytes = readFileSync(file);
  expect(bytes.indexOf('moov')).toBeLessThan(bytes.indexOf('mdat'));
  // At 30 frames per second, source second 5 is frame 150. The card has no number and reads as
  // null. At half speed, odd frames fall between two source frames: index 1 belongs to 30.5, so 30
  // and 31 are both accepted.
  expect(await readFrameNumbers(file)).toEqual([
    ...count(30, (index) => ({ source: 0, frame: 150 + index })),
    ...count(30, () => null),
    ...count(60, (index) => ({ source: 1, frame: 2 * index })),
    ...count(60, (index) => ({
      source: 0,
      frame: expect.toSatisfy((frame) => Math.abs(frame - 30 - index / 2) <= 0.5),
    })),
  ]);
  // The camera starts at its second 3, which is frame 90, and advances two frames at a time with
  // the fast segment. The null in all other frames also proves that the hidden camera isn't drawn.
  expect(await readFrameNumbers(file, { x: 0.75, y: 0.75, width: 0.25, height: 0.25, isMirrored: true })).toEqual(
    count(180, (index) => (index >= 90 && index < 105 ? { source: 2, frame: 90 + 2 * (index - 90) } : null)),
  );
  const corners = (await readFrames(file, 8, 8)).map((frame) => frame.subarray(0, 3));
  expect(distance(corners[10]!, SOURCE_COLORS[0])).toBeLessThanOrEqual(8);
  expect(distance(corners[45]!, [0x30, 0xc0, 0x80])).toBeLessThanOrEqual(8);

  const sound = await readSound(file);
  // `sourceSeconds` is the start of a half second with one tone. Sampling a frame before and after
  // a change finds sound that is off by more than that. At output 3.5 s, for example, the fast
  // segment is at source second (3.5 - 2) * 2 = 3, so 2.5 must turn into 3 there.
  const heard = (seconds: number, source?: number) => toneAt(sound, seconds, source)?.sourceSeconds ?? null;
  const frame = 1 / 30;
  expect([0.5 - frame, 0.5 + frame, 1.5].map((time) => heard(time))).toEqual([5, 5.5, null]);
  expect([3.5 - frame, 3.5 + frame].map((time) => heard(time, 1))).toEqual([2.5, 3]);
  expect([5 - frame, 5 + frame].map((time) => heard(time, 0))).toEqual([1, 1.5]);
  expect([2.4, 3 - frame, 3 + frame, 3.6].map((time) => heard(time, 2))).toEqual([null, 2, 2.5, null]);
  // The first segment has full volume and serves as the measure. The slow one plays at half of it
  // and fades out in its last second of output, so the share is 0.5 before the fade and 0.25
  // halfway through.
  const full = toneAt(sound, 0.25)!.amplitude;
  expect([4.5, 5.5].map((time) => toneAt(sound, time)!.amplitude / full)).toEqual([
    expect.closeTo(0.5, 1),
    expect.closeTo(0.25, 1),
  ]);
});

test('each of many short clips has its sound', async () => {
  // As 5 and 16 share no divisor, the clips visit 16 different half seconds (0, 2.5, 5, 7.5, 2 and
  // so on) before repeating, and neighbours differ. Each clip stays inside one half second, so it
  // has a single tone.
  const steps = count(40, (index) => 0.5 * ((5 * index) % 16)) as number[];
  const file = await exportScene({
    videoSegments: steps.map((step, index) => ({
      ...{ id: `${index}`, startTime: 0.3 * index, endTime: 0.3 * (index + 1) },
      ...{ sourceStartTime: step + 0.1, sourceEndTime: step + 0.4 },
    })),
  });
  const sound = await readSound(file);
  expect(steps.map((_, index) => toneAt(sound, 0.3 * index + 0.15)?.sourceSeconds)).toEqual(steps);
});

test('the centre of surround sound is heard on both sides', async () => {
  const surround = path.join(folder, 'surround.mp4');
  await runMediaTool(
    ...(['ffmpeg', '-t', '1', '-i', first, '-c:v', 'copy', '-c:a', 'aac'] as const),
    ...['-af', 'pan=5.1|FR=0.5*c0|FC=c0', surround],
  );
  const file = await exportScene({ videoSources: [surround] });
  const levels = ['c0', 'c1'].map(async (side) => {
    const one = path.join(folder, `${side}.wav`);
    await runMediaTool('ffmpeg', '-i', file, '-af', `pan=mono|c0=${side}`, one);
    return toneAt(await readSound(one), 0.25)!.amplitude / 0.3;
  });
  // The centre goes to both sides at about 0.71, which is 3 dB less. The right side adds its own
  // half: 0.5 + 0.71 = 1.21.
  expect(await Promise.all(levels)).toEqual([expect.closeTo(0.71, 1), expect.closeTo(1.21, 1)]);
});

test('four workers that meet inside a zoom draw what one worker does', async () => {
  // The zoom starts at 1.6 s, which is frame 48, so the border between the first two ranges at
  // frame 60 falls where the picture is still moving.
  const moving = (endTime: number): Partial<ExportScene> => ({
    settings: createSampleSettings({ padding: 80, borderRadius: 24, shadow: { enabled: true } }),
    videoSegments: [{ id: 'whole', startTime: 0, endTime }],
    zoomPoints: [
      { id: 'zoom', startTime: 1.6, endTime: 8, zoomLevel: 2.5, mode: 'manual', centerX: 0.8, centerY: 0.6 },
    ],
    cursorData: {
      positions: Array.from({ length: 500 }, (_, index) => ({
        x: 0.7 + 0.1 * Math.sin(index / 9),
        y: 0.7,
        timestamp: 16 * index,
      })),
    },
    includeAudioTrack: false,
  });
  // Exports two lengths of a scene. The longer one is rendered in four ranges, the first up to frame 59, and must look
  // the same there.
  const [byOne, byFour] = await Promise.all(
    [3.9, 8].map(async (end) => readFrames(await exportScene(moving(end)), 160, 90)),
  );
  // Shows that the comparison can fail: neighbouring frames differ by more than 60 here, so a
  // range that starts one frame off would exceed the limit of 14.
  expect(distance(byOne![59]!, byOne![60]!)).toBeGreaterThan(60);
  for (let index = 58; index < 70; index++)
    expect(distance(byOne![index]!, byFour![index]!), `frame ${index}`).toBeLessThan(14);
});

test('a recording of a screen that stood still, in the page’s own codecs, keeps its frames at their times', async () => {
  const sparse = path.join(folder, 'sparse.mp4');
  await runMediaTool(
    'ffmpeg',
    ...['-t', '4', '-i', first, '-vf', "select='lt(n,10)+between(n,70,79)'", '-fps_mode', 'passthrough'],
    ...['-c:v', 'libvpx-vp9', '-deadline', 'realtime', '-b:v', '2M', '-c:a', 'libopus', sparse],
  );
  const file = await exportScene({
    videoSources: [sparse],
    videoSegments: [{ id: 'whole', startTime: 0, endTime: 4 }],
  });
  // Frame 9 has to stand until 69, and frame 79 until the end: index 40 gives 9, and index 100
  // gives 79.
  expect((await readFrameNumbers(file)).map((number) => number?.frame)).toEqual(
    count(120, (index) => Math.min(index, index < 70 ? 9 : 79)),
  );
  const sound = await readSound(file);
  expect([2.5 - 1 / 30, 2.5 + 1 / 30].map((time) => toneAt(sound, time)?.sourceSeconds)).toEqual([2, 2.5]);
});

test('a share has only its canvas crop, and a silent track where the project has none', async () => {
  const file = await exportScene({
    exportSettings: { ...exportSettings, compression: 'share' },
    canvasCropRegion: { x: 0, y: 0.3, width: 1, height: 0.4 },
    includeAudioTrack: false,
  });
  expect(await describeStreams(file)).toMatchObject([
    { width: 1280, height: 288 },
    { codec_name: 'aac', duration: '1.000000' },
  ]);
  // This is the place of the uncropped video, measured in the cropped picture: it starts 0.3 / 0.4
  // = 0.75 above the top and is 1 / 0.4 = 2.5 times as high.
  expect((await readFrameNumbers(file, { x: 0, y: -0.75, width: 1, height: 2.5 }))[20]).toEqual({
    source: 0,
    frame: 20,
  });
  expect(toneAt(await readSound(file), 0.5)).toBeNull();
});

test('a GIF is 640 pixels wide, plays at its pace and has the colours of its video', async () => {
  const videoSegments = [{ id: 'whole', startTime: 0, endTime: 8 }];
  const file = await exportScene({ exportSettings: { ...exportSettings, format: 'gif' }, videoSegments }, 'Clip.gif');
  // GIF stores delays in hundredths of a second, which can't express 1/15 s exactly, so the total
  // may fall just short of 8 s.
  expect(await describeStreams(file)).toMatchObject([
    { codec_name: 'gif', width: 640, height: 360, duration: expect.stringMatching(/^(8\.0|7\.9)/) },
  ]);
  expect(await readFrameNumbers(file)).toEqual(count(120, (index) => ({ source: 0, frame: 2 * index })));
  // Compares the blue background closely, which a GIF with a fixed palette wouldn't match.
  const [pixels] = await readFrames(file, 320, 180);
  expect(distance(pixels!.subarray(0, 3), SOURCE_COLORS[0])).toBeLessThanOrEqual(8);
});

test('a frame larger than those of 16:9 is encoded all the same', async () => {
  const file = await exportScene({
    exportSettings: { ...exportSettings, resolution: '4k' },
    settings: createSampleSettings({ aspectRatio: '1:1' }),
    videoSegments: [{ id: 'short', startTime: 1, endTime: 1.1 }],
  });
  expect((await describeStreams(file))[0]).toMatchObject({
    codec_name: 'h264',
    width: 3840,
    height: 3840,
    color_space: 'bt709',
  });
  // A 16:9 video in a square takes 9/16 of the height and leaves 7/32 above it and below.
  const numbers = await readFrameNumbers(file, { x: 0, y: 7 / 32, width: 1, height: 9 / 16 });
  expect(numbers.map((number) => number?.frame)).toEqual([30, 31, 32]);
  expect(distance((await readFrames(file, 64, 64))[0]!.subarray(0, 3), [255, 0, 255])).toBeLessThanOrEqual(8);
});

test.each<[string, Partial<ExportScene>, RegExp]>([
  ['a recording that has gone', { videoSources: [path.join(folder, 'gone.mp4')] }, /gone\.mp4" could not be read/],
  [
    'a voiceover that has gone',
    { voiceoverSegments: [{ id: 'voice', audioUrl: '/gone.m4a', startTime: 0, endTime: 1 }] },
    /voiceover audio for segment voice/,
  ],
  ['no segment', { videoSegments: [] }, /no segment/],
])('%s fails the export and leaves an older file alone', async (_, changes, message) => {
  // The older file reveals whether the helper touches its target before an export has succeeded,
  // and the listing whether it leaves a partial file.
  const file = newOutput();
  writeFileSync(file, 'older');
  const { lastEvent } = startExportHelper(createSampleScene([first], changes), file, folder);
  expect(await lastEvent).toMatchObject({ type: 'failed', errorMessage: expect.stringMatching(message) });
  expect(readdirSync(path.dirname(file))).toEqual(['Clip.mp4']);
  expect(readFileSync(file, 'utf8')).toBe('older');
});

test.each(['SIGTERM', 'SIGKILL', 'its browser’s end'] as const)(
  'after %s, nothing of an export runs on',
  async (end) => {
    const file = newOutput();
    // At this speed, 8 s become 400 s or 12,000 frames, so the export is still running when it is
    // stopped.
    const videoSegments = [{ id: 'long', startTime: 0, endTime: 8, speed: 0.02 }];
    const { helper, events, lastEvent, temporaryFolder } = startExportHelper(
      createSampleScene([first], { videoSegments }),
      file,
      folder,
    );
    await expect.poll(() => events.at(-1)?.type, { timeout: 60_000 }).toBe('progress');
    if (end === 'SIGTERM' || end === 'SIGKILL') helper.kill(end);
    else
      for (const { pid } of processesOf(temporaryFolder).filter(({ command }) => command.includes('--type=renderer')))
        process.kill(pid, 'SIGKILL');

    // A helper ended by a signal reports nothing more, so progress remains its last event. When
    // only the browser's renderer dies, the helper lives on and has to report the failure itself.
    expect((await lastEvent)?.type).toBe(end.startsWith('SIG') ? 'progress' : 'failed');
    await expect.poll(() => processesOf(temporaryFolder)).toEqual([]);
    // After SIGKILL, one temporary file may be left. The application deletes it.
    expect(readdirSync(path.dirname(file))).toEqual(
      end === 'SIGKILL' ? expect.toSatisfy((names) => names.length <= 1) : [],
    );
  },
);

test('a thumbnail shows the video after a second, and a file that is none is refused', async () => {
  const still = newOutput('still');
  await execute(EXPORT_HELPER, ['thumbnail', '--source-path', first, '--output-path', still]);
  expect(await readFrameNumber(readFileSync(still))).toEqual({ source: 0, frame: 30 });
  expect(distance((await sharp(still).raw().toBuffer()).subarray(0, 3), SOURCE_COLORS[0])).toBeLessThanOrEqual(8);
  // The helper's own program serves as a file that exists but is no video. `execFile` includes the
  // command's standard error in its error message, where the pattern is found.
  await expect(
    execute(EXPORT_HELPER, ['thumbnail', '--source-path', EXPORT_HELPER, '--output-path', still]),
  ).rejects.toThrow(/Invalid data/);
});
