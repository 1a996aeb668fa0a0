/** Measures the editors' speed. All functions do nothing unless a performance diagnosis is running. */
import { afterTwoFrames } from '../window/animation-frames';

type Details = Record<string, unknown>;

export interface EditorPerformanceMeasurement {
  metric: string;
  durationMs?: number;
  count?: number;
  details?: Details;
}

type Collector = (measurement: EditorPerformanceMeasurement) => void;

let collect: Collector | null = null;
let nextOperationId = 1;

/**
 * Sends all performance samples to this collector, which replaces an earlier one. Returns a function that stops this.
 */
export function collectEditorPerformanceSamples(collector: Collector): () => void {
  collect = collector;
  return () => {
    if (collect === collector) collect = null;
  };
}

export function recordEditorPerformanceSample(measurement: EditorPerformanceMeasurement): void {
  collect?.(measurement);
}

/** Measures the duration of an asynchronous function, even if it fails. */
export async function measureEditorPerformanceAsync<Result>(
  metric: string,
  work: () => Promise<Result>,
): Promise<Result> {
  const startedAt = performance.now();
  try {
    return await work();
  } finally {
    collect?.({ metric, durationMs: performance.now() - startedAt });
  }
}

export function markEditorPerformanceOperation(
  operationId: number | null,
  kind: string,
  phase: string,
  details?: Details,
): void {
  if (operationId !== null) collect?.({ metric: 'operation', details: { operationId, kind, phase, ...details } });
}

/** Starts measuring something that the user waits for, such as a drag. Returns null if nothing is measured. */
export function startEditorPerformanceOperation(kind: string, details?: Details): number | null {
  if (!collect) return null;
  const operationId = nextOperationId++;
  markEditorPerformanceOperation(operationId, kind, 'operation-start', details);
  return operationId;
}

export function finishEditorPerformanceOperation(operationId: number | null, kind: string, details?: Details): void {
  if (operationId === null || !collect) return;
  markEditorPerformanceOperation(operationId, kind, 'commit', details);
  markEditorPerformanceOperation(operationId, kind, 'operation-end', details);
  afterTwoFrames(() => markEditorPerformanceOperation(operationId, kind, 'next-paint', details));
}

/** Measures an edit that is finished when `edit` returns, and the drawing after it. */
export function measureEditorPerformanceOperation(kind: string, edit: () => void, details?: Details): void {
  const operationId = startEditorPerformanceOperation(kind, details);
  edit();
  finishEditorPerformanceOperation(operationId, kind, details);
}
