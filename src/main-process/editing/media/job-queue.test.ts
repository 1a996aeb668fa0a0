/*
 * Tests the queue with jobs that run until `endRun` ends them, so that a test can cancel or hold
 * one while it runs. `runs` records the started jobs in order, and a promise that resolves to `run
 * 2` shows that the second start produced the answer.
 */
import { setImmediate as settle } from 'node:timers/promises';
import { beforeEach, expect, test, vi } from 'vitest';
import { DerivedMediaQueue } from './job-queue';

vi.mock('../../shell/diagnostics/local-diagnostics');

let queue: DerivedMediaQueue;
let runs: { requestId: string; signal: AbortSignal; end: () => void }[];

/** Requests a job that, like those of the real media helper, doesn't end immediately when aborted. */
const request = (requestId: string, kind: 'waveform' | 'proxy', senderId = 1) =>
  queue
    .enqueue({ requestId, senderId }, kind, async (signal) => {
      const run = await new Promise<number>((resolve) => {
        const count = runs.push({ requestId, signal, end: () => resolve(count) });
      });
      signal.throwIfAborted();
      return `run ${run}`;
    })
    .catch(({ message }) => message);

async function endRun(): Promise<void> {
  runs.at(-1)!.end();
  // Lets the promises of the queue finish, so that the next job has started before the test goes
  // on.
  await settle();
}
const started = () => runs.map(({ requestId }) => requestId);

beforeEach(() => {
  queue = new DerivedMediaQueue();
  runs = [];
});

test('one job runs at a time, and a waveform goes before the proxies that wait', async () => {
  for (const requestId of ['a', 'b', 'c']) void request(requestId, 'proxy');
  void request('sound', 'waveform');
  // The id is still waiting for page 1, so page 2 can't use it either.
  expect(await request('b', 'waveform', 2)).toBe('Derived-media requestId must be unique.');
  expect(started()).toEqual(['a']);
  for (let count = 0; count < 4; count++) await endRun();
  expect(started()).toEqual(['a', 'sound', 'b', 'c']);
  expect(queue.jobCount).toBe(0);
});

test('a page cancels its own jobs only', async () => {
  const answers = Promise.all([request('a', 'proxy'), request('b', 'proxy'), request('c', 'proxy', 2)]);
  expect(queue.cancel(2, 'a')).toBe(false);
  queue.cancel(1);
  // The aborted job `a` still blocks `c` until it ends here.
  await endRun();
  await endRun();
  expect(await answers).toEqual(['cancelled', 'cancelled', 'run 2']);
});

test.each([
  ['begins again afterwards', false, 'run 2'],
  ['stays cancelled if it was called off before it ended', true, 'cancelled'],
])('a proxy that makes way for a transcription %s', async (_, isCancelled, expected) => {
  const answer = request('a', 'proxy');
  const holding = queue.hold();
  expect(runs[0]!.signal.aborted).toBe(true);
  if (isCancelled) queue.cancel(1, 'a');
  await endRun();
  await holding;
  // The job waits again or is gone, but nothing may start while the queue is held.
  expect(started()).toEqual(['a']);
  queue.release();
  // If the job was cancelled, this ends its first run again, which has no effect.
  await endRun();
  expect(await answer).toBe(expected);
});
