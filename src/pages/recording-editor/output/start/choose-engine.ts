/*
 * Decides whether the native helper or the web renderer exports a scene. The decision combines
 * three things: an obstacle that rules the helper out, the user's performance preference, and
 * scene traits that favour or require one engine. The result carries the reason, the telemetry and
 * the manifest version along with the engine, so that the export request can record them. The
 * obstacle check can also be used alone, as sharing does, where no renderer is available as a
 * fallback.
 */
import type { ExportStartRequest, NativeExportCapabilities } from '#contracts/export/export-job';
import type { ExportScene } from '#contracts/export/export-scene';
import { NATIVE_EXPORT_MANIFEST_VERSION } from '#contracts/export/native-export-manifest';
import type { ExportInput } from './export-scene';

/**
 * Means that neither an obstacle nor the preference ruled the helper out. The renderer can still
 * be chosen with this reason, when the scene merely suits it better.
 */
const CAPABLE = 'native_helper_capable';

/**
 * These fields are optional in the request. `Required` makes the compiler insist that
 * `chooseEngine` fills in all of them.
 */
type EngineChoice = Required<
  Pick<
    ExportStartRequest,
    | 'engine'
    | 'engineSelectionReason'
    | 'engineSelectionCapabilityReport'
    | 'engineSelectionTelemetry'
    | 'engineSelectionAudit'
    | 'manifestVersion'
  >
>;

/**
 * Returns the first obstacle found. A segment without a source index uses source 0. With two
 * sources, indexes 0 and 1 pass, while 2 or -1 is invalid. The cursor mode matters only if the
 * cursor is enabled and has recorded positions.
 */
function findSceneObstacle({ videoSources, videoSegments, cursorSettings, cursorData }: ExportScene): string | null {
  if (videoSources.length === 0) return 'native_helper_requires_video_source';
  if (videoSegments.length === 0) return 'native_helper_requires_video_segments';
  if (videoSegments.some(({ sourceIndex = 0 }) => sourceIndex < 0 || sourceIndex >= videoSources.length)) {
    return 'native_helper_invalid_source_index';
  }
  const showsCursor = cursorSettings.enabled && Boolean(cursorData?.positions.length);
  return showsCursor && !['smooth', 'disable'].includes(cursorSettings.mode)
    ? 'native_helper_cursor_not_implemented'
    : null;
}

/** Returns a code for the reason why the native helper can't export a scene, or null if it can. */
export function findNativeExportObstacle(
  scene: ExportScene,
  capabilities: NativeExportCapabilities | null,
): string | null {
  const { format } = scene.exportSettings;
  // Checked first, since the later checks rely on a capable helper. Null capabilities, or ones
  // without a reason, give the general code.
  if (!capabilities?.available || !capabilities.supportsNativeExport)
    return capabilities?.reason ?? 'native_helper_unavailable';
  if (format !== 'mp4' && format !== 'gif') return 'native_helper_unsupported_format';
  // GIF needs an output mode that the helper must list explicitly. MP4 needs no such entry.
  if (format === 'gif' && !capabilities.supportedOutputModes.includes('animated-gif'))
    return 'native_helper_gif_unsupported';
  return findSceneObstacle(scene);
}

const isAnnotated = ({ annotationData }: ExportInput): boolean => Boolean(annotationData?.strokes.length);

/** Whether only the native helper can export a scene. */
const needsHelper = (scene: ExportInput): boolean => scene.exportSettings.format === 'gif' || isAnnotated(scene);

/**
 * Whether the web engine should export a scene, unless its files are too large. The native helper may not crop the
 * canvas, and may only read the containers that macOS knows.
 */
export const prefersRenderer = (scene: ExportInput): boolean =>
  !needsHelper(scene) &&
  (scene.canvasCropRegion !== null || scene.videoSourcePaths.some((path) => /\.(webm|mkv)$/i.test(path)));

/**
 * Goes into the telemetry only and has no influence on the choice. Optional cursor and annotation
 * data count as 0.
 */
const countFeatures = (scene: ExportScene) => ({
  videoSourceCount: scene.videoSources.length,
  segmentCount: scene.videoSegments.length,
  cursorPointCount: scene.cursorData?.positions.length ?? 0,
  zoomPointCount: scene.zoomPoints.length,
  fillerBlockCount: scene.fillerBlocks.length,
  blurOverlayCount: scene.blurOverlays.length,
  imageOverlayCount: scene.imageOverlays.length,
  textOverlayCount: scene.textOverlays.length,
  subtitleCaptionCount: scene.subtitleCaptions.length,
  voiceoverSegmentCount: scene.voiceoverSegments.length,
  cameraSegmentCount: scene.cameraSegments.length,
  hiddenCameraSegmentCount: scene.hiddenCameraSegmentIds.length,
  hiddenCursorSegmentCount: scene.hiddenCursorSegmentIds.length,
  mutedVideoAudioSegmentCount: scene.mutedVideoAudioSegmentIds.length,
  annotationStrokeCount: scene.annotationData?.strokes.length ?? 0,
});

/**
 * Chooses the engine that exports a scene, and logs the reason. Throws if only the native helper could export the
 * scene, but isn't able to.
 */
export function chooseEngine(
  scene: ExportScene,
  capabilities: NativeExportCapabilities | null,
  isTooLargeForRenderer = false,
): EngineChoice {
  const obstacle = findNativeExportObstacle(scene, capabilities);
  const { format } = scene.exportSettings;
  const isNativeOnly = needsHelper(scene);
  // The preference can't switch off the helper for GIF or annotated scenes, because the renderer
  // can't export them.
  const isDisabled = scene.exportPerformanceMode === 'off' && !isNativeOnly;
  // A scene that only the helper can export is blocked by a canvas crop. For others, size
  // overrules the preference for the renderer: a WebM source normally selects the renderer, but
  // with `isTooLargeForRenderer` it goes to the helper.
  const suitsHelper = isNativeOnly ? !scene.canvasCropRegion : !prefersRenderer(scene) || isTooLargeForRenderer;
  const isNative = !obstacle && !isDisabled && suitsHelper;
  const engine = isNative ? 'native-helper' : 'renderer';
  // An obstacle takes precedence over the preference, so a scene with both reports the obstacle.
  const reason = obstacle ?? (isDisabled ? 'high_performance_export_disabled' : CAPABLE);
  const manifestVersion = isNative ? NATIVE_EXPORT_MANIFEST_VERSION : null;
  const telemetry = {
    selectedEngine: engine,
    engineSelectionReason: reason,
    architectureVersion: isNative ? 'native-helper-v1' : 'desktop-runner-v1',
    manifestVersion,
    exportFormat: format,
    nativeHelperDisabledByPreference: isDisabled,
    nativeHelperAvailable: Boolean(capabilities?.available),
    nativeHelperSupportsNativeExport: Boolean(capabilities?.supportsNativeExport),
    capabilityReason: capabilities?.reason ?? null,
    featureCounts: countFeatures(scene),
  };
  const engineSelected = { event: 'engine_selected', ...telemetry };
  const engineFallbackReason = isNative ? null : { event: 'engine_fallback_reason', reason, ...telemetry };
  // Logged before the check below can throw, so a refused export leaves a trace too.
  console.info('[export-path] engine_selected', engineSelected);
  if (engineFallbackReason) console.info('[export-path] engine_fallback_reason', engineFallbackReason);

  // Such a scene is never disabled by preference, so without an obstacle the canvas crop must be
  // the cause. That is why the advice appears only then. A scene that is both GIF and annotated
  // gets the annotation wording.
  if (isNativeOnly && !isNative) {
    const need = isAnnotated(scene) ? 'Annotated exports require' : 'GIF export requires';
    const advice = obstacle ? '' : ' Remove the canvas crop to export it.';
    throw new Error(`${need} the native exporter (${reason}).${advice}`);
  }
  return {
    engine,
    engineSelectionReason: reason,
    engineSelectionCapabilityReport: capabilities,
    engineSelectionTelemetry: telemetry,
    engineSelectionAudit: { engineSelected, engineFallbackReason },
    manifestVersion,
  };
}
