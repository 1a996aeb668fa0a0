/*
 * Builds the context that describes an export and opens its telemetry with it. Settings come from
 * the scene and the options, list lengths from a table of names, and hardware figures from the
 * device description. If an engine selection was passed in, it is recorded at once, so these
 * events precede whatever the caller records later.
 */
import { describeDevice } from '../runtime/device';
import type { EngineScene, ExportEngineOptions } from './engine-options';
import { ExportTelemetry } from './export-telemetry';

/**
 * Maps each telemetry field to the scene list whose length it reports: three entries in zoomPoints
 * give zoomPointCount 3. Every value must name a scene property that has a length.
 */
const COUNTED_LISTS = {
  segmentCount: 'videoSegments',
  zoomPointCount: 'zoomPoints',
  fillerBlockCount: 'fillerBlocks',
  blurOverlayCount: 'blurOverlays',
  imageOverlayCount: 'imageOverlays',
  voiceoverSegmentCount: 'voiceoverSegments',
  cameraSegmentCount: 'cameraSegments',
  hiddenCameraSegmentCount: 'hiddenCameraSegmentIds',
  hiddenCursorSegmentCount: 'hiddenCursorSegmentIds',
} as const;

/** Starts the telemetry with details about the scene, the machine and the choice of engine. */
export function startTelemetry(scene: EngineScene, options: ExportEngineOptions): ExportTelemetry {
  const { exportSettings, cursorSettings } = scene;
  // Used only if the options name no architecture version. A memory target and a missing target
  // both count as 'legacy-inline'.
  const defaultArchitecture = options.outputTarget?.kind === 'file' ? 'desktop-file' : 'legacy-inline';
  const initialContext = {
    includeAudioTrack: scene.includeAudioTrack,
    audioTrackMode: scene.audioTrackMode,
    exportFormat: exportSettings.format,
    exportResolution: exportSettings.resolution,
    exportFrameRate: exportSettings.frameRate,
    exportCompression: exportSettings.compression,
    exportPerformanceMode: options.performanceMode ?? 'auto',
    exportWorkerJobMode: options.workerJobMode ?? 'auto',
    exportDecoderMode: options.decoderMode ?? 'auto',
    exportArchitectureVersion: options.architectureVersion ?? defaultArchitecture,
    ...Object.fromEntries(Object.entries(COUNTED_LISTS).map(([name, list]) => [name, scene[list].length])),
    cursorEnabled: cursorSettings.enabled,
    cursorMode: cursorSettings.mode,
    cursorStyle: cursorSettings.style,
    cursorPointCount: scene.cursorData?.positions.length ?? 0,
    pageVisibility: globalThis.document?.visibilityState ?? 'unknown',
    ...(describeDevice() ?? { hardwareConcurrency: null, deviceMemoryGiB: null }),
    crossOriginIsolated: globalThis.crossOriginIsolated ?? null,
  };
  const telemetry = new ExportTelemetry(initialContext, options.onTelemetrySummary);
  const selection = options.engineSelectionTelemetry;
  if (selection) telemetry.record('engine_selected', selection);
  // Choosing the 'renderer' engine is reported as a fallback, in addition to the selection event
  // above.
  if (selection?.selectedEngine === 'renderer') {
    telemetry.record('engine_fallback_reason', { reason: selection.engineSelectionReason, ...selection });
  }
  return telemetry;
}
