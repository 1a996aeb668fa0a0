/*
 * Chooses the source size that a fitted canvas is measured against, and applies a crop to such a
 * size.
 */
import type { CropRegion, Size } from '#contracts/base/geometry';
import type { VideoSegment } from '#contracts/project/video-segment';
import { clamp } from '../base/numbers';
import { getSegmentSourceIndex } from '../timeline/segment-sources';

/**
 * A missing side becomes NaN, which fails the comparison with 0 just as a side rounded to 0 does.
 */
const toWholePixels = (size: Size | null | undefined): Size | null => {
  const width = Math.round(size?.width ?? Number.NaN);
  const height = Math.round(size?.height ?? Number.NaN);
  return width > 0 && height > 0 && Number.isFinite(width * height) ? { width, height } : null;
};

/** Returns the size from which a canvas that fits its video is calculated: that of the largest source in use. */
export const resolveCanvasReferenceDimensions = (
  sourceSizes: readonly (Size | null | undefined)[],
  segments: readonly VideoSegment[],
): Size | null => {
  const fallback = toWholePixels(sourceSizes[0]);
  const used = new Set(
    segments
      .filter(({ sourceIndex }) => !(sourceIndex && sourceIndex < 0))
      .map((segment) => getSegmentSourceIndex(segment))
      .filter((index) => index < sourceSizes.length),
  );
  let largest: Size | null = null;
  // In ascending order and with a strict comparison below, the source with the lowest index wins
  // among equal areas, whatever the order of the segments.
  for (const index of [...used].sort((a, b) => a - b)) {
    const size = toWholePixels(sourceSizes[index]);
    // The largest can't be determined while the size of a used source is unknown, so the first
    // source decides.
    if (!size) return fallback;
    if (!largest || size.width * size.height > largest.width * largest.height) largest = size;
  }
  return largest ?? fallback;
};

export const applyCropToCanvasReferenceDimensions = (
  size: Size | null | undefined,
  crop: CropRegion | null | undefined,
): Size | null => {
  const whole = toWholePixels(size);
  if (!whole || !crop) return whole;
  // The result isn't rounded, and the lower limit keeps both sides above 0.
  return {
    width: whole.width * clamp(crop.width, 0.0001, 1),
    height: whole.height * clamp(crop.height, 0.0001, 1),
  };
};
