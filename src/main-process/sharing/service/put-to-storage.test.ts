/*
 * Checks the stall detection of `putToStorage` with a fake request whose progress the test
 * controls.
 */
import { EventEmitter } from 'node:events';
import { afterEach, expect, test, vi } from 'vitest';
import { type OpenRequest, putToStorage } from './put-to-storage';

const MINUTE_MS = 60_000;

afterEach(() => void vi.useRealTimers());

test('an upload may take as long as it needs, and fails once no bytes flow', async () => {
  vi.useFakeTimers();
  let current = 0;
  const request = { end: vi.fn(), abort: vi.fn(), getUploadProgress: () => ({ current }) };
  const openRequest = (() => Object.assign(new EventEmitter(), request)) as unknown as OpenRequest;
  const { signal } = new AbortController();
  const upload = putToStorage('https://storage.example/part', Buffer.alloc(1), { openRequest, signal });
  // The upload is rejected while the clock advances, before the expectation below listens; without
  // this handler the rejection would count as unhandled.
  upload.catch(() => {});

  for (let minute = 0; minute < 60; minute++) {
    current += 1;
    await vi.advanceTimersByTimeAsync(MINUTE_MS);
  }
  expect(request.abort).not.toHaveBeenCalled();
  // The last check saw 60 bytes. The next one, two minutes later, sees 60 again and ends the
  // upload.
  await vi.advanceTimersByTimeAsync(5 * MINUTE_MS);
  await expect(upload).rejects.toThrow('The upload has stalled. Check your connection.');
  expect(request.abort).toHaveBeenCalledOnce();
});
