import type { CropRegion } from '#contracts/base/geometry';

export const exportSourceKey = (source: string, crop: CropRegion | null): string =>
  `${source}::${crop ? [crop.x, crop.y, crop.width, crop.height].map((value) => value.toFixed(6)).join(':') : 'none'}`;

/** The keys of the sources that have proved unfit for the frame decoder. */
export const decoderFailureMarks = new Set<string>();
