/*
 * Checks the displayed size and the pixel size of the preview canvas for a 1920 × 1080 composition
 * in square rooms.
 */
import { expect, test } from 'vitest';
import { computePreviewBackingSize } from './backing-size';

// In the first row the width decides: 1000 / 1920 × 1080 = 562.5, shown as 563. Density 2 gives
// 1125 pixels, made even as 1126.
test.each([
  ['fits the room at the density of the display', 1000, 2, 'capped', [1000, 563, 2000, 1126]],
  ['has a pixel for each CSS pixel in a zoomed-out page', 1000, 0.8, 'capped', [1000, 563, 1000, 564]],
  ['is never enlarged, and is capped', 3000, 2, 'capped', [1920, 1080, 2560, 1440]],
  ['may be uncapped', 3000, 2, 'uncapped', [1920, 1080, 3840, 2160]],
] as const)('the canvas %s', (_, side, pixelRatio, mode, expected) => {
  const size = computePreviewBackingSize(
    { width: 1920, height: 1080 },
    { width: side, height: side },
    mode,
    pixelRatio,
  );
  expect([size.cssWidth, size.cssHeight, size.backingWidth, size.backingHeight]).toEqual(expected);
});
