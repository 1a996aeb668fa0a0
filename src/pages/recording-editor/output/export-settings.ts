import type { RecordingResolution } from '#contracts/application/preferences';
import type { ExportSettings } from '#contracts/export/export-scene';
import { formatResolutionLabel, getExportResolutionsForSourceDimensions } from '#render-model/frame/export-resolutions';
import { derive, getReferenceVideoDimensions } from '../document/derived';

export const DEFAULT_EXPORT_SETTINGS: ExportSettings = {
  format: 'mp4',
  frameRate: 30,
  resolution: '1080p',
  compression: 'minimal',
};

export const GIF_SETTINGS = { frameRate: 15, resolution: '720p' } as const;

export const listAvailableResolutions = derive(
  ['sourceDimensions', 'videoSegments', 'sourceVideoDimensions', 'recordingResolution'],
  (pieces) =>
    getExportResolutionsForSourceDimensions(getReferenceVideoDimensions(pieces), {
      maximumResolution: pieces.recordingResolution,
    }),
  (a, b) => a.length === b.length,
);

/**
 * Returns the settings that an export really uses. A GIF has a fixed size and frame rate, and a video is no larger than
 * its recording.
 */
export function resolveExportSettings(
  settings: ExportSettings,
  available: readonly RecordingResolution[],
): ExportSettings {
  if (settings.format === 'gif') return { ...settings, ...GIF_SETTINGS };
  return {
    ...settings,
    frameRate: settings.frameRate === GIF_SETTINGS.frameRate ? DEFAULT_EXPORT_SETTINGS.frameRate : settings.frameRate,
    resolution: available.includes(settings.resolution) ? settings.resolution : (available.at(-1) ?? '720p'),
  };
}

/** Width of every GIF, whatever its settings say. */
export const GIF_WIDTH_LABEL = '640px';

/** Returns the settings that the titles of the export dialogs show. */
export const describeExportSettings = ({ format, frameRate, resolution }: ExportSettings): string[] => [
  `${frameRate}FPS`,
  format === 'gif' ? GIF_WIDTH_LABEL : formatResolutionLabel(resolution),
];
