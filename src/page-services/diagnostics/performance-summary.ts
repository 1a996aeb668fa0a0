/*
 * Condenses the samples of a capture into counts, percentiles and maxima per metric.
 * `summarizePerformance` picks samples by metric name through `samplesOf` and passes them to small
 * helpers that hold no state between calls. Where a statistic has no values the result is null
 * rather than 0, so a reader can tell "not measured" from "took no time". Operations depend on the
 * order of the samples; the other durations are sorted before use.
 */
import type { PerformanceDiagnosisSnapshot } from '#contracts/application/diagnostics';
import { type EditorPerformanceSample, RECORDER_METRICS, type RecorderMetric } from './performance-sample';

export type Samples = readonly EditorPerformanceSample[];

const FRAME_BUDGET_MS = 1000 / 60;
const GPU_FEATURES = [
  '2d_canvas',
  'gpu_compositing',
  'rasterization',
  'opengl',
  'video_decode',
  'video_encode',
  'webgl',
  'webgpu',
];

export interface MetricStatistic {
  count: number;
  p95Ms: number | null;
  maxMs: number | null;
}

/** Uses the nearest-rank method. */
function percentile(values: readonly number[], percent: number): number | null {
  // For 20 values and 95 percent the rank is 19, which is index 18. An empty list gives index 0,
  // where nothing is found, and so null.
  const rank = Math.max(0, Math.ceil((percent * values.length) / 100) - 1);
  return [...values].sort((a, b) => a - b)[rank] ?? null;
}

/**
 * Goes through `percentile` because `Math.max` would return -Infinity for an empty list.
 */
const maximum = (values: readonly number[]) => percentile(values, 100);
const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0);

export const samplesOf = (samples: Samples, metric: string) => samples.filter((sample) => sample.metric === metric);

/**
 * A missing duration becomes an empty list, which `flatMap` removes. A duration of 0 stays.
 */
const durationsOf = (samples: Samples, metric: string) =>
  samplesOf(samples, metric).flatMap(({ durationMs }) => durationMs ?? []);

/**
 * `count` is the number of samples with a duration, which can be lower than the number of samples
 * of the metric.
 */
function statisticOf(samples: Samples, metric: string): MetricStatistic {
  const durations = durationsOf(samples, metric);
  return { count: durations.length, p95Ms: percentile(durations, 95), maxMs: maximum(durations) };
}

/**
 * The cast relies on each `resource-snapshot` sample carrying a `snapshot`. `probeResources`
 * stores that metric only when it has received one.
 */
export const snapshotsOf = (samples: Samples) =>
  samplesOf(samples, 'resource-snapshot').map(({ atMs, details }) => ({
    atMs,
    snapshot: details?.snapshot as PerformanceDiagnosisSnapshot,
  }));

/**
 * Expects lower case, which `classifyGpu` takes care of. `disabled_off` is no fallback,
 * `disabled_on` and `unavailable_off` are.
 */
function isSoftwareFallback(status: string): boolean {
  if (status.includes('software') || status.includes('unavailable')) return true;
  return status.includes('disabled') && !status.startsWith('disabled_off');
}

/**
 * Looks only at the listed features and skips those without a status. One fallback among several
 * statuses gives `mixed`, and no status at all gives `unknown`.
 */
function classifyGpu(snapshot: PerformanceDiagnosisSnapshot | undefined) {
  const statuses = GPU_FEATURES.flatMap((feature) => snapshot?.gpu.featureStatus[feature]?.toLowerCase() ?? []);
  const fallbackCount = statuses.filter(isSoftwareFallback).length;
  if (statuses.length === 0) return 'unknown';
  if (fallbackCount === 0) return 'hardware';
  return fallbackCount === statuses.length ? 'software' : 'mixed';
}

function summarizeOperations(samples: Samples) {
  const ids = new Set<unknown>();
  const endedAtMs = new Map<unknown, number>();
  const delays: number[] = [];
  for (const { atMs, details } of samplesOf(samples, 'operation')) {
    const id = details?.operationId;
    ids.add(id);
    // A later end of the same operation replaces the earlier one. With ends at 5 and 10 and a
    // paint at 50 the delay is 40. This needs the samples in the order of time.
    if (details?.phase === 'operation-end') endedAtMs.set(id, atMs);
    const endMs = endedAtMs.get(id);
    if (details?.phase === 'next-paint' && endMs !== undefined) delays.push(atMs - endMs);
  }
  // `count` includes operations that have no paint after their end, so it can exceed the number of
  // delays.
  return { count: ids.size, inputToNextPaintP95Ms: percentile(delays, 95), inputToNextPaintMaxMs: maximum(delays) };
}

function summarizeFrames(samples: Samples) {
  const durations = durationsOf(samples, 'frame');
  // Durations of 16.7, 33.3 and 50 ms add up to 100 ms, which gives 30 fps. The rate is capped at
  // 60, so a faster display doesn't raise it. A frame counts as dropped for each whole budget
  // beyond its first, after rounding: 50 ms is 3 budgets and so 2 dropped.
  return {
    count: durations.length,
    fps: durations.length === 0 ? null : Math.min(60, (1000 * durations.length) / sum(durations)),
    p50Ms: percentile(durations, 50),
    p95Ms: percentile(durations, 95),
    p99Ms: percentile(durations, 99),
    droppedFrames: sum(durations.map((duration) => Math.max(0, Math.round(duration / FRAME_BUDGET_MS) - 1))),
  };
}

function countRenderCauses(samples: Samples): Record<string, number> {
  const counts: Record<string, number> = {};
  for (const { details } of samplesOf(samples, 'timeline-render')) {
    const causes = Array.isArray(details?.causes) ? details.causes.filter((cause) => typeof cause === 'string') : [];
    // A render with two causes counts under both, so the counts can add up to more than the
    // renders. One without a usable cause counts as `unknown`.
    for (const cause of causes.length > 0 ? causes : ['unknown']) counts[cause] = (counts[cause] ?? 0) + 1;
  }
  return counts;
}

export function summarizePerformance(samples: Samples, durationMs: number) {
  const snapshots = snapshotsOf(samples).map(({ snapshot }) => snapshot);
  const lastSnapshot = snapshots.at(-1);
  const statistic = (metric: string) => statisticOf(samples, metric);
  // `whenAbsent` is what a sample without a count is worth: a `playback-emit` stands for one
  // event, while `playback-dropped-frames` adds nothing.
  const total = (metric: string, whenAbsent: number) =>
    sum(samplesOf(samples, metric).map(({ count }) => count ?? whenAbsent));

  // The peak working set is the highest total of a single snapshot: processes of 100 and 50 KB
  // give 150. Snapshots without a CPU figure are left out of the CPU percentile and don't count as
  // 0.
  return {
    durationMs,
    gpu: {
      classification: classifyGpu(lastSnapshot),
      hardwareAccelerationEnabled: lastSnapshot?.gpu.hardwareAccelerationEnabled ?? null,
    },
    resources: {
      sampleCount: snapshots.length,
      systemCpuP95Percent: percentile(
        snapshots.flatMap(({ system }) => system.cpuPercent ?? []),
        95,
      ),
      peakLumarekWorkingSetKb: maximum(
        snapshots.map(({ processes }) => sum(processes.map(({ workingSetSizeKb }) => workingSetSizeKb))),
      ),
    },
    operations: summarizeOperations(samples),
    frame: summarizeFrames(samples),
    longTasks: statistic('long-task'),
    playbackEmits: total('playback-emit', 1),
    timelineRender: { ...statistic('timeline-render'), causes: countRenderCauses(samples) },
    previewDraw: statistic('preview-draw'),
    playback: {
      seekLatency: statistic('playback-seek-latency'),
      playLatency: statistic('playback-play-latency'),
      rafGap: statistic('playback-raf-gap'),
      droppedFrames: total('playback-dropped-frames', 0),
    },
    capture: {
      ocr: statistic('capture-ocr'),
      balance: statistic('capture-balance'),
      blurRedraw: statistic('capture-blur-redraw'),
      exportCompose: statistic('capture-export-compose'),
      manifestSave: statistic('capture-manifest-save'),
    },
    recorder: Object.fromEntries(RECORDER_METRICS.map((metric) => [metric, statistic(metric)])) as Record<
      RecorderMetric,
      MetricStatistic
    >,
  };
}

export type EditorPerformanceSummary = ReturnType<typeof summarizePerformance>;
