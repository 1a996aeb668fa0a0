import type { Size } from '../base/geometry';
import type { ExportArchitecture, ExportScene } from './export-scene';

export const EXPORT_ENGINES = ['renderer', 'native-helper'] as const;
export type ExportEngine = (typeof EXPORT_ENGINES)[number];
export type ExportJobStatus = 'running' | 'completed' | 'failed' | 'cancelled';

/** A file that the main process writes for a page, first under its temporary name. */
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
  /** True if the file was created for this export only. It is deleted with the job. */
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
  /** Reason why the native export helper isn't available. */
  reason?: string;
}

/** Reasons for the choice of engine, for logs and telemetry only. */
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
  /** Path of the native helper's manifest; null for the web engine. */
  manifestPath: string | null;
  manifestVersion: number | null;
  qualityPlan: Record<string, unknown> | null;
  scene: ExportScene;
  /** The scene's cursor track as JSON. Copying an hour's track as objects would block the editor. */
  cursorDataJson?: string | null;
  assetManifest: ExportAssetManifest;
  outputTarget: FileOutputTarget;
  /** Size of the finished video if its canvas is cropped, otherwise null. A larger video shows what was cut off. */
  croppedSize: Size | null;
  /** Length of the finished video in milliseconds. */
  durationMs: number;
}

/** Telemetry of one export: the chosen engine and the duration of each stage. */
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
  /** "preparing", "rendering", "audio", "finalizing", or a final state. The native helper has additional stages. */
  stage: string;
  status: ExportJobStatus;
  /** Describes the current step to the user. */
  message: string;
  telemetrySummary?: ExportTelemetrySummary | Record<string, unknown> | null;
  lastExportPathLabel?: string | null;
  /** Path of the finished file. */
  filePath?: string;
  fileSizeBytes?: number;
  errorMessage?: string;
}

/** Progress that the hidden export window reports for its job. */
export interface ExportJobUpdate extends ExportProgress {
  /** Progress from 0 to 1. */
  progress?: number;
}

/** The state of one export, as all windows get it. */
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
  /** True if the export was started by another window than the one that receives this state. */
  isOtherWindows: boolean;
}
