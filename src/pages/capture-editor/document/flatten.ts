import type { CaptureManifest, PngSize } from '#contracts/project/capture-manifest';
import { replaceLayers } from './layers';

/** Returns the resolution of the picture that is exported from a document. */
export function resolutionOfOutput({ pngDimensions, exportSettings }: CaptureManifest) {
  const { pixelsPerPoint = 1, isResolutionGuessed = false } = pngDimensions ?? {};
  return { pixelsPerPoint: exportSettings.scale * pixelsPerPoint, ...(isResolutionGuessed && { isResolutionGuessed }) };
}

/**
 * Resets the export scale to 1 after an exported picture has replaced the PNG. The picture is already enlarged, and the
 * next export would enlarge it again.
 */
export const resetExportScale = (document: CaptureManifest): CaptureManifest => ({
  ...document,
  exportSettings: { ...document.exportSettings, scale: 1 },
});

/** Returns the document after the finished picture has replaced the PNG. Resets the edits that the PNG now contains. */
export function flattenCaptureManifest(document: CaptureManifest, pngDimensions: PngSize): CaptureManifest {
  const { video, background } = document.settings;
  return {
    ...replaceLayers(document, () => []),
    pngDimensions,
    displayDimensions: null,
    sourceRevision: (document.sourceRevision ?? 0) + 1,
    settings: {
      video: {
        ...video,
        aspectRatio: 'fit',
        padding: 0,
        borderRadius: 0,
        balance: { enabled: false },
        inset: { ...video.inset, width: video.inset?.width ?? 0, enabled: false },
        stroke: { ...video.stroke, enabled: false },
        shadow: { ...video.shadow, enabled: false },
      },
      background,
    },
    nextShapeNumber: 1,
    cropRegion: null,
    cropRegionSource: null,
    canvasCropRegion: null,
  };
}
