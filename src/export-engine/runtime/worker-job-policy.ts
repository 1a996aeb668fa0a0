import type { Size } from '#contracts/base/geometry';
import { MAX_RENDERER_EXPORT_SOURCE_BYTES } from '../sources/fetch-source';
import { describeDevice, getDeviceTier } from './device';
import type { WorkerJobModePolicy } from './performance-policy';

const BYTES_PER_MIB = 1024 * 1024;
/** Number of pixels in two minutes of 1080p at 30 frames per second. An export's workload is a multiple of this. */
const UNIT_PIXELS = 1920 * 1080 * 30 * 120;
const UNIT_SOURCE_BYTES = 350 * BYTES_PER_MIB;
const WORKLOAD_BUDGETS = { low: 3.5, middle: 7, high: 12 };
const FAILURES_UNTIL_DISABLED = 2;

let failureCount = 0;

/** Number of consecutive failures of videos made entirely in one worker. */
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
  /**
   * True if a worker that gets its frames from the page could make this video, too. If not, the fallback is the main
   * thread, which takes several times as long.
   */
  canStream?: boolean;
}

/** Decides whether one worker may make the whole video, and returns the figures behind the decision. */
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
