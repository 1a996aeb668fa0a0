import type { WorkerPerformanceTuning } from '../worker/worker-protocol';
import { getDeviceTier } from './device';

export type ExportMode = 'auto' | 'off';

const LIMITS = {
  off: { inFlight: 1, workerQueue: 8, mainThreadQueue: 8, waitMs: 15_000, prepares: false },
  low: { inFlight: 3, workerQueue: 12, mainThreadQueue: 10, waitMs: 20_000, prepares: false },
  middle: { inFlight: 8, workerQueue: 16, mainThreadQueue: 12, waitMs: 25_000, prepares: true },
  high: { inFlight: 10, workerQueue: 20, mainThreadQueue: 14, waitMs: 30_000, prepares: true },
};

export type ExportPerformancePolicy = ReturnType<typeof resolveExportPerformancePolicy>;

/** Returns limits for the work that an export queues, depending on the machine. */
export function resolveExportPerformancePolicy(mode: ExportMode) {
  const limits = LIMITS[mode === 'off' ? 'off' : getDeviceTier()];
  return {
    mode,
    workerMaxInFlightFrames: limits.inFlight,
    workerEncodeQueueHighWatermark: limits.workerQueue,
    workerBackpressureMaxWaitMs: limits.waitMs,
    mainThreadEncodeQueueHighWatermark: limits.mainThreadQueue,
    mainThreadBackpressureMaxWaitMs: limits.waitMs,
    backgroundPreparationEnabled: limits.prepares,
  };
}

export const toWorkerPerformanceTuning = (policy: ExportPerformancePolicy): WorkerPerformanceTuning => ({
  encodeQueueHighWatermark: policy.workerEncodeQueueHighWatermark,
  backpressureMaxWaitMs: policy.workerBackpressureMaxWaitMs,
  // Number of frames that the worker acknowledges together. The page waits after this many, so a larger batch would
  // never fill.
  frameAckBatchSize: policy.workerMaxInFlightFrames,
});

export interface WorkerJobModePolicy {
  mode: ExportMode;
  enabled: boolean;
}

export const resolveWorkerJobModePolicy = (mode: ExportMode): WorkerJobModePolicy => ({
  mode,
  enabled: mode !== 'off' && getDeviceTier() !== 'low',
});
