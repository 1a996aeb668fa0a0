import { offeredBridge } from '../page-bridge';
import { recordEditorPerformanceSample } from './editor-performance';
import type { RecorderMetric } from './performance-sample';

interface RecorderTiming {
  metric: RecorderMetric;
  durationMs: number;
  details: Record<string, unknown>;
}

/** The main process keeps it for whoever looks into the application's speed. */
export function emitRecorderPerformanceSample(sample: RecorderTiming): void {
  const report = offeredBridge().reportRecorderPerformanceSample ?? recordEditorPerformanceSample;
  report(sample);
}
