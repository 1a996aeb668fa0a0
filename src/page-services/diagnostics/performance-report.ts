/*
 * Turns the samples of a finished capture into one report object and serializes it as JSON. The
 * samples are first condensed into a summary, the findings are derived from that summary, and the
 * diagnoses of editor, recorder and export combine both with details of single samples. Nothing is
 * kept between calls. Snapshots are copied field by field, and the closing `samples` list holds
 * just the metrics that have no place of their own.
 */
import {
  buildPerformanceFindings,
  type EditorPerformanceFinding,
  findRecorderBottleneck,
} from './performance-findings';
import type { EditorPerformanceProjectContext } from './performance-sample';
import {
  type EditorPerformanceSummary,
  type Samples,
  samplesOf,
  snapshotsOf,
  summarizePerformance,
} from './performance-summary';

type Findings = readonly EditorPerformanceFinding[];

export const PERFORMANCE_DIAGNOSIS_MAX_REPORT_BYTES = 10 * 1024 * 1024;

/** Metrics that have a list of their own in the report. */
const LISTED_APART = new Set(['operation', 'frame', 'long-task', 'resource-snapshot']);

/**
 * Compares no timings itself: the note depends on whether `buildPerformanceFindings` reported
 * anything for the editor, so both can't disagree.
 */
function diagnoseEditor({ frame, longTasks, timelineRender }: EditorPerformanceSummary, findings: Findings) {
  return {
    fps: frame.fps,
    frameP95Ms: frame.p95Ms,
    droppedFrames: frame.droppedFrames,
    longTaskCount: longTasks.count,
    timelineRenderP95Ms: timelineRender.p95Ms,
    notes: [
      findings.some(({ area }) => area === 'editor')
        ? 'Editor capture has at least one frame/render timing warning.'
        : 'Editor frame/render timings are within the current diagnostic thresholds.',
    ],
  };
}

function diagnoseRecorder(samples: Samples, summary: EditorPerformanceSummary, findings: Findings) {
  const bottleneck = findRecorderBottleneck(summary);
  // The first start sample supplies the countdown. Its details are untyped and may be absent,
  // hence the checks of type and of `=== true` below.
  const start = samplesOf(samples, 'record-start-total')[0]?.details;
  const countdownSeconds = typeof start?.countdownSeconds === 'number' ? start.countdownSeconds : null;
  const activationMs = summary.recorder['record-activation-after-countdown'].maxMs;

  const notes: string[] = [];
  if (start?.startTotalIncludesCountdown === true) {
    notes.push('record-start-total includes the visible countdown and start UI path.');
  }
  // Compared with null, not by truthiness, so a countdown of 0 seconds is still reported.
  if (countdownSeconds !== null) notes.push(`Configured recorder countdown was ${countdownSeconds}s.`);
  if (activationMs !== null) notes.push(`Post-countdown activation was ${activationMs.toFixed(1)}ms.`);
  // Three outcomes: no timings at all, timings without a recorder finding, or a recorder finding.
  // The last adds no note here, as the findings are part of the report themselves.
  if (!bottleneck) {
    notes.push('No recorder timing samples were captured.');
  } else if (!findings.some(({ area }) => area === 'recorder')) {
    notes.push(`Recorder timings are within the current thresholds; largest measured phase was ${bottleneck.label}.`);
  }

  return {
    hasSamples: bottleneck !== null,
    likelyBottleneck: bottleneck?.label ?? null,
    bottleneckMetric: bottleneck?.metric ?? null,
    bottleneckMs: bottleneck?.valueMs ?? null,
    startTotalMs: summary.recorder['record-start-total'].maxMs,
    activationAfterCountdownMs: activationMs,
    countdownSeconds,
    notes,
  };
}

/**
 * Takes the first value that is a string with characters in it, so an empty one gives way to the
 * next candidate.
 */
const firstText = (...values: unknown[]) =>
  values.find((value): value is string => typeof value === 'string' && value !== '') ?? null;

function diagnoseExport(samples: Samples) {
  // The first sample of any metric that names an engine decides. The reason is read from that same
  // sample, so engine and reason belong together. Without such a sample both are null.
  const details = samples.find((sample) => firstText(sample.details?.selectedEngine, sample.details?.engine))?.details;
  return {
    selectedEngine: firstText(details?.selectedEngine, details?.engine),
    fallbackReason: firstText(details?.engineSelectionReason, details?.fallbackReason),
    notes: ['Export engine selection is reported in export job telemetry, not this editor capture.'],
  };
}

interface FinishedCapture {
  startedAtIso: string;
  durationMs: number;
  samples: Samples;
  projectContext: EditorPerformanceProjectContext;
}

/**
 * The order matters: findings need the summary, and the diagnoses need both. `environment`, `gpu`
 * and `gpuEvents` come from the last snapshot alone, whereas `resources` has an entry for each
 * one. `endedAtIso` is the moment of this call, not the start plus `durationMs`.
 */
export function buildPerformanceReport({ startedAtIso, durationMs, samples, projectContext }: FinishedCapture) {
  const summary = summarizePerformance(samples, durationMs);
  const findings = buildPerformanceFindings(summary);
  const snapshots = snapshotsOf(samples);
  const lastSnapshot = snapshots.at(-1)?.snapshot;
  return {
    kind: 'lumarek-performance-diagnosis',
    version: 3,
    startedAtIso,
    endedAtIso: new Date().toISOString(),
    durationMs,
    environment: lastSnapshot?.environment ?? null,
    gpu: lastSnapshot?.gpu ?? null,
    // Copies only known fields, because the snapshot's diagnostics may contain file paths.
    resources: snapshots.map(({ atMs, snapshot: { capturedAtIso, system, mainProcess, processes } }) => ({
      atMs,
      capturedAtIso,
      system,
      mainProcess,
      processes,
    })),
    operations: samplesOf(samples, 'operation'),
    frames: samplesOf(samples, 'frame'),
    longTasks: samplesOf(samples, 'long-task'),
    projectContext,
    gpuEvents: lastSnapshot?.gpuEvents ?? [],
    summary,
    diagnostics: {
      editor: diagnoseEditor(summary, findings),
      recorder: diagnoseRecorder(samples, summary, findings),
      export: diagnoseExport(samples),
      findings,
    },
    findings,
    samples: samples.filter(({ metric }) => !LISTED_APART.has(metric)),
  };
}

/**
 * Derived from the returned object, so a field added there reaches the users of this type without
 * a second declaration.
 */
export type EditorPerformanceReport = ReturnType<typeof buildPerformanceReport>;

export const serializePerformanceReport = (report: EditorPerformanceReport): string => JSON.stringify(report, null, 2);
