import type { ExportScene } from '#contracts/export/export-scene';
import type { RenderPlan } from '../plan/render-plan';
import type { ExportPerformancePolicy, WorkerJobModePolicy } from '../runtime/performance-policy';
import type { SourceFiles } from '../sources/fetch-source';
import type { EngineScene } from './engine-options';
import type { ExportMedia } from './export-media';
import type { ExportTelemetry } from './export-telemetry';

/** What every path needs of the export that it makes the video for. */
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
  /** Tells how many frames are done, title cards included. */
  reportFrames(count: number): void;
}
