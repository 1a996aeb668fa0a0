import type { ExportStartRequest } from '#contracts/export/export-job';
import type { ExportScene } from '#contracts/export/export-scene';
import { throwIfAborted } from '#export-engine/abort';
import { revokeManagedObjectUrl } from '#page-services/media/managed-object-urls';
import { getPageBridge } from '#page-services/page-bridge';
import { computeSceneTimelineSeconds } from '#render-model/timeline/timeline-time';
import { buildNativeExportManifest } from '../manifest/native-export-manifest';
import { collectExportAssets, deleteTemporaryExportAssets } from './collect-export-assets';
import { prepareWallpaperEffectsRaster } from './export-scene';

export interface PreparationOptions {
  signal?: AbortSignal | undefined;
  /** 0 to 1. */
  onPrepareProgress?: ((fraction: number) => void) | undefined;
}

/** A scene with all its files on the disk. */
export interface PreparedExport {
  request: Pick<ExportStartRequest, 'scene' | 'assetManifest' | 'manifestPath' | 'qualityPlan' | 'durationMs'>;
  /** What was written to `manifestPath`; null for the renderer. */
  manifestJson: string | null;
}

/**
 * Writes the files that an export or a share needs, and lets `submit` hand them to the main process, which owns them
 * from then on. When anything up to that fails, they are deleted.
 */
export async function prepareExport<Result>(
  input: ExportScene,
  isNative: boolean,
  { signal, onPrepareProgress }: PreparationOptions,
  submit: (prepared: PreparedExport) => Promise<Result>,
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
    const manifest = isNative ? buildNativeExportManifest(assets) : null;
    const manifestJson = manifest && JSON.stringify(manifest);
    if (manifestJson) {
      ({ manifestPath } = await getPageBridge().exportWriteManifest({ jobIdHint: input.projectName, manifestJson }));
      throwIfAborted(signal);
    }
    const durationMs = Math.max(0, Math.round(1000 * computeSceneTimelineSeconds(input)));
    return await submit({
      request: { ...assets, manifestPath, qualityPlan: manifest?.qualityPlan ?? null, durationMs },
      manifestJson,
    });
  } catch (error) {
    await deleteTemporaryExportAssets(assets.assetManifest, manifestPath);
    throw error;
  }
}
