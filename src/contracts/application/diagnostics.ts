/** One line of the error log. */
export interface ErrorLogRecord {
  /** Part of the application in which the error happened; never empty. */
  scope: string;
  message: string;
  stack?: string;
  extra?: string;
  /** Time of the error, in milliseconds since the Unix epoch. */
  at: number;
}

/** One line of the media diagnostics journal. */
export interface DiagnosticEntry {
  atIso: string;
  category: string;
  event: string;
  details: Record<string, unknown>;
}

export const EXCEPTION_SOURCES = ['renderer_crash', 'js_error', 'unhandled_rejection'] as const;
export type AnalyticsExceptionSource = (typeof EXCEPTION_SOURCES)[number];

/** An error that a page reports to product analytics. */
export interface AnalyticsExceptionPayload {
  source: AnalyticsExceptionSource;
  name: string;
  message: string;
  stack?: string;
  /** The component tree of the page at a render failure. */
  componentStack?: string;
}

export type CrashReportStatus = { available: false } | { available: true; createdAtIso: string; expiresAtIso: string };

/** Duration of one phase of a recording. */
export interface RecorderPerformanceSample {
  /** Name of the phase, beginning with "record-". */
  metric: string;
  /** Number of the sample, unique in one run of the application. The main process sets it. */
  sampleId: number;
  /** Set by the main process, in milliseconds since the Unix epoch. */
  capturedAtMs: number;
  durationMs?: number;
  count?: number;
  details?: Record<string, unknown>;
}

export interface ProcessRecord {
  pid: number;
  type: string;
  name?: string | undefined;
  serviceName?: string | undefined;
  creationTime: number;
  cpuPercent: number;
  idleWakeupsPerSecond: number;
  workingSetSizeKb: number;
  peakWorkingSetSizeKb: number;
  /** Private memory of the process; missing on platforms that don't report it. */
  privateBytesKb?: number | undefined;
  swappedOutKb: number | null;
}

/** Performance figures of one process. Memory is in kilobytes. */
export interface ProcessPerformanceMetrics {
  main: { residentSet?: number; private: number; shared: number };
  system: {
    total: number;
    free: number;
    fileBacked: number | null;
    purgeable: number | null;
    swapTotal: number | null;
    swapFree: number | null;
  };
  processes: ProcessRecord[];
}

export type GpuDiagnosticEvent =
  { atIso: string; kind: 'info-update' } | { atIso: string; kind: 'process-gone'; reason: string; exitCode: number };

/** The state of each graphics feature, by its name. */
export type GpuFeatureStatus = Record<string, string>;

/** State of the application and the machine at one moment of a performance capture. */
export interface PerformanceDiagnosisSnapshot {
  capturedAtIso: string;
  environment: {
    appVersion: string;
    runtimeVersion: string | null;
    webEngineVersion: string | null;
    macOSVersion: string | null;
    platform: string;
    architecture: string;
    cpuModel: string | null;
    logicalCoreCount: number;
  };
  gpu: { hardwareAccelerationEnabled: boolean; infoUpdateReceived: boolean; featureStatus: GpuFeatureStatus };
  system: {
    /** Processor use since the previous snapshot; null in the first. */
    cpuPercent: number | null;
    thermalState: string | null;
    cpuSpeedLimitPercent: number | null;
    cpuSpeedLimitEvents: { atIso: string; limitPercent: number }[];
    onBatteryPower: boolean | null;
    memory: { totalKb: number; freeKb: number; fileBackedKb: number | null; purgeableKb: number | null };
    displays: { width: number; height: number; scaleFactor: number; refreshRate: number }[];
  };
  mainProcess: { privateKb: number; residentSetKb?: number | undefined };
  processes: ProcessRecord[];
  gpuEvents: GpuDiagnosticEvent[];
  localDiagnostics: DiagnosticEntry[];
}

/** Counters of local file requests since the last reset. */
export interface FileRangeMetrics {
  requests: number;
  headRequests: number;
  rangeRequests: number;
  bytesServed: number;
  largestResponseBytes: number;
  /** Number of responses by status code. */
  statusCounts: Record<string, number>;
}
