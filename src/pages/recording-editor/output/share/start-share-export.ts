/*
 * Starts a share by exporting the project with fixed settings and handing the prepared request to
 * the main process. The clips are checked first, then the scene is built and the native helper's
 * ability to export it is confirmed. Only then is the export prepared, and the prepared request is
 * submitted from its callback. There is no fallback to another engine.
 */
import type { ExportScene, ExportSettings } from '#contracts/export/export-scene';
import type { ShareJobSnapshot, StartShareJobRequest } from '#contracts/sharing/share-job';
import { getPageBridge } from '#page-services/page-bridge';
import { getExportResolutionsForSourceDimensions } from '#render-model/frame/export-resolutions';
import { computeSceneTimelineSeconds } from '#render-model/timeline/timeline-time';
import { assertClipsReadable } from '../start/assert-clips-readable';
import { findNativeExportObstacle } from '../start/choose-engine';
import { buildExportScene, type ExportInput, getFinishedVideoSize } from '../start/export-scene';
import { type PreparedRequest, prepareExport } from '../start/prepare-export';

/** Longest video that is shared at 1080p. Longer ones are shared at 720p. */
const LONGEST_1080P_SECONDS = 900;

/**
 * The resolution is only a starting value. `getDefaultShareExportSettings` replaces it for each
 * scene.
 */
export const SHARE_EXPORT_SETTINGS: ExportSettings = {
  format: 'mp4',
  frameRate: 30,
  resolution: '1080p',
  compression: 'share',
};

/**
 * What the caller chooses. The omitted fields are computed in `submitShare`.
 */
export type ShareOptions = Omit<
  StartShareJobRequest,
  'exportFingerprint' | 'manifestPath' | 'assetManifest' | 'qualityPlan' | 'output' | 'croppedSize'
>;

/**
 * A class of its own lets callers tell this case from other failures and read the obstacle code
 * from `reason`.
 */
export class ShareExportUnavailableError extends Error {
  override name = 'ShareExportUnavailableError';

  constructor(readonly reason: string) {
    super(`Share export requires the native export helper (${reason}).`);
  }
}

/**
 * Both conditions must hold for 1080p. A timeline of exactly 900 s still gets it, one of 901 s
 * gets 720p, and so does a short one whose source doesn't offer 1080p.
 */
function getDefaultShareExportSettings(scene: ExportScene): ExportSettings {
  const offers1080p = getExportResolutionsForSourceDimensions(scene.sourceVideoDimensions).includes('1080p');
  const isShort = computeSceneTimelineSeconds(scene) <= LONGEST_1080P_SECONDS;
  return { ...SHARE_EXPORT_SETTINGS, resolution: offers1080p && isShort ? '1080p' : '720p' };
}

/**
 * The manifest is hashed before `shareStart` is called, because the fingerprint is one of its
 * arguments. The computed fields follow the spread and so win over `options`. A duration of 0 is
 * raised to 1 ms.
 */
async function submitShare(options: ShareOptions, request: PreparedRequest): Promise<ShareJobSnapshot> {
  const { width, height } = getFinishedVideoSize(request.scene);
  const manifestPath = request.manifestPath!;
  const bridge = getPageBridge();
  return bridge.shareStart({
    ...options,
    exportFingerprint: await bridge.exportHashManifest(manifestPath),
    manifestPath,
    assetManifest: request.assetManifest,
    qualityPlan: request.qualityPlan!,
    output: { durationMs: Math.max(1, request.durationMs), width, height },
    croppedSize: request.croppedSize,
  });
}

/**
 * Passes a project to the main process, which exports, uploads and publishes it. Throws if the native helper can't
 * export it.
 */
export async function startShareExport(input: ExportInput, options: ShareOptions): Promise<ShareJobSnapshot> {
  await assertClipsReadable(input);
  const bridge = getPageBridge();
  const project = buildExportScene(input);
  // Replaces the project's own export settings, so a project set to GIF is still checked and
  // shared as MP4.
  const scene = { ...project, exportSettings: getDefaultShareExportSettings(project) };
  // A failed lookup becomes null, which the obstacle check reports as an unavailable helper
  // instead of passing on the bridge error.
  const capabilities = await bridge.exportGetCapabilities().catch(() => null);
  const obstacle = findNativeExportObstacle(scene, capabilities);
  if (obstacle) throw new ShareExportUnavailableError(obstacle);

  return prepareExport(scene, true, {}, (request) => submitShare(options, request));
}
