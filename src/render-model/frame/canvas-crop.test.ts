/*
 * Checks how canvas sizes are derived from aspect ratios and how fractional crops become pixels,
 * snapped fractions and centres, mostly at the edges of the canvas.
 */
import { expect, test } from 'vitest';
import {
  getCanvasCropCenter,
  getCanvasReferenceDimensions,
  resolveCanvasCropRect,
  resolvePixelCropRect,
  snapCropRegionToPixels,
} from './canvas-crop';

const crop = (x: number, y: number, width: number, height: number) => ({ x, y, width, height });
const custom = { customCanvasWidth: 1280, customCanvasHeight: 0 };

// A 9:16 canvas is limited by its height: 1080 × 9 / 16 = 607.5, rounded to 608. The custom height
// of 0 is raised to 1.
test.each([
  ['16:10', undefined, 1728, 1080],
  ['9:16', undefined, 608, 1080],
  ['fit', { width: 2880, height: 1800 }, 1728, 1080],
  ['fit', { width: 3440, height: 1440 }, 1920, 804],
  ['fit', undefined, 1920, 1080],
  ['custom', undefined, 1280, 1],
] as const)('the reference canvas of "%s" for %o is %d x %d', (aspectRatio, source, width, height) => {
  expect(getCanvasReferenceDimensions({ ...custom, aspectRatio }, source)).toEqual({ width, height });
});

// The two results differ where even sides matter: half of 1001 rounds to 501 for a picture but
// drops to 500 for a canvas. A crop without width is null for a picture, yet two pixels wide on a
// canvas.
test.each([
  ['inside', crop(0.25, 0.25, 0.5, 0.5), 1001, crop(250, 250, 501, 501), crop(250, 250, 500, 500)],
  ['across the far edge', crop(0.9, 0, 0.5, 1), 100, crop(90, 0, 10, 100), crop(90, 0, 10, 100)],
  ['at the far edge', crop(1, 0, 1, 1), 100, crop(99, 0, 1, 100), crop(98, 0, 2, 100)],
  ['of a single pixel', crop(0, 0, 1, 1), 1, crop(0, 0, 1, 1), crop(0, 0, 1, 1)],
  ['without width', crop(0.5, 0, 0, 1), 100, null, crop(50, 0, 2, 100)],
  ['with damaged values', crop(Number.NaN, 0, 1, 1), 100, null, null],
])('a crop %s, of a picture and of a video canvas', (_, region, side, ofPicture, ofCanvas) => {
  expect(resolvePixelCropRect(region, side, side)).toEqual(ofPicture);
  expect(resolveCanvasCropRect(region, side, side)).toEqual(ofCanvas);
});

// The crop without area must come back as the same object, hence toBe.
test('snapping moves edges to whole pixels and leaves an empty crop alone', () => {
  const empty = crop(0.3, 0.3, 0, 1);
  expect(snapCropRegionToPixels(crop(0.3333, 0, 0.5, 1), 3, 3)).toEqual(crop(1 / 3, 0, 2 / 3, 1));
  expect(snapCropRegionToPixels(empty, 3, 3)).toBe(empty);
});

// A crop that starts at 1 has no width left inside, so the middle of the canvas is expected.
test('the centre of a crop lies inside the canvas', () => {
  expect(getCanvasCropCenter(crop(0.5, -1, 2, 1))).toEqual({ x: 0.75, y: 0.5 });
  expect(getCanvasCropCenter(crop(1, 0, 1, 1))).toEqual({ x: 0.5, y: 0.5 });
});
