import type { Size } from '#contracts/base/geometry';
import { MAX_RENDERER_EXPORT_SOURCE_BYTES } from '../sources/fetch-source';
import { describeDevice, getDeviceTier } from './device';
import type { WorkerJobModePolicy } from './performance-policy';

const BYTES_PER_MIB = 1024 * 1024;
/** Each of these scores 1: two minutes of 1080p at 30 frames a second, and 350 MiB of source. */
const UNIT_PIXELS = 1920 * 1080 * 30 * 120;
const UNIT_SOURCE_BYTES = 350 * BYTES_PER_MIB;
const WORKLOAD_BUDGETS = { low: 3.5, middle: 7, high: 12 };
const FAILURES_UNTIL_DISABLED = 2;

let failureCount = 0;

/** The whole jobs that have failed in a row in this page. */
export const workerJobFailures = {
  describe: () => ({ failureCount, disabledForSession: failureCount >= FAILURES_UNTIL_DISABLED }),
  add(): void {
    failureCount = Math.min(failureCount + 1, FAILURES_UNTIL_DISABLED);
  },
  reset(): void {
    failureCount = 0;
  },
};

interface WorkerJobWorkload extends Size {
  policy: WorkerJobModePolicy;
  frameCount: number;
  fps: number;
  sourceBytes: number;
  /** Whether a streaming worker could make this video, too. The main thread would take several times as long. */
  canStream?: boolean;
}

/** Whether one worker may make the whole video, with the figures that decide it. */
export function evaluateWorkerJobPolicy(workload: WorkerJobWorkload) {
  const { policy, frameCount, width, height, fps, sourceBytes, canStream = true } = workload;
  const pixels = Math.max(1, width) * Math.max(1, height) * frameCount;
  const workloadScore = pixels / UNIT_PIXELS + sourceBytes / UNIT_SOURCE_BYTES;
  const workloadBudget = WORKLOAD_BUDGETS[describeDevice() ? getDeviceTier() : 'middle'];
  const obstacles = [
    [!policy.enabled, 'disabled_by_device_tier_or_mode'],
    [workerJobFailures.describe().disabledForSession, 'disabled_for_session_after_failures'],
    [sourceBytes > MAX_RENDERER_EXPORT_SOURCE_BYTES, 'source_too_large_for_auto_mode'],
    [canStream && workloadScore > workloadBudget, 'estimated_workload_too_high_for_auto_mode'],
  ] as const;
  const obstacle = obstacles.find(([holds]) => holds)?.[1];
  return {
    enabled: obstacle === undefined,
    reason: obstacle ?? 'enabled',
    workloadScore,
    workloadBudget,
    durationSeconds: frameCount / Math.max(1, fps),
    sourceSizeMb: sourceBytes / BYTES_PER_MIB,
  };
}
