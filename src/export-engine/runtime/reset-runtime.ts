import { decoderFailureMarks } from './decoder-failure-marks';
import { clearPreparedCameraSources, clearVideoEncoderSourceCaches } from './prepared-sources';
import { terminateWarmExportWorker } from './warm-worker-slot';
import { workerJobFailures } from './worker-job-policy';

/** Clears everything that earlier exports and warm-ups left in this page. */
export function resetVideoEncoderRuntime(): void {
  clearVideoEncoderSourceCaches();
  clearPreparedCameraSources();
  terminateWarmExportWorker();
  decoderFailureMarks.clear();
  workerJobFailures.reset();
}
