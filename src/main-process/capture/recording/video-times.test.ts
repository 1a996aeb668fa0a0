/*
 * Tests how the start of a video is found from its frame times and the times at which a page saw
 * frames. The made-up times are shifted by a known start, which the search must find again to
 * within half a millisecond.
 */
import { expect, test } from 'vitest';
import { findVideoStart } from './video-times';

const evenly = Array.from({ length: 200 }, (_, index) => index * 40);
/**
 * Adds 0 to 7.8 ms in a pattern that repeats every seven frames: frame 6 is at 247.8 ms, frame 7
 * at 280 ms and frame 8 at 321.3 ms.
 */
const unevenly = evenly.map((time, index) => time + (index % 7) * 1.3);

test.each([
  ['every picture', unevenly, unevenly],
  ['only later pictures', unevenly, unevenly.slice(9)],
  ['pictures that were not recorded', unevenly.filter((_, index) => index < 3 || index > 12), unevenly],
  ['the first pictures before a pause', [...unevenly.slice(0, 12), 500, 541], unevenly.slice(0, 12)],
  [
    'the few first pictures of a slow encoder, and a rhythm that comes again',
    unevenly.slice(0, 4),
    unevenly.slice(2, 60),
  ],
  ['a camera without any unevenness', evenly, evenly.slice(5)],
])('a video begins where its times fit %s', (_case, videoTimes, seen) => {
  const takenAtEpochMs = seen.map((time) => 1_700_000_000_020 + time);
  const start = findVideoStart(videoTimes, { startedAtEpochMs: 1_700_000_000_000, takenAtEpochMs });
  expect(start).toBeCloseTo(1_700_000_000_020, 0);
});

test.each([
  ['just then, by a camera whose next pictures were seen', 1, unevenly, unevenly.slice(2)],
  ['long before, by a camera whose later pictures were seen', 90, unevenly, unevenly.slice(4)],
  ['long before, as its page has seen', 90, evenly, evenly],
])('a video begins with a picture on its way to the recorder: taken %s', (_case, deliveryMs, videoTimes, seen) => {
  const takenAtEpochMs = seen.map((time) => 1_700_000_000_020 + time);
  // Here the recorder starts after the first frame was taken, so the right answer lies before the
  // recorder's start. With even times, the number of matches decides: 200 at the true start, but
  // 199 one frame earlier.
  const start = findVideoStart(videoTimes, { startedAtEpochMs: 1_700_000_000_020 + deliveryMs, takenAtEpochMs });
  expect(start).toBeCloseTo(1_700_000_000_020, 0);
});

test('a video that nobody has watched begins with its recorder', () => {
  expect(findVideoStart(unevenly, { startedAtEpochMs: 5000, takenAtEpochMs: [] })).toBe(5000);
});
