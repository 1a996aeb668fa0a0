import type { Size } from '#contracts/base/geometry';
import { messageOf } from '#contracts/base/message-of';
import type { ExportScene } from '#contracts/export/export-scene';
import type { VideoSegment } from '#contracts/project/video-segment';
import { resolveExportOutputSize } from '#export-engine/plan/output-size';
import { createManagedObjectUrl } from '#page-services/media/managed-object-urls';
import { resolveCanvasCropRect } from '#render-model/frame/canvas-crop';
import { applyCropToCanvasReferenceDimensions } from '#render-model/frame/canvas-reference';
import { getSegmentSourceIndex } from '#render-model/timeline/segment-sources';
import { hasActiveWallpaperEffects } from '#render-model/wallpaper/wallpaper-effects';
import { renderWallpaperBackgroundToBlob } from '#render-model/wallpaper/wallpaper-rasters';
import { getBackgroundPictureUrl } from '#render-model/wallpaper/wallpapers';

/** The project as the editor passes it to an export or a share. */
export type ExportInput = Omit<ExportScene, 'architectureVersion' | 'backgroundRasterUrl'>;

const UNKNOWN_SOURCE_SIZE: Size = { width: 1920, height: 1080 };

/** Replaces the URL of each video by its file path, if that is known. */
export function buildExportScene(input: ExportInput): ExportScene {
  const sources = input.videoSources.length > 0 ? input.videoSources : [input.videoSrc].filter(Boolean);
  const videoSources = sources.map((source, index) => input.videoSourcePaths[index] || source);
  return {
    ...input,
    videoSources,
    videoSrc: videoSources[0] ?? input.videoSrc,
    architectureVersion: 'desktop-runner-v1',
  };
}

/** Returns the size of the largest video file after the crop. */
export const getCroppedReferenceSize = ({
  canvasReferenceDimensions,
  sourceVideoDimensions,
  cropRegion,
}: ExportInput): Size =>
  applyCropToCanvasReferenceDimensions(
    canvasReferenceDimensions ?? sourceVideoDimensions ?? UNKNOWN_SOURCE_SIZE,
    cropRegion,
  ) ?? UNKNOWN_SOURCE_SIZE;

/**
 * Returns the size of a segment's video after the crop, or that of the largest video if the segment's isn't measured.
 */
export const getCroppedSegmentSize = (scene: ExportScene, segment: VideoSegment): Size =>
  applyCropToCanvasReferenceDimensions(scene.sourceDimensions?.[getSegmentSourceIndex(segment)], scene.cropRegion) ??
  getCroppedReferenceSize(scene);

/** Returns the size of the finished video after the canvas crop. */
export function getFinishedVideoSize(scene: ExportScene): Size {
  const { settings, exportSettings, canvasCropRegion } = scene;
  const canvas = resolveExportOutputSize(settings.video, exportSettings.resolution, getCroppedReferenceSize(scene));
  const crop = resolveCanvasCropRect(canvasCropRegion, canvas.width, canvas.height);
  return crop ? { width: crop.width, height: crop.height } : canvas;
}

/** Draws a wallpaper with effects into one image, which the export engines use. The caller must revoke `blobUrl`. */
export async function prepareWallpaperEffectsRaster(
  scene: ExportScene,
): Promise<{ scene: ExportScene; blobUrl: string | null }> {
  const { background, video } = scene.settings;
  if (!hasActiveWallpaperEffects(background.effects)) return { scene, blobUrl: null };
  const size = resolveExportOutputSize(video, scene.exportSettings.resolution, getCroppedReferenceSize(scene));
  const picture = await renderWallpaperBackgroundToBlob({
    background,
    ...size,
    wallpaperUrl: getBackgroundPictureUrl(background),
  }).catch((cause) => {
    throw new Error(`Wallpaper effects could not be prepared for export: ${messageOf(cause) || 'Unknown error'}`, {
      cause,
    });
  });
  const blobUrl = createManagedObjectUrl(picture);
  const { wallpaperId: _id, wallpaperTransform: _transform, ...kept } = background;
  // Marks the image as a desktop wallpaper, because those are always shown whole, and this image must be, too.
  const drawn = { ...kept, wallpaperUploadUrl: blobUrl, wallpaperUploadSource: 'desktop' } as const;
  return { scene: { ...scene, backgroundRasterUrl: blobUrl, settings: { video, background: drawn } }, blobUrl };
}
