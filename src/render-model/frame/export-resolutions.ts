import { EXPORT_RESOLUTIONS, type RecordingResolution } from '#contracts/application/preferences';
import type { Size } from '#contracts/base/geometry';
import type { ExportCompression } from '#contracts/export/export-scene';

/** Length of a video's longer side in pixels. */
export const EXPORT_RESOLUTION_WIDTHS: Record<RecordingResolution, number> = {
  '720p': 1280,
  '1080p': 1920,
  '1440p': 2560,
  '4k': 3840,
};

export const formatResolutionLabel = (resolution: RecordingResolution): string =>
  resolution === '4k' ? '4K' : resolution;

/** Bitrates in megabits per second at 30 frames per second. */
const bitrates: Record<RecordingResolution, Record<ExportCompression, number>> = {
  '720p': { minimal: 10, socials: 7, web: 5, share: 3 },
  '1080p': { minimal: 20, socials: 14, web: 10, share: 6 },
  '1440p': { minimal: 30, socials: 21, web: 15, share: 9 },
  '4k': { minimal: 56, socials: 39, web: 28, share: 17 },
};

const listResolutionsUpTo = (highest: RecordingResolution): RecordingResolution[] =>
  EXPORT_RESOLUTIONS.slice(0, EXPORT_RESOLUTIONS.indexOf(highest) + 1);

/** Returns the nearest resolution, and the smaller of two at the same distance. */
export const resolveExportResolutionForDimensions = (width: number, height: number): RecordingResolution => {
  const distanceTo = (resolution: RecordingResolution) =>
    Math.abs(Math.max(width, height) - EXPORT_RESOLUTION_WIDTHS[resolution]);
  return EXPORT_RESOLUTIONS.reduce((nearest, resolution) =>
    distanceTo(resolution) < distanceTo(nearest) ? resolution : nearest,
  );
};

/** Returns the resolutions for a source: up to the one nearest to its own size. */
export const getExportResolutionsForSourceDimensions = (
  dimensions?: Size | null,
  { maximumResolution }: { maximumResolution?: RecordingResolution | null | undefined } = {},
): RecordingResolution[] => {
  if (maximumResolution) return listResolutionsUpTo(maximumResolution);
  if (!dimensions || !(dimensions.width > 0 && dimensions.height > 0)) return [...EXPORT_RESOLUTIONS];
  return listResolutionsUpTo(resolveExportResolutionForDimensions(dimensions.width, dimensions.height));
};

export const getExportVideoBitrateMbps = (
  resolution: RecordingResolution,
  compression: ExportCompression,
  frameRate: number,
): number => Math.round((bitrates[resolution][compression] * Math.max(1, frameRate) * 100) / 30) / 100;
