import { expect, onTestFinished, test, vi } from 'vitest';
import { createFrameMoment, createFrameScene } from '#render-model/testing/frame-scene';
import { createRenderPlan } from '../plan/render-plan';
import { createStreamingWorkerSession } from '../sessions/streaming-worker-session';
import { createExportWorker, postToWorker } from '../sessions/worker-link';
import { countTo, drawGray, makeGrayVideoUrl, readGrayVideo } from '../testing/gray-video';
import { createSampleScene, createSampleSettings } from '../testing/sample-scene';
import type { RunJobMessage, StreamedFrame, WorkerInMessage, WorkerOutMessage, WorkerSetup } from './worker-protocol';

// Allows more time, because each worker loads its modules separately from the test server.
vi.setConfig({ testTimeout: 120_000 });

/**
 * 128 is the width of the canvas that these tests encode.
 */
const scene = createFrameScene(createSampleSettings(), 128 / 1920);
const SETUP: WorkerSetup = {
  ...scene,
  fps: 30,
  compression: 'minimal',
  imageOverlayBitmaps: [],
  wallpaperBitmap: null,
};

/**
 * Draws on a new canvas for every call, so each frame owns a bitmap that can be transferred or
 * closed without affecting another.
 */
const gray = (frame: number) => drawGray(frame).transferToImageBitmap();

const frameOf = (frameIndex: number, fields: Partial<StreamedFrame>): StreamedFrame => ({
  ...createFrameMoment(scene, frameIndex / 30),
  frameIndex,
  videoWidth: 64,
  videoHeight: 36,
  ...fields,
});

/**
 * Splits the video into two segments that meet at a whole frame: 7 frames give a cut at 3 / 30 =
 * 0.1 s. Only the second segment takes `sourceIndex`.
 */
function jobOf(sourceUrls: string[], frameCount: number, sourceIndex = 0): RunJobMessage {
  const size = { width: 128, height: 72 };
  const middle = Math.floor(frameCount / 2) / 30;
  const videoSegments = [
    { id: 'first', startTime: 0, endTime: middle },
    { id: 'second', startTime: middle, endTime: frameCount / 30, sourceIndex },
  ];
  const plan = createRenderPlan(createSampleScene(sourceUrls, { videoSegments }), size);
  // The spread plan gets its sizes replaced, so the job encodes 128 × 72 although the sample scene
  // asks for 720p.
  return {
    ...SETUP,
    type: 'run_job',
    plan: { ...plan, outputSize: size, encodedSize: size, layoutScale: SETUP.layoutScale },
    sourceUrls,
    ...{ cameraUrls: new Map(), cameraSegments: [], cameraSettingsById: {} },
  };
}

function startWorker() {
  const worker = createExportWorker();
  onTestFinished(() => worker.terminate());
  const messages: WorkerOutMessage[] = [];
  // Registered before the listeners of `ask`, so an answer is already in `messages` when its
  // promise resolves.
  worker.addEventListener('message', ({ data }) => messages.push(data));
  /** Sends a message to the export worker and resolves with the worker's final answer. */
  const ask = (message: WorkerInMessage, transfer: Transferable[] = []) =>
    new Promise<WorkerOutMessage>((resolve) => {
      // Answers aren't matched to questions: two pending calls would both resolve with the first
      // answer, so a test awaits one before it asks again. Progress and acknowledgement messages
      // don't count as answers, so a frame that is accepted would leave the promise pending.
      worker.addEventListener('message', ({ data }) => /init_ack|done|error/.test(data.type) && resolve(data));
      postToWorker(worker, message, transfer);
    });
  function init(width: number, height: number, performanceTuning = {}) {
    const canvas = new OffscreenCanvas(width, height);
    return ask({ ...SETUP, type: 'init', canvas, performanceTuning }, [canvas]);
  }
  return { worker, messages, ask, init };
}

const refusal = (message: string) => ({ type: 'error', message });

test('a warmed-up worker streams two files: new, kept and finished pictures', async () => {
  const { worker, messages, init } = startWorker();
  // A side below 16 pixels loads the setup without opening a file. The second `init` replaces that
  // setup and opens the file that the frames go to.
  await init(2, 2);
  await init(128, 72, { frameAckBatchSize: 2 });
  const session = createStreamingWorkerSession(worker);
  const frames = [
    { bitmap: gray(3) },
    { reusePreviousBitmap: true },
    { bitmap: gray(9), precomposited: true },
    { reusePreviousBitmap: true },
    { bitmap: gray(5) },
  ];
  // Posts all frames without waiting for each acknowledgement, so the worker has to keep them in
  // order itself.
  await Promise.all(frames.map((fields, index) => session.postFrame(frameOf(index, fields))));
  const { bytes, stats } = await session.finalize();
  // The fourth frame shows 3 and not 9, because a precomposited picture doesn't replace the one
  // kept for reuse.
  expect(await readGrayVideo(bytes, 0.2, 0.2)).toEqual([3, 3, 9, 3, 5]);
  expect(stats.framesProcessed).toBe(5);
  const batches = messages.flatMap((message) => (message.type === 'frame_ack_batch' ? [message.frameIndices] : []));
  expect(batches.flat()).toEqual(countTo(5));
  expect(Math.max(...batches.map(({ length }) => length))).toBeLessThanOrEqual(2);

  await session.beginSegment();
  // Finishing the first file dropped the kept picture, so a new file can't start by reusing it.
  // The refusal leaves the file open, and index 0 can be sent again.
  await expect(session.postFrame(frameOf(0, { reusePreviousBitmap: true }))).rejects.toThrow('Missing cached source');
  await session.postFrame(frameOf(0, { bitmap: gray(7) }));
  expect(await readGrayVideo((await session.finalize()).bytes)).toEqual([7]);
});

test('messages out of their order are refused, and the worker goes on', async () => {
  const { ask, init } = startWorker();
  const frame = (fields: Partial<StreamedFrame>) => ask({ ...frameOf(0, fields), type: 'frame' });
  expect(await frame({ bitmap: gray(0) })).toEqual(refusal('Worker not initialized'));
  expect(await ask({ type: 'begin_segment' })).toEqual(refusal('Worker not initialized'));
  expect(await init(128, 72)).toEqual({ type: 'init_ack' });
  expect(await frame({})).toEqual(refusal('Missing frame bitmap'));
  expect(await frame({ precomposited: true })).toEqual(refusal('Missing precomposited frame bitmap'));
  // Unlike the refusals before it, this one is thrown inside the worker, which then discards the
  // open file. That is why `finalize` finds nothing afterwards and the next `begin_segment`
  // succeeds.
  expect(await ask({ type: 'begin_segment' })).toEqual(refusal('Worker streaming encoder is already active.'));
  expect(await ask({ type: 'finalize' })).toEqual(refusal('Nothing to finalize'));
  expect(await ask({ type: 'begin_segment' })).toEqual({ type: 'init_ack' });
});

test('a session refuses a frame that already waits, and fails what waits at an abort or its end', async () => {
  // Simulates an export worker that never answers.
  const worker = Object.assign(new EventTarget(), { postMessage() {} }) as unknown as Worker;
  const run = new AbortController();
  // Only the first session gets the signal. The other one ends through `dispose`.
  const [aborted, disposed] = [createStreamingWorkerSession(worker, run.signal), createStreamingWorkerSession(worker)];
  // Catches at once and turns each error into text, so that the later rejections are handled and
  // can be compared by name and message.
  const waiting = [aborted, disposed].map((session) =>
    session.postFrame(frameOf(4, { bitmap: gray(0) })).catch(String),
  );
  const bitmap = gray(0);
  await expect(disposed.postFrame(frameOf(4, { bitmap }))).rejects.toThrow(
    'Duplicate worker frame index ack request: 4',
  );
  // A closed bitmap has no width. The simulated worker transfers nothing, so this shows that the
  // session closes the bitmap it refuses.
  expect(bitmap.width).toBe(0);
  await expect(disposed.beginSegment()).rejects.toThrow('frame acknowledgements are still pending');
  run.abort();
  disposed.dispose();
  expect(await Promise.all(waiting)).toEqual([
    'AbortError: The operation was aborted.',
    'Error: Streaming export worker session disposed.',
  ]);
});

test('a whole job reports every third frame, and takes the first source for an index without one', async () => {
  const { ask, messages } = startWorker();
  // Index 5 has no entry in a list of one source. The numbers 0 to 6 in the result show that the
  // second segment went on in the first source.
  const done = await ask(jobOf([await makeGrayVideoUrl(10)], 7, 5));
  expect(done.type === 'done' && (await readGrayVideo(done.bytes))).toEqual(countTo(7));
  // Leaves out the final `done`. The 7 is no multiple of three, but the last frame is reported
  // too.
  expect(messages.slice(0, -1)).toEqual([3, 6, 7].map((framesProcessed) => ({ type: 'progress', framesProcessed })));
});

test('a whole job fails with a source that it can’t decode, and ends at a cancel', async () => {
  const { worker, ask, messages } = startWorker();
  const source = await makeGrayVideoUrl(30);
  const broken = URL.createObjectURL(new Blob(['no video at all']));
  expect(await ask(jobOf([source, broken], 2, 1))).toEqual(
    refusal('Worker VideoDecoder source is unavailable for this file.'),
  );

  // Long enough to be still running when the cancel arrives.
  const end = ask(jobOf([source], 50_000));
  // The last message is still the error of the failed job, so this waits until the new job has
  // really started and can be cancelled.
  await expect.poll(() => messages.at(-1)!.type).toBe('progress');
  postToWorker(worker, { type: 'cancel_job' });
  expect(await end).toEqual(refusal('__export_aborted__'));
});
