/*
 * Starts a module worker, waits for its first message or error, and compares the answer with fixed
 * numbers; the worker is terminated either way.
 */
import { expect, test } from 'vitest';

test('the render model draws in a worker', async () => {
  const worker = new Worker(new URL('./testing/drawing.worker.ts', import.meta.url), { type: 'module' });
  const answer = await new Promise((resolve, reject) => {
    worker.onmessage = ({ data }) => resolve(data);
    worker.onerror = ({ message }) => reject(new Error(message));
  }).finally(() => worker.terminate());
  expect(answer).toEqual([11, 11, 13, 255]);
});
