import type { CropRegion } from '#contracts/base/geometry';

export const exportSourceKey = (source: string, crop: CropRegion | null): string =>
  `${source}::${crop ? [crop.x, crop.y, crop.width, crop.height].map((value) => value.toFixed(6)).join(':') : 'none'}`;

/** Keys of videos that the frame decoder can't handle. */
export const decoderFailureMarks = new Set<string>();
