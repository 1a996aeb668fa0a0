import { expect, test } from 'vitest';
import { createEditor } from '../../editor/editor';
import { readPreviewInputs } from '../preview-inputs';
import { findPictureStart } from './picture-starts';
import { atEndOf, atStartOf, getVideoTarget } from './preview-position';

const everyFrame = (fps: number) => Array.from({ length: 2 * fps }, (_, frame) => Math.round((1e6 * frame) / fps));
const EVEN = everyFrame(30);
/** Frames of a recording, of which a lighter copy shows each up to half a frame earlier or later. */
const UNEVEN = EVEN.map((timeUs, frame) => timeUs + [0, 12_000, -12_000][frame % 3]!);

test.each([
  ['the middle of a picture', 1.02, EVEN, EVEN, 1],
  ['its start', 1, EVEN, EVEN, 1],
  ['its start, rounded down', 0.9999, EVEN, EVEN, 1],
  ['a screen that stands still', 5, [0, 1_000_000], [0, 1_000_000], null],
  ['a video whose frames are unknown', 1, [], [], null],
  ['a copy that shows the picture early', 31.2 / 30, UNEVEN, EVEN, 31 / 30 + 0.012],
  ['a copy that shows the picture late', 32.2 / 30, UNEVEN, EVEN, 32 / 30 - 0.012],
  ['a copy that still shows the picture before', 31.9 / 30, UNEVEN, EVEN, 31 / 30 + 0.012],
  ['a copy that repeats a picture', 1.08, everyFrame(10), EVEN, 1],
  ['a copy whose frames are unknown', 1.02, EVEN, [], null],
])('the start of the picture at %s', (_, time, source, played, expected) => {
  expect(findPictureStart(time, source, played)).toEqual(expected && expect.closeTo(expected, 5));
});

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
