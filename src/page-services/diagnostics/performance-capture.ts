import { afterTwoFrames } from '../window/animation-frames';
import { type Measurement, startPerformanceProbes } from './performance-probes';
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
  /** On the page's monotonic clock. */
  startedAtMs: number;
  startedAt: Date;
  samples: EditorPerformanceSample[];
  projectContext: EditorPerformanceProjectContext;
  stopMeasuring: () => void;
}

export interface EditorPerformanceCaptureOptions {
  /** Null, 0 or less: until it is stopped. */
  durationMs?: number | null;
  /** Offer the report as a download when the time is over. */
  autoDownload?: boolean;
  projectContext?: Partial<EditorPerformanceProjectContext>;
}

type Fields = Record<string, unknown>;

let capture: EditorPerformanceCaptureSession | null = null;
let nextOperationId = 1;
const listeners = new Set<() => void>();

function setCapture(next: EditorPerformanceCaptureSession | null): void {
  capture = next;
  for (const listener of [...listeners]) listener();
}

const elapsedMs = (session: EditorPerformanceCaptureSession) => Math.max(0, performance.now() - session.startedAtMs);

function keepSample(session: EditorPerformanceCaptureSession, measurement: Measurement, capturedAtMs?: number): void {
  // What answers after its capture has ended doesn't belong to the next one.
  if (session !== capture) return;
  const { metric, details } = measurement;
  session.samples.push({
    ...measurement,
    atMs: capturedAtMs === undefined ? elapsedMs(session) : capturedAtMs - session.startedAt.getTime(),
    ...(details && metric !== 'resource-snapshot' && { details: redactDetails(details) }),
  });
  if (session.samples.length > MAX_SAMPLES) session.samples.shift();
}

function downloadReport(report: EditorPerformanceReport): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(new Blob([serializePerformanceReport(report)], { type: 'application/json' }));
  link.download = `editor-performance-capture-${report.startedAtIso.replace(/[:.]/g, '-')}.json`;
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), DOWNLOAD_URL_LIFETIME_MS);
}

/** A number is a length in milliseconds, after which the report is downloaded. False while another capture runs. */
export function startEditorPerformanceCapture(
  options: number | EditorPerformanceCaptureOptions = DEFAULT_DURATION_MS,
): boolean {
  if (capture) return false;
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
  const stopProbes = startPerformanceProbes((...measured) => keepSample(session, ...measured));
  const session: EditorPerformanceCaptureSession = {
    startedAtMs: performance.now(),
    startedAt: new Date(),
    samples: [],
    projectContext: sanitizeProjectContext(projectContext),
    stopMeasuring() {
      clearTimeout(stopTimer);
      stopProbes();
    },
  };
  setCapture(session);
  return true;
}

/** Ends the capture without a report. */
export function cancelEditorPerformanceCapture(): void {
  if (!capture) return;
  capture.stopMeasuring();
  setCapture(null);
}

export function stopEditorPerformanceCapture(): EditorPerformanceReport | null {
  if (!capture) return null;
  const { startedAt, samples, projectContext } = capture;
  const durationMs = elapsedMs(capture);
  cancelEditorPerformanceCapture();
  return buildPerformanceReport({ startedAtIso: startedAt.toISOString(), durationMs, samples, projectContext });
}

export const isEditorPerformanceCaptureActive = (): boolean => capture !== null;

/** The listener hears every start and end of a capture. */
export function subscribeEditorPerformanceCapture(listener: () => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

export const getEditorPerformanceLiveSummary = (): EditorPerformanceSummary | null =>
  capture && summarizePerformance(capture.samples, elapsedMs(capture));

/** Costs nothing while no capture runs. */
export function recordEditorPerformanceSample(measurement: Measurement): void {
  if (capture) keepSample(capture, measurement);
}

export async function measureEditorPerformanceAsync<Result>(
  metric: string,
  work: () => Promise<Result>,
): Promise<Result> {
  const startedAtMs = performance.now();
  try {
    return await work();
  } finally {
    recordEditorPerformanceSample({ metric, durationMs: performance.now() - startedAtMs });
  }
}

/** Notes a step of a gesture, such as "visual-update" when a change reaches the screen. */
export function markEditorPerformanceOperation(
  operationId: number | null,
  kind: string,
  phase: string,
  fields?: Fields,
): void {
  if (operationId === null) return;
  recordEditorPerformanceSample({ metric: 'operation', details: { ...fields, operationId, kind, phase } });
}

/** Gives the gesture's id, or null while no capture runs. */
export function startEditorPerformanceOperation(kind: string, fields?: Fields): number | null {
  if (!capture) return null;
  const operationId = nextOperationId++;
  markEditorPerformanceOperation(operationId, kind, 'operation-start', fields);
  return operationId;
}

export function finishEditorPerformanceOperation(operationId: number | null, kind: string, fields?: Fields): void {
  if (operationId === null || !capture) return;
  markEditorPerformanceOperation(operationId, kind, 'commit', fields);
  markEditorPerformanceOperation(operationId, kind, 'operation-end', fields);
  afterTwoFrames(() => markEditorPerformanceOperation(operationId, kind, 'next-paint', fields));
}
