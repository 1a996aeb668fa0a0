/*
 * Checks how processor cores and memory steer the export limits, the worker-job mode and
 * background work, and how the workload score decides on a job in one worker. Each case replaces
 * the global navigator, from which the device figures are read.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { allowsBackgroundWork } from './device';
import { resolveExportPerformancePolicy, resolveWorkerJobModePolicy } from './performance-policy';
import { evaluateWorkerJobPolicy } from './worker-job-policy';

afterEach(() => void vi.unstubAllGlobals());

// Unknown memory counts as unlimited for the tier, so 10 cores alone reach the high tier, while 10
// cores with 8 GiB stay in the middle. Unknown cores count as 1 for the tier but as 4 for
// background work, hence the last row.
test.each([
  // Processor cores and GiB of memory; then the expected number of frames in flight, whether one worker may make a
  // whole video, and whether background work is allowed
  [2, 16, 3, false, false],
  [4, 8, 3, false, true],
  [16, 4, 3, false, true],
  [16, 2, 3, false, false],
  [5, 8, 8, true, true],
  [10, 8, 8, true, true],
  [10, undefined, 10, true, true],
  [undefined, undefined, 3, false, true],
])('a machine with %s cores and %s GiB', (hardwareConcurrency, deviceMemory, ...expected) => {
  vi.stubGlobal('navigator', { hardwareConcurrency, deviceMemory });
  const { workerMaxInFlightFrames } = resolveExportPerformancePolicy('auto');
  expect([workerMaxInFlightFrames, resolveWorkerJobModePolicy('auto').enabled, allowsBackgroundWork()]).toEqual(
    expected,
  );
  expect(resolveExportPerformancePolicy('off').workerMaxInFlightFrames).toBe(1);
});

// One unit is 3600 frames of 1080p, or 350 MiB of source. Twenty minutes are 36,000 frames, so 10
// plus 175/350 gives 10.5, within the high tier's budget of 12. Thirty minutes score 15, which is
// refused only if streaming is possible. The size limit applies regardless of the score.
test.each([
  [20, 175, 10.5, 'enabled', true],
  [30, 0, 15, 'estimated_workload_too_high_for_auto_mode', true],
  [30, 0, 15, 'enabled', false],
  [2, 350, 2, 'source_too_large_for_auto_mode', false],
])(
  '%i minutes of 1080p from %i MiB score %f on ten cores: %s',
  (minutes, sourceMib, workloadScore, reason, canStream) => {
    vi.stubGlobal('navigator', { hardwareConcurrency: 10 });
    const workload = {
      width: 1920,
      height: 1080,
      fps: 30,
      frameCount: 1800 * minutes,
      sourceBytes: sourceMib * 2 ** 20,
    };
    expect(
      evaluateWorkerJobPolicy({ ...workload, policy: resolveWorkerJobModePolicy('auto'), canStream }),
    ).toMatchObject({
      enabled: reason === 'enabled',
      workloadScore,
      reason,
    });
  },
);
