/*
 * Checks the choice of export resolutions for a source and the bitrates derived from them.
 */
import { expect, test } from 'vitest';
import {
  getExportResolutionsForSourceDimensions,
  getExportVideoBitrateMbps,
  resolveExportResolutionForDimensions,
} from './export-resolutions';

// The longer side decides, also for upright videos. A width of 1600 is 320 away from both 1280 and
// 1920, and such a tie goes to the smaller.
test.each([
  [1080, 1920, '1080p'],
  [1512, 982, '720p'],
  [2880, 1800, '1440p'],
  [5120, 2880, '4k'],
  [1600, 900, '720p'],
  [3200, 1800, '1440p'],
])('%i × %i is nearest to %s', (width, height, resolution) => {
  expect(resolveExportResolutionForDimensions(width, height)).toBe(resolution);
});

test('nothing is exported far above its own size', () => {
  expect(getExportResolutionsForSourceDimensions({ width: 2880, height: 1800 })).toEqual(['720p', '1080p', '1440p']);
  expect(getExportResolutionsForSourceDimensions({ width: 0, height: 1800 })).toHaveLength(4);
  expect(getExportResolutionsForSourceDimensions(null, { maximumResolution: '1080p' })).toEqual(['720p', '1080p']);
});

// Bitrates scale with the frame rate from their values at 30 fps: 17 × 25 / 30 gives 14.17. A rate
// of 0 counts as 1.
test.each([
  ['1080p', 'minimal', 60, 40],
  ['720p', 'share', 15, 1.5],
  ['4k', 'share', 25, 14.17],
  ['720p', 'socials', 0, 0.23],
] as const)('%s %s at %i fps takes %s Mbps', (resolution, compression, frameRate, mbps) => {
  expect(getExportVideoBitrateMbps(resolution, compression, frameRate)).toBe(mbps);
});
