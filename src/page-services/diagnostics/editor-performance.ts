/** What the editors report about their own speed. Every call does nothing while no diagnosis collects the samples. */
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

/** Hands every sample to the collector, in place of any earlier one. Gives the function that ends this. */
export function collectEditorPerformanceSamples(collector: Collector): () => void {
  collect = collector;
  return () => {
    if (collect === collector) collect = null;
  };
}

export function recordEditorPerformanceSample(measurement: EditorPerformanceMeasurement): void {
  collect?.(measurement);
}

/** Records how long the work took, whether it succeeded or not. */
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

/** Begins something that the user waits for, such as a drag. Null while nothing is collected. */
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

/** For an edit that the user waits for, and that is made at once. */
export function measureEditorPerformanceOperation(kind: string, edit: () => void, details?: Details): void {
  const operationId = startEditorPerformanceOperation(kind, details);
  edit();
  finishEditorPerformanceOperation(operationId, kind, details);
}
