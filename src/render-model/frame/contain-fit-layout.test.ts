/*
 * Checks the placement of a picture inside the padding of its canvas.
 */
import { expect, test } from 'vitest';
import { computeContainFitLayout } from './contain-fit-layout';

const wide = { sourceWidth: 1600, sourceHeight: 900, canvasWidth: 1920, canvasHeight: 1080, padding: 60 } as const;
const corner = { videoScale: 50, horizontalAlignment: 'left', verticalAlignment: 'bottom' } as const;

// A padding of 60 leaves 1800 × 960, where a 16:9 picture is 1706.67 wide. Scale and alignment
// count only in custom mode: half of 960 is 480, and the bottom edge puts it at 60 + 960 - 480 =
// 540.
test.each([
  ['centred in its space', { ...wide, ...corner, aspectRatioMode: '16:9' }, [1706.67, 960, 106.67, 60]],
  ['scaled and pinned on a custom canvas', { ...wide, ...corner, aspectRatioMode: 'custom' }, [853.33, 480, 60, 540]],
  [
    'stretched over a last pixel',
    {
      sourceWidth: 1000,
      sourceHeight: 1001,
      canvasWidth: 1000,
      canvasHeight: 1000,
      padding: 0,
      aspectRatioMode: 'fit',
    },
    [1000, 1000, 0, 0],
  ],
] as const)('a picture is %s', (_, input, expected) => {
  const { drawWidth, drawHeight, videoX, videoY } = computeContainFitLayout(input);
  expect([drawWidth, drawHeight, videoX, videoY]).toEqual(expected.map((value) => expect.closeTo(value, 2)));
});
