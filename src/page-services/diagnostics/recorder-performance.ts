import { offeredBridge } from '../page-bridge';

/** The phases of a recording's start and stop whose time is kept. */
export type RecorderMetric =
  | 'record-start-total'
  | 'record-countdown-to-start'
  | 'record-activation-after-countdown'
  | 'record-native-sck-start'
  | 'record-media-recorder-start'
  | 'record-camera-warmup'
  | 'record-camera-settle'
  | 'record-camera-start'
  | 'record-stop-total'
  | 'record-sck-stop'
  | 'record-camera-stop'
  | 'record-save-video'
  | 'record-open-editor';

interface RecorderTiming {
  metric: RecorderMetric;
  durationMs: number;
  details: Record<string, unknown>;
}

/** The main process keeps it for whoever looks into the application's speed. */
export function emitRecorderPerformanceSample(sample: RecorderTiming): void {
  offeredBridge().reportRecorderPerformanceSample?.(sample);
}
