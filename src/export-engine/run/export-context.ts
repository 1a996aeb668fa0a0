import type { ExportScene } from '#contracts/export/export-scene';
import type { RenderPlan } from '../plan/render-plan';
import type { ExportPerformancePolicy, WorkerJobModePolicy } from '../runtime/performance-policy';
import type { SourceFiles } from '../sources/fetch-source';
import type { EngineScene } from './engine-options';
import type { ExportMedia } from './export-media';
import type { ExportTelemetry } from './export-telemetry';

/** Data of an export that all renderers share. */
export interface ExportContext {
  scene: EngineScene;
  plan: RenderPlan;
  media: ExportMedia;
  files: SourceFiles;
  policy: ExportPerformancePolicy;
  workerJobPolicy: WorkerJobModePolicy;
  decoderMode: ExportScene['exportDecoderMode'];
  telemetry: ExportTelemetry;
  signal: AbortSignal | undefined;
  /** Reports the number of finished frames, including title cards. */
  reportFrames(count: number): void;
}
