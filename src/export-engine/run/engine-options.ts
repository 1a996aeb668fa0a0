import type { ExportTelemetrySummary } from '#contracts/export/export-job';
import type { ExportScene } from '#contracts/export/export-scene';
import type { ExportMode } from '../runtime/performance-policy';
import type { ExportOutputBridge, ExportOutputTarget } from './output-writer';

/** What the engine reads of a scene. */
export type EngineScene = Omit<
  ExportScene,
  'architectureVersion' | 'exportPerformanceMode' | 'exportWorkerJobMode' | 'exportDecoderMode'
>;

export interface ExportEngineOptions {
  /** Memory, unless it says otherwise. */
  outputTarget?: ExportOutputTarget;
  outputBridge?: ExportOutputBridge | undefined;
  /** Gives the address under which the page and its workers can fetch a medium of the scene. */
  normalizeSourceUrl?: (source: string) => string;
  decoderMode?: ExportScene['exportDecoderMode'];
  performanceMode?: ExportMode;
  workerJobMode?: ExportMode;
  /** These two are only recorded in the telemetry. */
  architectureVersion?: string;
  engineSelectionTelemetry?: Record<string, unknown> | undefined;
  onTelemetrySummary?: (summary: ExportTelemetrySummary) => void;
  abortSignal?: AbortSignal | undefined;
}
