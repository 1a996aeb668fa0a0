/*
 * Describes the messages for error logs, performance measurements and crash reports. Pages fetch
 * measurements and the crash report status with requests, and send their own recorder samples one
 * way. Pushes deliver samples and status changes to listeners.
 */
import type {
  CrashReportStatus,
  ErrorLogRecord,
  FileRangeMetrics,
  PerformanceDiagnosisSnapshot,
  ProcessPerformanceMetrics,
  RecorderPerformanceSample,
} from '../application/diagnostics';
import { defineIncoming, definePushes, everyRole, signature } from './define';

/**
 * `reportError` accepts every role but is a request, so its sender can wait until the record was
 * handled. A page sends a recorder sample without `sampleId` and `capturedAtMs`, and the compiler
 * rejects an object literal that includes them. Opening or dismissing a crash report answers with
 * a boolean.
 */
export const diagnosticsIncoming = defineIncoming({
  'log:report': { member: 'reportError', ...everyRole, call: signature<(record: ErrorLogRecord) => void>(1) },
  'performance:consume-recorder-samples': {
    member: 'consumeRecorderPerformanceSamples',
    call: signature<() => RecorderPerformanceSample[]>(),
  },
  'performance:file-range-metrics': {
    member: 'getFileRangePerformanceMetrics',
    call: signature<() => FileRangeMetrics>(),
  },
  'performance:process-metrics': {
    member: 'getProcessPerformanceMetrics',
    call: signature<() => ProcessPerformanceMetrics>(),
  },
  'performance:diagnosis-snapshot': {
    member: 'getPerformanceDiagnosisSnapshot',
    call: signature<() => PerformanceDiagnosisSnapshot>(),
  },
  'performance:diagnosis-default-path': {
    member: 'getPerformanceDiagnosisDefaultPath',
    call: signature<() => string>(),
  },
  'performance:recorder-sample': {
    member: 'reportRecorderPerformanceSample',
    oneWay: true,
    call: signature<(sample: Omit<RecorderPerformanceSample, 'sampleId' | 'capturedAtMs'>) => void>(1),
  },
  'performance:editor-capture-active': {
    member: 'setEditorPerformanceCaptureActive',
    oneWay: true,
    call: signature<(active: boolean) => void>(1),
  },
  'crash-report:get-status': { member: 'getCrashReportStatus', call: signature<() => CrashReportStatus>() },
  'crash-report:open': { member: 'openCrashReport', call: signature<() => boolean>() },
  'crash-report:dismiss': { member: 'dismissCrashReport', call: signature<() => boolean>() },
});

/**
 * `performance:recorder-sample` also exists as an incoming message, but here the sample is
 * complete, with the `sampleId` and `capturedAtMs` that the page's version lacks.
 */
export const diagnosticsPushes = definePushes({
  'performance:recorder-sample': {
    member: 'onRecorderPerformanceSample',
    call: signature<(sample: RecorderPerformanceSample) => void>(1),
  },
  'crash-report:status-changed': {
    member: 'onCrashReportStatusChange',
    call: signature<(status: CrashReportStatus) => void>(1),
  },
});
