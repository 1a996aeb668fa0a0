/*
 * Checks which stalled elements are told as lost, with plain event targets of fixed state whose
 * object URLs are partly revoked.
 */
import { expect, test, vi } from 'vitest';
import { watchForLostVideos } from './lost-videos';
import type { PreviewMedia } from './media-element';

function createElement(isThere: boolean, state: Partial<PreviewMedia>) {
  const src = URL.createObjectURL(new Blob(['video']));
  if (!isThere) URL.revokeObjectURL(src);
  return Object.assign(new EventTarget(), {
    src,
    seeking: false,
    readyState: 4,
    error: null,
    ...state,
  }) as PreviewMedia;
}

test('a video is told as lost when its element waits for a file that is gone', async () => {
  const slow = createElement(true, { seeking: true });
  const playingFromMemory = createElement(false, {});
  const neverEndsItsSeek = createElement(false, { seeking: true });
  const outOfData = createElement(false, { readyState: 2 });
  const elements = [slow, playingFromMemory, neverEndsItsSeek, outOfData];
  const onLost = vi.fn();
  // All four elements get the same event, so the outcome depends on state and file alone: `slow`
  // can still read its file, and `playingFromMemory` neither seeks nor lacks data. The check
  // follows 500 ms after the event, hence the polling.
  watchForLostVideos(elements, onLost, new AbortController().signal);
  for (const element of elements) element.dispatchEvent(new Event('waiting'));
  await expect.poll(() => onLost.mock.calls.flat()).toEqual([neverEndsItsSeek.src, outOfData.src]);
});
