/*
 * Runs whole exports in a browser and checks the finished videos. The recordings are gray pictures
 * whose brightness stands for their number, so a decoded video becomes a list of numbers in which
 * a missing, repeated or wrong frame shows up. Most tests go through `exportScene`, which also
 * checks the progress and reads the chosen path from the telemetry of the last export. A watched
 * `Worker` can refuse messages and so push an export onto another path. Setup gives each test a
 * new list of workers, and cleanup demands that none is still running.
 */
import {
  ALL_FORMATS,
  BlobSource,
  BufferTarget,
  CanvasSource,
  EncodedPacketSink,
  Input,
  Output,
  WebMOutputFormat,
} from 'mediabunny';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { DEFAULT_CAMERA_SETTINGS } from '#contracts/capture/camera-bubble';
import type { ExportTelemetrySummary } from '#contracts/export/export-job';
import type { ExportScene } from '#contracts/export/export-scene';
import { VideoDecoderSource } from '../decode/video-decoder-source';
import { encodeVideoWithZooms, resetVideoEncoderRuntime, warmupExportWorkerRuntime } from '../engine';
import { addEditList, countTo, makeGrayVideo, makeGrayVideoUrl, readGrayVideo } from '../testing/gray-video';
import { createSampleScene, createSampleSettings } from '../testing/sample-scene';
import type { WorkerInMessage } from '../worker/worker-protocol';
import type { ExportEngineOptions } from './engine-options';

// Allows more time, because each worker loads its modules separately from the test server.
vi.setConfig({ testTimeout: 120_000 });

/**
 * At 30 frames per second this is 0.4 s, the length of the shared scene.
 */
const FRAMES = 12;
/**
 * Without whole jobs, the page sends frames to a worker one at a time.
 */
const STREAMING = { workerJobMode: 'off' } as const;
/**
 * Makes the camera cover the screen recording, so the numbers read from the video are those of the
 * camera's pictures.
 */
const FULL_SCREEN_CAMERA = { ...DEFAULT_CAMERA_SETTINGS, positionMode: 'screen', radius: 0 } as const;

/**
 * Created once and shared by the tests, which spread it into a new object instead of changing it.
 */
let scene: ExportScene;
/**
 * Holds the workers that the page created during the current test, in order of creation, including
 * those that have ended.
 */
let workers: { isRunning: boolean }[];
/** Makes the worker answer matching messages with an error. */
let isRefused: (message: WorkerInMessage) => boolean;

/**
 * A real worker that records its own creation and end. The flag changes only through `terminate`,
 * so a worker that has merely finished its work still counts as running.
 */
class WatchedWorker extends Worker {
  isRunning = true;
  constructor(...args: ConstructorParameters<typeof Worker>) {
    super(...args);
    workers.push(this);
  }
  override postMessage(message: WorkerInMessage, transfer: never): void {
    const data = { type: 'error', message: 'Refused.' };
    // A refused message never reaches the worker. The error comes in a later task, as a real
    // answer would, so the sender has left `postMessage` before it arrives.
    if (isRefused(message)) setTimeout(() => this.dispatchEvent(new MessageEvent('message', { data })));
    else super.postMessage(message, transfer);
  }
  override terminate(): void {
    this.isRunning = false;
    super.terminate();
  }
}

beforeAll(async () => {
  // Uses a low canvas, so that the test's frames are small.
  const settings = createSampleSettings({ aspectRatio: 'custom', customCanvasWidth: 1280, customCanvasHeight: 64 });
  // The recording itself goes on after these 12 frames, which the tests of cuts and later segments
  // rely on.
  const videoSegments = [{ id: 'all', startTime: 0, endTime: FRAMES / 30 }];
  scene = createSampleScene([await makeGrayVideoUrl(30)], { settings, videoSegments, includeAudioTrack: false });
});

beforeEach(() => {
  workers = [];
  isRefused = () => false;
  vi.stubGlobal('Worker', WatchedWorker);
  // A fixed number of cores keeps decisions that depend on it the same on each machine. The new
  // object is built before the stub takes effect, so it still reads the browser's real values.
  vi.stubGlobal('navigator', { hardwareConcurrency: 8, userAgent: navigator.userAgent, vendor: navigator.vendor });
  for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {});
});

// The reset comes before the check, since a worker kept for the next export would otherwise count
// as running. The check also covers exports that fail or are cancelled, so those must end their
// workers too.
afterEach(() => {
  resetVideoEncoderRuntime();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  expect(workers.filter(({ isRunning }) => isRunning)).toEqual([]);
});

/**
 * Reads the last export by default, so it must be called before another export replaces that
 * telemetry.
 */
const detailsOf = (name: string, summary: ExportTelemetrySummary = globalThis.__lastExportPathTelemetry!) =>
  summary.events.filter(({ event }) => event === name).map(({ details }) => details);

/**
 * Exports the shared scene with some changes and decodes the result. The path is read from a
 * global that holds the last export, so two calls must not overlap.
 */
async function exportScene(options: ExportEngineOptions = {}, changes: Partial<ExportScene> = {}) {
  const progress: number[] = [];
  const video = await encodeVideoWithZooms({ ...scene, ...changes }, (value) => progress.push(value), options);
  // Equal to its own sorted set only if each value is greater than the one before: progress
  // neither falls back nor repeats.
  expect(progress).toEqual([...new Set(progress)].sort((a, b) => a - b));
  const { finalPath } = globalThis.__lastExportPathTelemetry!.details;
  return { frames: await readGrayVideo(video), finalPath, progress };
}

// Each row refuses more than the one before or refuses later. Without whole jobs the export
// streams to a worker, and without any worker it runs on the main thread. In the last row frame 9
// is refused after others were accepted, so the main thread has to begin again without leaving
// gaps or doubles.
test.each<[string, typeof isRefused, string, string]>([
  ['nothing', () => false, 'worker_job', 'worker_job_timing'],
  ['the whole job', ({ type }) => type === 'run_job', 'worker', 'worker_job_fallback'],
  ['every start of a worker', ({ type }) => /run_job|init/.test(type), 'main_thread_webcodecs', 'worker_init_fallback'],
  [
    'a streamed frame',
    (message) => message.type === 'run_job' || (message.type === 'frame' && message.frameIndex === 9),
    'main_thread_webcodecs',
    'render_runtime_fallback',
  ],
])('when %s fails, the video has every frame all the same', async (_, refuse, path, event) => {
  isRefused = refuse;
  expect(await exportScene()).toMatchObject({ frames: countTo(FRAMES), finalPath: `all_render_${path}_direct_mp4` });
  expect(detailsOf(event)).toHaveLength(1);
});

test('a frame that the encoder leaves out fails the export', async () => {
  class ForgetfulEncoder extends VideoEncoder {
    constructor({ output, error }: VideoEncoderInit) {
      let packets = 0;
      // Swallows the fifth packet: the comparison is then true, and `||` skips the call of
      // `output`.
      super({ error, output: (...packet) => void (++packets === 5 || output(...packet)) });
    }
  }
  vi.stubGlobal('VideoEncoder', ForgetfulEncoder);
  // Keeps the encoding on the page, because a stubbed global doesn't exist inside a worker.
  isRefused = () => true;
  await expect(exportScene()).rejects.toThrow(`left out 1 of ${FRAMES} frames`);
});

test('after two failed whole jobs, the page tries no other until a reset', async () => {
  isRefused = ({ type }) => type === 'run_job';
  await exportScene();
  // The second failure reaches the limit. The third export is skipped although nothing is refused
  // any more, and only the reset allows whole jobs again.
  await exportScene();
  isRefused = () => false;
  await exportScene();
  expect(detailsOf('worker_job_skipped')).toMatchObject([{ reason: 'disabled_for_session_after_failures' }]);
  resetVideoEncoderRuntime();
  expect((await exportScene()).finalPath).toBe('all_render_worker_job_direct_mp4');
});

test('a frame decoder that loses its buffer is made anew twice, then replaced by an element', async () => {
  // Kept before the spy replaces it, so that the mock can still call the real method.
  const { getFrameAtTimeDetailed } = VideoDecoderSource.prototype;
  let calls = 0;
  // An ordinary function, because the mock needs the decoder as its `this`.
  vi.spyOn(VideoDecoderSource.prototype, 'getFrameAtTimeDetailed').mockImplementation(function (
    this: VideoDecoderSource,
    ...args
  ) {
    // Calls 3, 6 and 9 fail. The first two failures each lead to a new decoder, and the third one
    // to the element.
    if (++calls % 3 === 0) throw new TypeError('Cannot perform set on a detached or out-of-bounds ArrayBuffer');
    return getFrameAtTimeDetailed.apply(this, args);
  });
  // Streaming decodes on the page, where the spy takes effect; a whole job would decode out of its
  // reach.
  expect(await exportScene(STREAMING)).toMatchObject({
    frames: countTo(FRAMES),
    finalPath: 'all_render_worker_direct_mp4',
  });
  expect(detailsOf('decoder_source_reinitialized')).toMatchObject([{ attempt: 1 }, { attempt: 2 }]);
  expect(detailsOf('decoder_source_unavailable_fallback')).toMatchObject([{ reason: 'frame_decode_error' }]);
});

test.each<[string, ExportEngineOptions]>([
  ['a decoder', STREAMING],
  ['an element', { decoderMode: 'force-html-seek-capture' }],
])('%s holds a picture while the recording has no other, also after its end', async (_, options) => {
  const videoSrc = URL.createObjectURL(await makeGrayVideo([0, 0.1, 0.3]));
  const { frames } = await exportScene(options, { videoSrc });
  // The pictures begin at output frames 0, 3 and 9. Each stays until the next one begins, and the
  // last one fills the rest up to frame 11.
  expect(frames).toEqual([0, 0, 0, 1, 1, 1, 1, 1, 1, 2, 2, 2]);
});

test.each<[string, ExportEngineOptions, boolean]>([
  ['a whole job', {}, false],
  ['streaming', STREAMING, false],
  ['an element', { decoderMode: 'force-html-seek-capture' }, false],
  ['a camera in a whole job', {}, true],
  ['a camera in an element', { decoderMode: 'force-html-seek-capture' }, true],
])('%s ends with the last picture before a cut, however near the next one is', async (_, options, hasCamera) => {
  // The start lies 0.3 ms before picture 1, yet picture 1 is expected first. The length is
  // slightly more than four frames, so there are five. The fifth falls 0.3 ms before picture 5,
  // which lies behind the cut, and so picture 4 is shown again.
  const span = { startTime: 1 / 30 - 0.0003, endTime: 5 / 30 };
  const videoUrl = scene.videoSrc;
  const take = { id: 'camera', videoUrl, recordingStartTime: span.startTime, originalStartTime: 0, originalEndTime: 1 };
  const camera = { cameraSegments: [{ ...take, ...span }], cameraSettingsById: { camera: FULL_SCREEN_CAMERA } };
  // Uses a single picture as the screen recording if the camera covers it anyway.
  const videoSrc = hasCamera ? URL.createObjectURL(await makeGrayVideo([0])) : videoUrl;
  const changes = { videoSrc, videoSegments: [{ id: 'clip', ...span }], ...(hasCamera && camera) };
  expect((await exportScene(options, changes)).frames).toEqual([1, 2, 3, 4, 4]);
});

// Times that the edit list removes are gone from the recording. The first row keeps pictures 0 to
// 5 and 18 to 23. The second keeps the nine pictures 6 to 14, and the last of them is held for the
// remaining three frames.
test.each<[string, [number, number][], number[]]>([
  [
    'cuts out of its middle',
    [
      [0, 0.2],
      [0.6, 0.8],
    ],
    [0, 1, 2, 3, 4, 5, 18, 19, 20, 21, 22, 23],
  ],
  ['cuts off its start and end', [[0.2, 0.5]], [6, 7, 8, 9, 10, 11, 12, 13, 14, 14, 14, 14]],
])('what a file’s own edit list %s stays away', async (_, stretches, expected) => {
  const video = await addEditList(await (await fetch(scene.videoSrc)).blob(), stretches);
  expect((await exportScene({}, { videoSrc: URL.createObjectURL(video) })).frames).toEqual(expected);
});

/**
 * Makes a video with one frame for each opacity, at 30 frames per second. `alpha: 'keep'` stores
 * the transparency, without which there would be nothing to blend with black.
 */
async function makeTranslucentVideoUrl(opacities: readonly number[]): Promise<string> {
  const canvas = new OffscreenCanvas(64, 36);
  const context = canvas.getContext('2d')!;
  const output = new Output({ format: new WebMOutputFormat(), target: new BufferTarget() });
  const source = new CanvasSource(canvas, { codec: 'vp9', bitrate: 1_000_000, alpha: 'keep' });
  output.addVideoTrack(source);
  await output.start();
  for (const [frame, opacity] of opacities.entries()) {
    // Without clearing, a translucent fill would blend with the frame drawn before it.
    context.clearRect(0, 0, 64, 36);
    // Draws a translucent grey. The file stores colours multiplied by their opacity, so at an opacity of 0.5 this grey
    // becomes half as bright.
    context.fillStyle = `rgb(128 128 128 / ${opacity})`;
    context.fillRect(0, 0, 64, 36);
    await source.add(frame / 30, 1 / 30);
  }
  await output.finalize();
  return URL.createObjectURL(new Blob([output.target.buffer!]));
}

test.each([
  ['a streaming worker', () => false],
  ['the main thread', () => true],
])('%s paints a translucent video on black', async (_, refuse) => {
  const videoSrc = await makeTranslucentVideoUrl([1, 0.5, 0, 1]);
  isRefused = refuse;
  const videoSegments = [{ id: 'all', startTime: 0, endTime: 4 / 30 }];
  // At an opacity of 0.5 the gray of 128 is halved in the file and halved again on black, which
  // leaves 32 and reads as 3. Full black reads as -1.
  expect((await exportScene({}, { videoSrc, videoSegments })).frames).toEqual([15, 3, -1, 15]);
});

test('an element shows each frame once when the file has its times in whole milliseconds', async () => {
  // Rounding moves times in both directions: picture 1 comes at 0.033 s, before its frame, and
  // picture 2 at 0.067 s, just after its frame at 0.0667 s. An exact comparison would show picture
  // 1 twice.
  const times = countTo(FRAMES).map((frame) => Math.round((1000 * frame) / 30) / 1000);
  const videoSrc = URL.createObjectURL(await makeGrayVideo(times));
  const { frames } = await exportScene({ decoderMode: 'force-html-seek-capture' }, { videoSrc });
  expect(frames).toEqual(countTo(FRAMES));
});

test.each<[string, ExportEngineOptions, number]>([
  ['a whole job', {}, 3],
  ['streaming', STREAMING, 1],
])('in %s, title cards at both ends count in the progress, and sound follows', async (_, options, firstCount) => {
  const card = { duration: 0.1, animationStyle: 'none', backgroundColor: '#C8C8C8', layers: [] } as const;
  const fillerBlocks = [0, 1].map((sequenceIndex) => ({ ...card, id: `card-${sequenceIndex}`, sequenceIndex }));
  const { frames, progress } = await exportScene(options, { fillerBlocks, includeAudioTrack: true });
  // Each card of 0.1 s adds three frames, which makes 18. The cards' gray reads as 24, a number
  // that none of the recording's 12 frames has.
  expect([frames.length, frames[0], frames.slice(3, -3), frames.at(-1)]).toEqual([FRAMES + 6, 24, countTo(FRAMES), 24]);
  // Frames take the progress from 0.1 to 0.7. A whole job first reports after three of the 18
  // frames, at 0.2, and streaming after a single one, at about 0.133.
  expect(progress[2]).toBeCloseTo(0.1 + (0.6 * firstCount) / 18);
  expect(progress.slice(-5)).toEqual([0.7, 0.85, 0.88, 0.95, 1]);
});

// The cursor crosses the picture in 0.8 s, so it is halfway when the segment begins at 0.4 s. The
// loop of 0.4 s is as long as the segment, so the cursor has to head back to that place, not to
// where the recording or the card begins.
test.each([{}, STREAMING])(
  'with %j, the cursor loops back to where the video begins behind a title card',
  async (options) => {
    const video = await encodeVideoWithZooms(
      {
        ...scene,
        videoSegments: [{ id: 'later', startTime: 0.4, endTime: 0.8 }],
        fillerBlocks: [{ id: 'card', sequenceIndex: 0, duration: 0.1, layers: [] }],
        cursorData: { positions: [0, 400, 800].map((timestamp) => ({ x: timestamp / 800, y: 0.1, timestamp })) },
        cursorSettings: { ...scene.cursorSettings, smoothing: 0, loopCursorPosition: true, loopSeconds: 0.4 },
      },
      () => {},
      options,
    );
    // The segment shows pictures from number 12 on, so a frame without the cursor at this spot
    // would read as at least `FRAMES`. The first three frames belong to the card and are skipped
    // below.
    const frames = await readGrayVideo(video, 0.51, 0.4);
    // Expects dark frames. Only the cursor is black, so a low value means that it was drawn.
    expect(Math.max(...frames.slice(3))).toBeLessThan(FRAMES);
  },
);

test('a video of a still picture has a key frame at least every two seconds', async () => {
  const videoSegments = [{ id: 'long', startTime: 0, endTime: 5 }];
  const video = await encodeVideoWithZooms({ ...scene, videoSegments, includeAudioTrack: true }, () => {});
  const input = new Input({ source: new BlobSource(video), formats: ALL_FORMATS });
  const sink = new EncodedPacketSink((await input.getPrimaryVideoTrack())!);
  // Begins with the end of the video, so that the stretch after the last key frame is measured
  // too.
  const keyTimes = [5];
  for await (const { type, timestamp } of sink.packets()) if (type === 'key') keyTimes.push(timestamp);
  input.dispose();
  // Brings the end, which was put in first, behind the key frames before the gaps are calculated.
  keyTimes.sort((a, b) => a - b);
  expect(keyTimes[0]).toBe(0);
  expect(Math.max(...keyTimes.slice(1).map((time, index) => time - keyTimes[index]!))).toBeLessThanOrEqual(2);
});

test.each([
  ['the recording', false, 5],
  ['a camera that ends there', true, 15],
])('of two title cards behind %s, only the second leaves over the video that follows', async (_, hasCamera, last) => {
  const half = FRAMES / 2 / 30;
  const videoSegments = [0, 1].map((index) => ({
    id: `half-${index}`,
    startTime: index * half,
    endTime: (index + 1) * half,
  }));
  // The cards have no layers, so what shows is the video behind them.
  const fillerBlocks = ['a', 'b'].map((id) => ({ id, sequenceIndex: 1, duration: 0.1, layers: [] }));
  const take = { ...videoSegments[0]!, id: 'camera', videoUrl: scene.videoSrc, recordingStartTime: 10 / 30 };
  const camera = {
    cameraSegments: [{ ...take, originalStartTime: 0, originalEndTime: half }],
    cameraSettingsById: { camera: FULL_SCREEN_CAMERA },
  };
  const { frames } = await exportScene({}, { videoSegments, fillerBlocks, ...(hasCamera && camera) });
  // Begins with the last frame before the cards, followed by three frames for each card and the
  // first frame after them.
  const middle = frames.slice(FRAMES / 2 - 1, FRAMES / 2 + 7);
  // Looks at the first and last frame of each card. The first card and the start of the second
  // still show the old picture, and the second card ends on picture 6, with which the video goes
  // on. The camera's pictures are ten ahead, hence 15 instead of 5.
  expect([0, 1, 3, 4, 6, 7].map((index) => middle[index])).toEqual([last, last, last, last, 6, 6]);
});

// The image would cover the whole canvas for the whole video, so the plain numbers of the
// recording show that it wasn't drawn.
test('a camera clip, a wallpaper and an image that can’t be loaded are left out', async () => {
  const broken = URL.createObjectURL(new Blob(['no medium']));
  const span = { startTime: 0, endTime: 1 };
  const { frames } = await exportScene(
    {},
    {
      settings: { ...scene.settings, background: { ...scene.settings.background, wallpaperUploadUrl: broken } },
      imageOverlays: [{ id: 'image', src: broken, x: 0, y: 0, width: 1, height: 1, ...span }],
      cameraSegments: [
        { id: 'clip', videoUrl: broken, recordingStartTime: 0, originalStartTime: 0, originalEndTime: 1, ...span },
      ],
    },
  );
  expect(frames).toEqual(countTo(FRAMES));
  expect(console.warn).toHaveBeenCalledWith('[video-encoder] 1 camera source failed to load and will be skipped.');
});

// The patterns cover the whole message, from start to end, and the same message has to appear in
// the telemetry, which is also written for an export that fails.
test.each<[Partial<ExportScene>, RegExp]>([
  [
    { videoSegments: [{ id: 'empty', startTime: 1, endTime: 1 }] },
    /^Export requires at least one non-empty segment\.$/,
  ],
  [
    { videoSrc: 'data:video/mp4,x' },
    /^Failed to load video from data:video\/mp4,x \(.*SRC_NOT_SUPPORTED.*event=error\)\.$/,
  ],
  [
    { includeAudioTrack: true, voiceoverSegments: [{ id: 'voice', audioUrl: 'data:,x', startTime: 0, endTime: 1 }] },
    /^Failed to decode voiceover audio for segment voice\.$/,
  ],
])('a scene with %j fails', async (changes, message) => {
  await expect(exportScene({}, changes)).rejects.toThrow(message);
  expect(globalThis.__lastExportPathTelemetry).toMatchObject({
    status: 'error',
    details: { errorMessage: expect.stringMatching(message) },
  });
});

// The first two rows cancel while frames are made, between 0.1 and 0.7, and the third one
// afterwards, during the sound.
test.each<[string, ExportEngineOptions, number]>([
  ['a whole job', {}, 0.2],
  ['streaming', STREAMING, 0.2],
  ['the sound', {}, 0.88],
])('a cancel during %s ends the export, and no slower path takes over', async (_, options, cancelAt) => {
  const run = new AbortController();
  // Later progress may call `abort` again, which has no effect on a signal that is already
  // aborted.
  const onProgress = (progress: number) => progress >= cancelAt && run.abort();
  const exporting = encodeVideoWithZooms({ ...scene, includeAudioTrack: true }, onProgress, {
    ...options,
    abortSignal: run.signal,
  });
  await expect(exporting).rejects.toMatchObject({ name: 'AbortError' });
  expect([...detailsOf('worker_job_fallback'), ...detailsOf('render_runtime_fallback')]).toEqual([]);
  // A second worker would mean that the cancel was taken for a failure and another path was
  // started.
  expect(workers).toHaveLength(1);
});

test('a worklet that can’t be loaded fails the export: its abort error is no cancel', async () => {
  // Has the same name as the error of a cancel, although no signal was aborted. The export has to
  // tell them apart and report a plain error.
  vi.spyOn(Worklet.prototype, 'addModule').mockRejectedValue(new DOMException('Unable to load.', 'AbortError'));
  // One second of silence replaces the decoded sound, so that the export gets as far as loading
  // the worklet.
  const sound = new AudioBuffer({ length: 48_000, sampleRate: 48_000 });
  vi.spyOn(BaseAudioContext.prototype, 'decodeAudioData').mockResolvedValue(sound);
  const videoSegments = [{ id: 'fast', startTime: 0, endTime: 0.2, speed: 2 }];
  await expect(exportScene({}, { videoSegments, includeAudioTrack: true })).rejects.toMatchObject({
    name: 'Error',
    message: 'The export was interrupted. Unable to load.',
  });
});

test('one warm worker serves the next streaming export, and an unused one ends after 45 seconds', async () => {
  const { settings, cursorData, cursorSettings, cropRegion } = scene;
  const warmUp = () => warmupExportWorkerRuntime({ settings, cursorData, cursorSettings, cropRegion });
  // Two calls at the same time must share one worker, and the export then uses that worker instead
  // of creating another.
  await Promise.all([warmUp(), warmUp()]);
  expect((await exportScene(STREAMING)).finalPath).toBe('all_render_worker_direct_mp4');
  expect(workers).toHaveLength(1);

  await warmUp();
  vi.useFakeTimers();
  // The second worker was created while real timers ran. Warming up again under fake timers
  // creates no third one but starts its waiting time anew, now on the clock that the test
  // controls.
  await warmUp();
  vi.advanceTimersByTime(44_999);
  // The first worker ended with its export. The second is still running one millisecond before its
  // 45 seconds are over.
  expect(workers.map(({ isRunning }) => isRunning)).toEqual([false, true]);
  vi.advanceTimersByTime(1);
  vi.useRealTimers();
  expect(workers[1]!.isRunning).toBe(false);
});
