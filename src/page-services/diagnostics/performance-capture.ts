/*
 * Runs one performance capture at a time and turns its samples into a report. Starting connects
 * the probes and the editor's own measurements to a session, which is then made current and
 * announced to the listeners. Stopping reads the session, disconnects both sources and clears it,
 * whether a caller or the timer asked for it. Samples count only while their session is the
 * current one.
 */
import { collectEditorPerformanceSamples, type EditorPerformanceMeasurement } from './editor-performance';
import { startPerformanceProbes } from './performance-probes';
import { buildPerformanceReport, type EditorPerformanceReport, serializePerformanceReport } from './performance-report';
import {
  type EditorPerformanceProjectContext,
  type EditorPerformanceSample,
  redactDetails,
  sanitizeProjectContext,
} from './performance-sample';
import { type EditorPerformanceSummary, summarizePerformance } from './performance-summary';

const MAX_SAMPLES = 20_000;
const DEFAULT_DURATION_MS = 15_000;
const DOWNLOAD_URL_LIFETIME_MS = 1000;

interface EditorPerformanceCaptureSession {
  /** Start of the measurement on the page's monotonic clock. */
  startedAtMs: number;
  /**
   * The same moment on the wall clock, for the report and for samples that bring their own
   * wall-clock time.
   */
  startedAt: Date;
  samples: EditorPerformanceSample[];
  projectContext: EditorPerformanceProjectContext;
  stopMeasuring: () => void;
}

interface EditorPerformanceCaptureOptions {
  /** Duration of the performance measurement. With null, 0 or less, it runs until it is stopped. */
  durationMs?: number | null;
  /** True to download the report at the end. */
  autoDownload?: boolean;
  projectContext?: Partial<EditorPerformanceProjectContext>;
}

let capture: EditorPerformanceCaptureSession | null = null;
const listeners = new Set<() => void>();

function setCapture(next: EditorPerformanceCaptureSession | null): void {
  capture = next;
  // Goes through a copy, so that listeners may subscribe or unsubscribe during the calls without
  // changing this round.
  for (const listener of [...listeners]) listener();
}

const elapsedMs = (session: EditorPerformanceCaptureSession) => Math.max(0, performance.now() - session.startedAtMs);

function addSample(
  session: EditorPerformanceCaptureSession,
  measurement: EditorPerformanceMeasurement,
  capturedAtMs?: number,
): void {
  // Drops a measurement that finishes after its performance diagnosis has ended.
  if (session !== capture) return;
  const { metric, details } = measurement;
  // A sample with its own time is placed relative to the start, so one made 5 s earlier gets
  // -5000. Others get the time elapsed until now. Details are redacted except those of a resource
  // snapshot.
  session.samples.push({
    ...measurement,
    atMs: capturedAtMs === undefined ? elapsedMs(session) : capturedAtMs - session.startedAt.getTime(),
    ...(details && metric !== 'resource-snapshot' && { details: redactDetails(details) }),
  });
  // Removes the oldest sample, so a long capture keeps its latest part and its memory stays
  // bounded.
  if (session.samples.length > MAX_SAMPLES) session.samples.shift();
}

export function downloadReport(report: EditorPerformanceReport): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(new Blob([serializePerformanceReport(report)], { type: 'application/json' }));
  // Colons and dots don't suit file names everywhere, so a time such as 10:20:30.456Z becomes
  // 10-20-30-456Z.
  link.download = `editor-performance-capture-${report.startedAtIso.replace(/[:.]/g, '-')}.json`;
  link.click();
  // Keeps the URL alive for a moment, because the browser may still need it after the click to
  // begin the download.
  setTimeout(() => URL.revokeObjectURL(link.href), DOWNLOAD_URL_LIFETIME_MS);
}

/**
 * Starts to measure the editor's performance. A number is the duration in milliseconds. Returns false if a measurement
 * is already running.
 */
export function startEditorPerformanceCapture(
  options: number | EditorPerformanceCaptureOptions = DEFAULT_DURATION_MS,
): boolean {
  if (capture) return false;
  // A plain number, or no argument at all, also downloads the report. An options object does so
  // only with autoDownload, so an empty one measures for 15 s without a download.
  const {
    durationMs = DEFAULT_DURATION_MS,
    autoDownload = false,
    projectContext,
  }: EditorPerformanceCaptureOptions = typeof options === 'number'
    ? { durationMs: options, autoDownload: true }
    : options;

  const stopOnTime = () => {
    const report = stopEditorPerformanceCapture();
    if (report && autoDownload) downloadReport(report);
  };
  const stopTimer = durationMs !== null && durationMs > 0 ? setTimeout(stopOnTime, durationMs) : undefined;
  // Both callbacks refer to the session declared below. The sources must therefore not call them
  // synchronously while being connected, which would throw a ReferenceError.
  const stopProbes = startPerformanceProbes((...measured) => addSample(session, ...measured));
  const stopCollecting = collectEditorPerformanceSamples((measurement) => addSample(session, measurement));
  const session: EditorPerformanceCaptureSession = {
    startedAtMs: performance.now(),
    startedAt: new Date(),
    samples: [],
    projectContext: sanitizeProjectContext(projectContext),
    stopMeasuring() {
      clearTimeout(stopTimer);
      stopProbes();
      stopCollecting();
    },
  };
  setCapture(session);
  return true;
}

/** Ends the performance measurement without a report. */
export function cancelEditorPerformanceCapture(): void {
  if (!capture) return;
  // Disconnects the sources while the session is still current, so samples they deliver on
  // stopping are kept. The listeners run only afterwards, so one of them can start a new capture
  // without having it torn down here.
  capture.stopMeasuring();
  setCapture(null);
}

export function stopEditorPerformanceCapture(): EditorPerformanceReport | null {
  if (!capture) return null;
  // Read before the cancellation clears the capture. The array is the session's own, so it also
  // gets samples that arrive during the disconnection.
  const { startedAt, samples, projectContext } = capture;
  const durationMs = elapsedMs(capture);
  cancelEditorPerformanceCapture();
  return buildPerformanceReport({ startedAtIso: startedAt.toISOString(), durationMs, samples, projectContext });
}

export const isEditorPerformanceCaptureActive = (): boolean => capture !== null;

/** Calls the listener whenever a performance measurement starts or ends. */
export function subscribeEditorPerformanceCapture(listener: () => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

/**
 * Summarises all samples kept so far on each call, so the work grows with the capture. Returns
 * null if none is running.
 */
export const getEditorPerformanceLiveSummary = (): EditorPerformanceSummary | null =>
  capture && summarizePerformance(capture.samples, elapsedMs(capture));
