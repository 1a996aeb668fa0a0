/*
 * Checks the time limit of a worker request with fake timers and an event target that stands in
 * for the worker.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { askWorker } from './worker-link';

test('a worker may take any time while it reports progress, but not fall silent', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // Messages posted to this worker go nowhere; the test dispatches the replies itself.
  const worker = Object.assign(new EventTarget(), { postMessage() {} }) as unknown as Worker;
  const onProgress = vi.fn();
  const end = vi.fn();
  askWorker(worker, {
    message: { type: 'finalize' },
    transfer: [],
    answerType: 'done',
    timeout: { ms: 1000, message: 'Too slow.' },
    abortSignal: undefined,
    onProgress,
  }).catch(end);
  // Each report comes 900 ms after the last, within the limit of 1000 ms, though the total of 2700
  // ms is far beyond it.
  for (let framesProcessed = 1; framesProcessed <= 3; framesProcessed++) {
    await vi.advanceTimersByTimeAsync(900);
    worker.dispatchEvent(new MessageEvent('message', { data: { type: 'progress', framesProcessed } }));
  }
  expect([onProgress.mock.calls, end.mock.calls]).toEqual([[[1], [2], [3]], []]);
  await vi.advanceTimersByTimeAsync(1000);
  expect(end).toHaveBeenCalledWith(new Error('Too slow.'));
});
