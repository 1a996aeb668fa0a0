/*
 * Drives `TranscriptJobs` with fake worker processes and a fake clock. Each test plays the
 * worker's part itself: it starts a job, lets the worker answer, stay silent or exit, and then
 * compares the job's outcome with the orders, kills and holds that were recorded. The clock has to
 * be moved by hand, because both the idle time and the delay before a kill are timers.
 */
import { EventEmitter } from 'node:events';
import type { UtilityProcess } from 'electron';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { TranscriptJobs } from './transcript-jobs';
import type { WorkerMessage, WorkerOrder } from './worker-protocol';

class Worker extends EventEmitter {
  orders: string[] = [];
  isKilled = false;
  postMessage = ({ type }: WorkerOrder) => this.orders.push(type);
  say = (message: WorkerMessage) => this.emit('message', message);
  kill() {
    this.isKilled = true;
    // The exit follows in a microtask, after `kill` has returned, so a test can still slip in a
    // message between the two.
    queueMicrotask(() => this.emit('exit', 15));
    return true;
  }
}

const RESULT: WorkerMessage = { type: 'result', data: new TextEncoder().encode('{}') };

/**
 * `queueIsFree` is what a job waits for before it takes a worker if the model is installed. A
 * promise that never settles keeps the job at that point.
 */
function setUp(queueIsFree = Promise.resolve()) {
  const workers: Worker[] = [];
  const state = { isInstalled: true, isHeld: false, cleanUps: 0 };
  const jobs = new TranscriptJobs({
    // `push` returns the new length, so one less is the index of the worker just added.
    startWorker: () => workers[workers.push(new Worker()) - 1] as unknown as UtilityProcess,
    isModelInstalled: () => state.isInstalled,
    cleanUpAfterWorker: async () => void state.cleanUps++,
    derivedMedia: {
      beginUserTranscription() {
        state.isHeld = true;
        return queueIsFree;
      },
      endUserTranscription() {
        state.isHeld = false;
      },
    },
  });
  /** Starts a transcription, and resolves once it has to wait, for instance for its worker. */
  async function start(signal = new AbortController().signal) {
    // Turns success and failure alike into a text, so a job that fails before the test looks at it
    // causes no unhandled rejection.
    const outcome = jobs.generate({ getWavPaths: async () => ['/a.wav'], onProgress() {}, signal }).then(
      () => 'done',
      ({ message }) => message,
    );
    // Advancing by nothing leaves the clock alone but lets the pending promise steps run.
    await vi.advanceTimersByTimeAsync(0);
    return { outcome, worker: workers.at(-1)! };
  }
  return { jobs, workers, state, start };
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('one worker serves one job at a time, until it has been idle for five minutes', async () => {
  const { workers, start } = setUp();
  // The first two waits end a second before the limit of 300 seconds. Together they exceed it, so
  // the worker survives only if each job restarts the idle time. The third wait reaches the limit.
  for (const idleMs of [299_000, 299_000, 300_000]) {
    const { outcome, worker } = await start();
    expect(await (await start()).outcome).toBe('Transcript generation is already in progress');
    worker.say(RESULT);
    expect(await outcome).toBe('done');
    // The array must also match in length, which shows that the refused job started no second
    // worker.
    expect(workers).toMatchObject([{ isKilled: false }]);
    await vi.advanceTimersByTimeAsync(idleMs);
  }
  await start();
  expect(workers).toMatchObject([{ isKilled: true }, { orders: ['run'] }]);
});

test('waveforms wait only once a downloaded model is unpacked', async () => {
  const { state, start } = setUp();
  state.isInstalled = false;
  const { outcome, worker } = await start();
  const isHeldAt = (phase: 'downloading_model' | 'unpacking_model') => {
    worker.say({ type: 'progress', progress: { phase } });
    return state.isHeld;
  };
  // The download leaves waveforms running, and unpacking is the first phase that holds them.
  expect([isHeldAt('downloading_model'), isHeldAt('unpacking_model')]).toEqual([false, true]);
  worker.say(RESULT);
  expect([await outcome, state.isHeld]).toEqual(['done', false]);
});

test.each(['a cancel', 'the end of its page'])('%s stops a job that still waits for other work', async (cause) => {
  // The wait for other work never ends here, so only the abort can bring the job to its end. No
  // worker has been started by then.
  const { jobs, workers, state, start } = setUp(new Promise(() => {}));
  const page = new AbortController();
  const { outcome } = await start(page.signal);
  if (cause === 'a cancel') await jobs.cancelActiveTranscriptJob();
  else page.abort();
  expect(await outcome).toBe('cancelled');
  expect([workers, state.isHeld]).toEqual([[], false]);
});

test('a worker that obeys a cancel is kept; one that is busy is ended, and its late answer ignored', async () => {
  const { jobs, workers, state, start } = setUp();
  const first = await start();
  // Not awaited, because it resolves only when the job has ended, and that takes the worker's
  // answer on the next line.
  void jobs.cancelActiveTranscriptJob();
  first.worker.say({ type: 'error', error: 'The operation was aborted', cancelled: true });
  expect(await first.outcome).toBe('cancelled');

  const second = await start();
  const cancelled = jobs.cancelActiveTranscriptJob();
  // Reaches the delay after which a silent worker is killed. The synchronous call leaves its exit
  // pending, so the result below arrives from a worker that is already dying and must not park it
  // as idle.
  vi.advanceTimersByTime(300);
  second.worker.say(RESULT);
  await cancelled;
  expect(await second.outcome).toBe('cancelled');
  await start();
  // The first worker got both jobs, since it answered the first cancel in time. The third job
  // needed a new one.
  expect(workers).toMatchObject([{ orders: ['run', 'cancel', 'run', 'cancel'], isKilled: true }, { orders: ['run'] }]);
  expect(state.cleanUps).toBe(1);
});

// A worker that dies after `true` without a following `false` was still loading the model, so the
// model is blamed. Otherwise the exit code is told.
test.each([
  [[true], /^Parakeet model failed to load/],
  [[true, false], /^Transcript worker exited with code 6$/],
])('the death of a worker after the loading states %j is told as %s', async (states, message) => {
  const { state, start } = setUp();
  const { outcome, worker } = await start();
  for (const isLoading of states) worker.say({ type: 'loading', isLoading });
  worker.emit('exit', 6);
  expect(await outcome).toMatch(message);
  expect(state.isHeld).toBe(false);
});
