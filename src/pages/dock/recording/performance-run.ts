/*
 * Measures how long the steps of a recording take and emits each duration as a sample.
 * `beginPerformanceRun` stores the details of the request on the dock, later steps add to them,
 * and each sample carries whatever has been gathered by then. Without a run, samples are still
 * emitted, but only with their own details.
 */
import type { RecorderMetric } from '#page-services/diagnostics/performance-sample';
import { emitRecorderPerformanceSample } from '#page-services/diagnostics/recorder-performance';
import type { Dock } from '../dock-store';
import type { RecordingInputs, RecordingStartRequest } from '../recording-start';

type Details = Record<string, unknown>;

/**
 * A window takes precedence over a cropped area if a request has both.
 */
function modeOf({ windowId, cropRect }: RecordingStartRequest): string {
  if (windowId !== undefined) return 'window';
  return cropRect ? 'area' : 'full-screen';
}

export const describeInputs = ({ fps, micId, cameraId }: RecordingInputs): Details => ({
  fps,
  hasMic: micId !== null,
  hasCamera: cameraId !== null,
});

/** Starts the performance measurements of a recording. */
export function beginPerformanceRun({ fields }: Dock, request: RecordingStartRequest): void {
  const { countdownSeconds } = request;
  fields.hasUsedDrawing = false;
  fields.performanceRun = {
    startedAtMs: performance.now(),
    details: {
      captureMode: modeOf(request),
      ...describeInputs(request),
      countdownSeconds,
      startTotalIncludesCountdown: countdownSeconds !== null,
      nativeFallbackUsed: false,
    },
  };
}

/**
 * Without a run, the details go into a temporary object and are lost.
 */
export function addPerformanceDetails({ fields }: Dock, details: Details): void {
  Object.assign(fields.performanceRun?.details ?? {}, details);
}

/** Records the time since `startMs`, which must come from `performance.now()`. */
export function recordRecorderDuration(
  { fields }: Dock,
  metric: RecorderMetric,
  startMs: number,
  extra: Details = {},
): void {
  const run = fields.performanceRun;
  const durationMs = Math.max(0, performance.now() - startMs);
  // Values in `extra` replace those of the run that have the same name.
  emitRecorderPerformanceSample({ metric, durationMs, details: { ...run?.details, ...extra } });
}

/**
 * Emits a sample for a failed step too, with `success: false`. The caller still receives the
 * step's result or error.
 */
export async function measureRecorderDuration<Result>(
  dock: Dock,
  metric: RecorderMetric,
  extra: Details,
  step: () => Promise<Result>,
): Promise<Result> {
  const startMs = performance.now();
  let success = false;
  try {
    const result = await step();
    success = true;
    return result;
  } finally {
    recordRecorderDuration(dock, metric, startMs, { ...extra, success });
  }
}
