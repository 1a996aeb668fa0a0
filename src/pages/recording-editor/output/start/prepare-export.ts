import type { ExportStartRequest } from '#contracts/export/export-job';
import type { ExportScene } from '#contracts/export/export-scene';
import { throwIfAborted } from '#export-engine/abort';
import { revokeManagedObjectUrl } from '#page-services/media/managed-object-urls';
import { getPageBridge } from '#page-services/page-bridge';
import { computeSceneTimelineSeconds } from '#render-model/timeline/timeline-time';
import { buildManifestPieces } from '../manifest/manifest-pieces';
import { buildQualityPlan } from '../manifest/quality-plan';
import { collectExportAssets, deleteTemporaryExportAssets } from './collect-export-assets';
import { getFinishedVideoSize, prepareWallpaperEffectsRaster } from './export-scene';

export interface PreparationOptions {
  signal?: AbortSignal | undefined;
  /** Called with the progress from 0 to 1. */
  onPrepareProgress?: ((fraction: number) => void) | undefined;
}

/** Request for an export whose media files are all on the disk. */
export type PreparedRequest = Pick<
  ExportStartRequest,
  'scene' | 'cursorDataJson' | 'assetManifest' | 'manifestPath' | 'qualityPlan' | 'croppedSize' | 'durationMs'
>;

/**
 * Writes the files for an export or share, and passes them to the main process with `submit`. If anything fails, the
 * files are deleted.
 */
export async function prepareExport<Result>(
  input: ExportScene,
  isNative: boolean,
  { signal, onPrepareProgress }: PreparationOptions,
  submit: (request: PreparedRequest) => Promise<Result>,
): Promise<Result> {
  const raster = await prepareWallpaperEffectsRaster({
    ...input,
    architectureVersion: isNative ? 'native-helper-v1' : 'desktop-runner-v1',
  });
  const assets = await collectExportAssets(raster.scene, signal, {
    normalizeForNativeHelperMedia: isNative,
    onProgress: onPrepareProgress,
  }).finally(() => revokeManagedObjectUrl(raster.blobUrl));
  let manifestPath: string | null = null;
  try {
    onPrepareProgress?.(1);
    throwIfAborted(signal);
    if (isNative) {
      const bridge = getPageBridge();
      for await (const manifestJson of buildManifestPieces(assets, signal)) {
        if (manifestPath) await bridge.exportAppendManifest(manifestPath, manifestJson);
        else ({ manifestPath } = await bridge.exportWriteManifest({ jobIdHint: input.projectName, manifestJson }));
        throwIfAborted(signal);
      }
    }
    const { scene, assetManifest } = assets;
    return await submit({
      assetManifest,
      // Leaves out the cursor track, which is passed as text or in the manifest of the native helper. That manifest
      // also contains the freehand strokes.
      scene: { ...scene, cursorData: null, annotationData: isNative ? null : scene.annotationData },
      cursorDataJson: isNative ? null : JSON.stringify(scene.cursorData),
      manifestPath,
      qualityPlan: isNative ? buildQualityPlan(input.exportSettings) : null,
      croppedSize: input.canvasCropRegion && getFinishedVideoSize(input),
      durationMs: Math.max(0, Math.round(1000 * computeSceneTimelineSeconds(input))),
    });
  } catch (error) {
    await deleteTemporaryExportAssets(assets.assetManifest, manifestPath);
    throw error;
  }
}
