import type { CaptureManifest, PngSize } from '#contracts/project/capture-manifest';
import { replaceLayers } from './layers';

/** Of the picture that is made of a document. */
export function resolutionOfOutput({ pngDimensions, exportSettings }: CaptureManifest) {
  const { pixelsPerPoint = 1, isResolutionGuessed = false } = pngDimensions ?? {};
  return { pixelsPerPoint: exportSettings.scale * pixelsPerPoint, ...(isResolutionGuessed && { isResolutionGuessed }) };
}

/**
 * For a document whose output at its own scale replaces the PNG. The picture is enlarged by then: at the same scale, the
 * next output would be larger again.
 */
export const goOnAtSingleScale = (document: CaptureManifest): CaptureManifest => ({
  ...document,
  exportSettings: { ...document.exportSettings, scale: 1 },
});

/** The document after its composed picture has replaced the PNG: whatever is now part of the pixels is switched off. */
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
