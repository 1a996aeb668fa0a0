import type { ExportTelemetrySummary } from '#contracts/export/export-job';
import type { ExportScene } from '#contracts/export/export-scene';
import type { ExportMode } from '../runtime/performance-policy';
import type { ExportOutputBridge, ExportOutputTarget } from './output-writer';

/** The part of a scene that the export engine needs. */
export type EngineScene = Omit<
  ExportScene,
  'architectureVersion' | 'exportPerformanceMode' | 'exportWorkerJobMode' | 'exportDecoderMode'
>;

export interface ExportEngineOptions {
  /** Where the video is written; by default into memory. */
  outputTarget?: ExportOutputTarget;
  outputBridge?: ExportOutputBridge | undefined;
  /** Converts a media source of the scene into a URL that the page and its workers can fetch. */
  normalizeSourceUrl?: (source: string) => string;
  decoderMode?: ExportScene['exportDecoderMode'];
  performanceMode?: ExportMode;
  workerJobMode?: ExportMode;
  /** Version of the export's architecture, recorded only in the telemetry. */
  architectureVersion?: string;
  engineSelectionTelemetry?: Record<string, unknown> | undefined;
  onTelemetrySummary?: (summary: ExportTelemetrySummary) => void;
  abortSignal?: AbortSignal | undefined;
}
