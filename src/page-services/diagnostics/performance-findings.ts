/*
 * Compares a performance summary with fixed limits and returns a finding for each limit that is
 * broken. The checks return null for a value that is missing or acceptable, and these nulls are
 * filtered out at the end. Most durations share one check with a limit for warnings and an
 * optional one for critical findings, while frame rate, long tasks, dropped frames and GPU have
 * rules of their own. Findings keep the order of the checks and aren't sorted by severity.
 */
import type { RecorderMetric } from './performance-sample';
import type { EditorPerformanceSummary } from './performance-summary';

export interface EditorPerformanceFinding {
  area: 'editor' | 'recorder';
  severity: 'warning' | 'critical';
  label: string;
  message: string;
  metric?: string;
  /**
   * Left out of findings that aren't about a duration, such as those on frame rate, dropped frames
   * and GPU.
   */
  valueMs?: number;
}

const RECORDER_PHASES: readonly [metric: RecorderMetric, label: string][] = [
  ['record-activation-after-countdown', 'post-countdown recorder activation'],
  ['record-native-sck-start', 'native SCK start'],
  ['record-media-recorder-start', 'MediaRecorder fallback start'],
  ['record-camera-warmup', 'camera warmup'],
  ['record-camera-start', 'camera recorder start'],
  ['record-stop-total', 'recorder stop'],
  ['record-open-editor', 'editor open'],
];

/** Returns the slowest phase of starting or stopping a recording, or null without measurements. */
export function findRecorderBottleneck({ recorder }: EditorPerformanceSummary) {
  let slowest: { metric: RecorderMetric; label: string; valueMs: number } | null = null;
  for (const [metric, label] of RECORDER_PHASES) {
    // Takes the slowest sample of each phase, so a single slow start is enough to make that phase
    // the bottleneck.
    const valueMs = recorder[metric].maxMs;
    // Phases without measurements are skipped. On a tie the earlier one in the list stays, so with
    // 400, 900 and 900 ms the second phase is returned.
    if (valueMs !== null && (!slowest || valueMs > slowest.valueMs)) slowest = { metric, label, valueMs };
  }
  return slowest;
}

interface TimeLimit {
  area?: EditorPerformanceFinding['area'];
  label: string;
  metric: string;
  /** First words of the message about a slow phase, which ends with the measured duration. */
  lead: string;
  warningMs: number;
  /**
   * Without this limit, the finding is a warning however long the phase took.
   */
  criticalMs?: number;
}

/**
 * Both limits must be exceeded, not just reached. With 34 and 50, a value of 34 gives no finding,
 * 34.1 and 50 give a warning, and 50.1 is critical.
 */
function checkTime(valueMs: number | null, limit: TimeLimit): EditorPerformanceFinding | null {
  const { area = 'editor', label, metric, lead, warningMs, criticalMs = Number.POSITIVE_INFINITY } = limit;
  if (valueMs === null || valueMs <= warningMs) return null;
  const severity = valueMs > criticalMs ? 'critical' : 'warning';
  // Only the message is rounded. A value of 34.04 breaks a limit of 34 but reads as 34.0ms, while
  // valueMs keeps the exact number.
  return { area, severity, label, message: `${lead} ${valueMs.toFixed(1)}ms.`, metric, valueMs };
}

function checkFrameRate({ frame: { fps } }: EditorPerformanceSummary): EditorPerformanceFinding | null {
  // Here lower is worse, so the comparisons are reversed: 50 passes, 45 is still a warning and
  // 44.9 is critical.
  if (fps === null || fps >= 50) return null;
  return {
    area: 'editor',
    severity: fps < 45 ? 'critical' : 'warning',
    label: 'low_editor_fps',
    message: `Average captured editor FPS was ${fps.toFixed(1)}.`,
  };
}

function checkLongTasks({ longTasks: { count, maxMs } }: EditorPerformanceSummary): EditorPerformanceFinding | null {
  // Tests the longest duration instead of the count, which also ensures that valueMs below is a
  // number.
  if (maxMs === null) return null;
  return {
    area: 'editor',
    severity: 'warning',
    label: 'long_tasks_present',
    message: `${count} long task(s) were captured.`,
    metric: 'long-task',
    valueMs: maxMs,
  };
}

function checkDroppedFrames({ playback }: EditorPerformanceSummary): EditorPerformanceFinding | null {
  // Ten dropped frames are tolerated, so the eleventh is the first to cause a finding.
  if (playback.droppedFrames <= 10) return null;
  return {
    area: 'editor',
    severity: 'warning',
    label: 'playback_dropped_frames',
    message: `${playback.droppedFrames} video frame(s) were dropped in the first second after play.`,
    metric: 'playback-dropped-frames',
  };
}

function checkGpu({ gpu: { classification } }: EditorPerformanceSummary): EditorPerformanceFinding | null {
  // Any other classification gives no finding, so a GPU whose state couldn't be determined isn't
  // reported as a fallback.
  if (classification !== 'software' && classification !== 'mixed') return null;
  const isSoftware = classification === 'software';
  return {
    area: 'editor',
    severity: isSoftware ? 'critical' : 'warning',
    label: 'gpu_fallback',
    message: isSoftware
      ? 'GPU feature status indicates software rendering.'
      : 'GPU feature status indicates a mix of hardware acceleration and software fallbacks.',
  };
}

export function buildPerformanceFindings(summary: EditorPerformanceSummary): EditorPerformanceFinding[] {
  // Only the slowest phase is judged, so there is at most one finding about the recorder, even if
  // several phases exceed 750 ms. Without recorder measurements this is null, which the filter
  // removes.
  const bottleneck = findRecorderBottleneck(summary);
  return [
    checkFrameRate(summary),
    checkTime(summary.frame.p95Ms, {
      label: 'slow_frame_p95',
      metric: 'frame',
      lead: 'Frame p95 was',
      warningMs: 34,
      criticalMs: 50,
    }),
    checkLongTasks(summary),
    checkTime(summary.timelineRender.p95Ms, {
      label: 'timeline_render_cost',
      metric: 'timeline-render',
      lead: 'Timeline render p95 was',
      warningMs: 16,
    }),
    checkTime(summary.playback.seekLatency.p95Ms, {
      label: 'slow_playback_seek',
      metric: 'playback-seek-latency',
      lead: 'Playback seek→seeked p95 was',
      warningMs: 250,
      criticalMs: 500,
    }),
    checkTime(summary.playback.rafGap.p95Ms, {
      label: 'playback_raf_gaps',
      metric: 'playback-raf-gap',
      lead: 'Playback draw-loop rAF gap p95 was',
      warningMs: 25,
    }),
    checkDroppedFrames(summary),
    checkTime(summary.operations.inputToNextPaintP95Ms, {
      label: 'slow_operation_to_paint',
      metric: 'operation',
      lead: 'Operation commit→next paint p95 was',
      warningMs: 33,
      criticalMs: 50,
    }),
    checkGpu(summary),
    bottleneck &&
      checkTime(bottleneck.valueMs, {
        area: 'recorder',
        label: 'recorder_bottleneck',
        metric: bottleneck.metric,
        lead: `Recorder bottleneck appears to be ${bottleneck.label} at`,
        warningMs: 750,
        criticalMs: 1500,
      }),
  ].filter((finding) => finding !== null);
}
