import type { CrashReportStatus, ErrorLogRecord } from '../diagnostics';
import { defineIncoming, definePushes, everyRole, signature } from './define';

export const diagnosticsIncoming = defineIncoming({
  'log:report': { member: 'reportError', ...everyRole, call: signature<(record: ErrorLogRecord) => void>(1) },
  'performance:consume-recorder-samples': {
    member: 'consumeRecorderPerformanceSamples',
    call: signature<() => unknown>(),
  },
  'performance:file-range-metrics': { member: 'getFileRangePerformanceMetrics', call: signature<() => unknown>() },
  'performance:process-metrics': { member: 'getProcessPerformanceMetrics', call: signature<() => unknown>() },
  'performance:diagnosis-snapshot': { member: 'getPerformanceDiagnosisSnapshot', call: signature<() => unknown>() },
  'performance:diagnosis-default-path': {
    member: 'getPerformanceDiagnosisDefaultPath',
    call: signature<() => unknown>(),
  },
  'performance:recorder-sample': {
    member: 'reportRecorderPerformanceSample',
    oneWay: true,
    call: signature<(payload: unknown) => void>(1),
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

export const diagnosticsPushes = definePushes({
  'performance:recorder-sample': {
    member: 'onRecorderPerformanceSample',
    call: signature<(payload: unknown) => void>(1),
  },
  'crash-report:status-changed': {
    member: 'onCrashReportStatusChange',
    call: signature<(status: CrashReportStatus) => void>(1),
  },
});
