/*
 * Exercises the caches of media read in advance: how long an entry lasts, who may take it, and
 * which of several competing reads may store its result. Fetches are mocked and the clock is moved
 * by hand, while each test starts from a reset runtime.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { exportSourceKey } from './decoder-failure-marks';
import {
  findPreparedCameraSource,
  prepareVideoEncoderCameraSources,
  prepareVideoEncoderForSource,
  takePreparedSource,
} from './prepared-sources';
import { resetVideoEncoderRuntime } from './reset-runtime';

/**
 * The body is the URL itself, so the byte length tells which source was stored: 6 for 'blob:a', 11
 * for 'blob:second'.
 */
const fetchSource = vi.fn(async (url: string) => new Response(url));
const take = (url: string) => takePreparedSource(exportSourceKey(url, null))?.byteLength;

/** Delays the next fetch until the returned function is called. */
function holdNextFetch(): () => void {
  // Replaced only when the fetch is called, which is why a wrapper is returned below instead of
  // this initial function.
  let release = () => {};
  fetchSource.mockImplementationOnce((url) => new Promise((resolve) => (release = () => resolve(new Response(url)))));
  return () => release();
}

beforeEach(() => {
  // Only Date is faked, because freshness is measured with it; real timers keep running.
  vi.useFakeTimers({ toFake: ['Date'] });
  // Eight cores with unknown memory give the middle tier, the lowest one that prepares sources.
  vi.stubGlobal('navigator', { hardwareConcurrency: 8 });
  vi.stubGlobal('fetch', fetchSource.mockClear());
  resetVideoEncoderRuntime();
});
afterEach(() => void vi.useRealTimers());

test('a source is read once, serves one export, and only for five minutes', async () => {
  await Promise.all([prepareVideoEncoderForSource('blob:a', null), prepareVideoEncoderForSource('blob:a', null)]);
  // Exactly at the limit, the source is still fresh, so the next call fetches nothing. One
  // millisecond more makes it stale, as checked below.
  vi.advanceTimersByTime(300_000);
  await prepareVideoEncoderForSource('blob:a', null);
  await prepareVideoEncoderForSource('lumarek-file:///a', null);
  expect(fetchSource).toHaveBeenCalledOnce();
  expect([take('blob:a'), take('blob:a')]).toEqual([6, undefined]);

  await prepareVideoEncoderForSource('blob:a', null);
  vi.advanceTimersByTime(300_001);
  expect(take('blob:a')).toBeUndefined();
});

test('a read that was overtaken by another or by a reset keeps nothing', async () => {
  const releaseFirst = holdNextFetch();
  const first = prepareVideoEncoderForSource('blob:a', null);
  // Takes over the single slot while the first read is still held, so the first result must be
  // dropped when it arrives.
  await prepareVideoEncoderForSource('blob:second', null);
  releaseFirst();
  await first;
  expect(take('blob:second')).toBe(11);

  const releaseCamera = holdNextFetch();
  const camera = prepareVideoEncoderCameraSources(['blob:camera']);
  resetVideoEncoderRuntime();
  releaseCamera();
  await camera;
  expect(findPreparedCameraSource('blob:camera')).toBeNull();
});

test('a ninth camera source pushes the oldest out', async () => {
  const urls = Array.from({ length: 9 }, (_, index) => `blob:${index}`);
  // One after another, so that the order of insertion is known. The repeated URL must share a
  // single read, which keeps the count at nine.
  for (const url of urls) await prepareVideoEncoderCameraSources([url, url]);
  expect(fetchSource).toHaveBeenCalledTimes(9);
  expect(urls.filter(findPreparedCameraSource)).toEqual(urls.slice(1));
});
