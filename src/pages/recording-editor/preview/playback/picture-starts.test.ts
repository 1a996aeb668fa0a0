/*
 * Checks the search for a picture's start against lists of frame times, and then which frame of a
 * proxy is sought on either side of a cut.
 */
import { expect, test } from 'vitest';
import { createEditor } from '../../editor/editor';
import { readPreviewInputs } from '../preview-inputs';
import { findPictureStart } from './picture-starts';
import { atEndOf, atStartOf, getVideoTarget } from './preview-position';

const EVEN = Array.from({ length: 60 }, (_, frame) => Math.round((1e6 * frame) / 30));
/** Frames of a recording, of which a lighter copy shows each up to half a frame earlier or later. */
const UNEVEN = EVEN.map((timeUs, frame) => timeUs + [0, 12_000, -12_000][frame % 3]!);

test.each([
  ['the middle of a picture', 1.02, EVEN, 1],
  ['its start', 1, EVEN, 1],
  ['its start, rounded down', 0.9999, EVEN, 1],
  ['a screen that stands still', 5, [0, 1_000_000], null],
  ['a video whose frames are unknown', 1, [], null],
  ['an uneven picture', 31.5 / 30, UNEVEN, 31 / 30 + 0.012],
])('the start of the picture at %s', (_, time, frames, expected) => {
  expect(findPictureStart(time, frames)).toEqual(expected && expect.closeTo(expected, 5));
});

// The three pictures cover the three offsets of `UNEVEN`. For picture 31 the cut is at 1.0453 s.
// The left target moves half a frame back to 1.0288 s, which is frame 30 of the copy, and the
// right one forward to 1.0622 s, which is frame 31.
test.each([30, 31, 32])('beside a cut at picture %i, a copy shows no picture that was cut away', (frame) => {
  const editor = createEditor();
  editor.setView({ proxyUrls: ['copy'] });
  const cut = UNEVEN[frame]! / 1e6;
  const [left, right] = [
    { id: 'left', startTime: 0, endTime: cut },
    { id: 'right', startTime: cut, endTime: 2 },
  ];
  const shown = [atEndOf(left!), atStartOf(right!)].map((position) => {
    const { time } = getVideoTarget(readPreviewInputs(editor.getState()), position);
    return EVEN.findLastIndex((timeUs) => timeUs <= time * 1e6);
  });
  expect(shown).toEqual([frame - 1, frame]);
});
