import { offeredBridge } from '../page-bridge';
import { recordEditorPerformanceSample } from './editor-performance';
import type { RecorderMetric } from './performance-sample';

interface RecorderTiming {
  metric: RecorderMetric;
  durationMs: number;
  details: Record<string, unknown>;
}

/** Sends a timing to the main process, which keeps it for performance diagnoses. */
export function emitRecorderPerformanceSample(sample: RecorderTiming): void {
  const report = offeredBridge().reportRecorderPerformanceSample ?? recordEditorPerformanceSample;
  report(sample);
}
