/*
 * Pins the codec string around each limit: 3072 × 3840 has 192 · 240 = 46,080 macroblocks, above
 * 36,864, even at 30 frames.
 */
import { expect, test } from 'vitest';
import { getH264CodecString } from './encoder-config';

test.each([
  [1920, 1080, 30, 'avc1.42E028'],
  [1920, 1080, 60, 'avc1.42E02A'],
  [1920, 1088, 30, 'avc1.42E033'],
  [3840, 2160, 30, 'avc1.42E033'],
  [3840, 2160, 60, 'avc1.42E03C'],
  [3072, 3840, 30, 'avc1.42E03C'],
])('%i × %i at %i frames a second is encoded at a level that holds it', (width, height, fps, codec) => {
  expect(getH264CodecString(width, height, fps)).toBe(codec);
});
