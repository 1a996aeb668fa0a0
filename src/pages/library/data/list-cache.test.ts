/*
 * Checks that ListCache shares a running request, expires its value and recovers from a failed
 * fetch. The second test changes the list while a read is still waiting for its answer.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { ListCache } from './list-cache';

afterEach(() => vi.useRealTimers());

test('a list is asked for once at a time, and again when it is old, forced or has failed', async () => {
  vi.useFakeTimers();
  let count = 0;
  const fetch = vi.fn(async () => [++count]);
  const cache = new ListCache(fetch);
  expect(await Promise.all([cache.read(), cache.read(true)])).toEqual([[1], [1]]);
  vi.advanceTimersByTime(14_999);
  expect(await cache.read()).toEqual([1]);
  vi.advanceTimersByTime(1);
  // The value expires exactly 15,000 ms after loading, since the expiry time must be greater than
  // now. The forced read then skips the fresh [2].
  expect([await cache.read(), await cache.read(true)]).toEqual([[2], [3]]);
  fetch.mockRejectedValueOnce(new Error('No list.'));
  await expect(cache.read(true)).rejects.toThrow('No list.');
  expect(await cache.read(true)).toEqual([4]);
});

test('an answer from before a deletion does not bring the item back', async () => {
  const answers = [['kept', 'deleted'], ['kept']];
  const cache = new ListCache(async () => answers.shift()!);
  const reading = cache.read();
  cache.prime(['kept']);
  expect(await reading).toEqual(['kept']);
});
