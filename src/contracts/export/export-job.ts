import type { ExportArchitecture, ExportScene } from './export-scene';

export const EXPORT_ENGINES = ['renderer', 'native-helper'] as const;
export type ExportEngine = (typeof EXPORT_ENGINES)[number];
export type ExportJobStatus = 'running' | 'completed' | 'failed' | 'cancelled';

/** A file that the main process writes for a page: under the temporary name, then moved to the final one. */
export interface FileOutputTarget {
  kind: 'file';
  tempPath: string;
  finalPath: string;
}

export interface ExportAssetEntry {
  id: string;
  kind: string;
  originalSource: string;
  durableSource: string;
  filename: string;
  /** Made for this export alone, and deleted with its job. */
  isTemporary: boolean;
}

export interface ExportAssetManifest {
  schemaVersion: 1;
  entries: ExportAssetEntry[];
}

/** What the native export helper can do on this machine. */
export interface NativeExportCapabilities {
  version: string;
  platform: string;
  available: boolean;
  supportsNativeExport: boolean;
  supportsVideoToolbox: boolean;
  supportsMetal: boolean;
  supportedOutputModes: string[];
  /** Why it is unavailable. */
  reason?: string;
}

/** Why an engine was chosen: for logs and telemetry, carried along unread. */
interface EngineSelectionRecords {
  engineSelectionTelemetry?: Record<string, unknown>;
  engineSelectionAudit?: {
    engineSelected: Record<string, unknown>;
    engineFallbackReason: Record<string, unknown> | null;
  };
}

export interface ExportStartRequest extends EngineSelectionRecords {
  engine: ExportEngine;
  engineSelectionReason: string;
  engineSelectionCapabilityReport?: NativeExportCapabilities | null;
  /** The native helper's instructions; null for the renderer. */
  manifestPath: string | null;
  manifestVersion: number | null;
  qualityPlan: Record<string, unknown> | null;
  scene: ExportScene;
  /** The scene's cursor track as text. Record by record, an hour's would hold the editor up on its way. */
  cursorDataJson?: string | null;
  assetManifest: ExportAssetManifest;
  outputTarget: FileOutputTarget;
  /** Length of the finished video. */
  durationMs: number;
}

/** The trail of one export: which path it took, and how long each stage lasted. */
export interface ExportTelemetrySummary {
  runId: string;
  status: 'success' | 'error';
  durationMs: number;
  initialContext: Record<string, unknown>;
  details: Record<string, unknown>;
  events: { tMs: number; event: string; details: Record<string, unknown> }[];
}

interface ExportProgress extends EngineSelectionRecords {
  jobId: string;
  architectureVersion: ExportArchitecture;
  /** "preparing", "rendering", "audio", "finalizing" and the ends; the native helper has stages of its own. */
  stage: string;
  status: ExportJobStatus;
  /** The current step, in words. */
  message: string;
  telemetrySummary?: ExportTelemetrySummary | Record<string, unknown> | null;
  lastExportPathLabel?: string | null;
  /** The finished file. */
  filePath?: string;
  fileSizeBytes?: number;
  errorMessage?: string;
}

/** What the runner page reports of its job. */
export interface ExportJobUpdate extends ExportProgress {
  /** 0 to 1. */
  progress?: number;
}

/** The state of one export, as every window sees it. */
export interface ExportJobSnapshot extends ExportProgress {
  progress: number;
  substage?: string;
  engine: ExportEngine;
  fallbackReason?: string;
  outputPath: string;
  tempPath: string;
  durationMs?: number;
  startedAtMs: number;
  helperVersion?: string;
  liveSecondsLeft?: number;
  framesEncoded?: number;
  framesTotal?: number;
  encodeFps?: number;
}

export interface ListedExportJob extends ExportJobSnapshot {
  /** Started by another window than the one that asks. That window may be closed: its export goes on by itself. */
  isOtherWindows: boolean;
}
