/*
 * Tests how long thumbnail URLs live and when refused downloads are repeated. The first test
 * counts revoked URLs after many releases, and the second records the fake time of each request.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { failed, succeeded } from '#shared/sharing/testing/sample-shares.ts';
import { ShareThumbnails } from './share-thumbnails';

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('pictures in view keep their URL, and so do the last 24 that were', async () => {
  const bridge = installFakePageBridge({
    libraryGetThumbnail: () => succeeded({ contentType: 'image/jpeg', data: new Uint8Array(1) } as const),
  });
  const revoke = vi.spyOn(URL, 'revokeObjectURL');
  const thumbnails = new ShareThumbnails();
  const inDetails = thumbnails.acquire('0', 'first');
  const inRows = Array.from({ length: 30 }, (_, index) => thumbnails.acquire(`${index}`, 'first'));
  const urls = await Promise.all(inRows.map(({ url }) => url));
  for (const { release } of inRows) release();

  // Thumbnail 0 is still held by `inDetails`, which leaves 29 idle ones. Only 24 may stay, so the
  // five released first, 1 to 5, lose their URLs.
  expect(revoke.mock.calls.flat()).toEqual(urls.slice(1, 6));
  expect([await inDetails.url, await thumbnails.acquire('6', 'first').url]).toEqual([urls[0], urls[6]]);
  expect(bridge.callsOf('libraryGetThumbnail')).toHaveLength(30);
});

test.each([
  ['NETWORK_ERROR', [0, 500, 2500]],
  ['RATE_LIMITED', [0, 60_000]],
  ['NOT_FOUND', [0]],
])('a thumbnail refused with %s is asked for at %j ms, and afresh when it is next shown', async (code, expectedMs) => {
  vi.useFakeTimers({ now: 0 });
  const askedAtMs: number[] = [];
  installFakePageBridge({
    libraryGetThumbnail() {
      askedAtMs.push(Date.now());
      return failed(code);
    },
  });
  const thumbnails = new ShareThumbnails();
  const { url } = thumbnails.acquire('a', 'first');
  // Runs the retry delays too: with NETWORK_ERROR, 500 ms and then 2000 ms more give requests at
  // 0, 500 and 2500.
  await vi.runAllTimersAsync();
  expect([await url, askedAtMs]).toEqual([null, expectedMs]);
  // The failed entry has left the cache, so this starts a new download, whose first request is
  // sent before `acquire` returns.
  thumbnails.acquire('a', 'first');
  expect(askedAtMs).toHaveLength(expectedMs.length + 1);
});
