/*
 * Checks samples that arrive from pages, numbers them and passes them on by one of two routes.
 * During a capture they go to all windows at once and aren't kept. Otherwise they wait in a buffer
 * until they are consumed, which empties it.
 */
import type { RecorderPerformanceSample } from '#contracts/application/diagnostics';
import { isJsonObject } from '#contracts/base/json';
import { sendToAllWindows } from '../ipc/register-ipc';
import { hasActiveEditorPerformanceCapture } from './performance-captures';

const MAX_BUFFERED_RECORDER_PERFORMANCE_SAMPLES = 200;

let nextSampleId = 1;
let bufferedSamples: RecorderPerformanceSample[] = [];

function isRecorderPerformanceSamplePayload(value: unknown): value is { metric: string } {
  if (!isJsonObject(value) || typeof value.metric !== 'string' || !value.metric.startsWith('record-')) return false;
  const { sampleId, capturedAtMs, durationMs, count, details } = value;
  // A field may be absent, but null is rejected. Fields not named here pass through unchecked into
  // the sample.
  return (
    [sampleId, capturedAtMs, durationMs, count].every((entry) => entry === undefined || typeof entry === 'number') &&
    (details === undefined || isJsonObject(details))
  );
}

/**
 * Sends a performance sample of the recorder to the editors that are measuring, or keeps it for the next measurement.
 */
export function acceptRecorderPerformanceSample(payload: unknown): void {
  if (!isRecorderPerformanceSamplePayload(payload)) return;
  // The spread comes first, so the number and time set here replace those of the sender.
  const sample = { ...payload, sampleId: nextSampleId++, capturedAtMs: Date.now() };
  if (hasActiveEditorPerformanceCapture()) {
    sendToAllWindows('performance:recorder-sample', sample);
  } else {
    // With 200 samples waiting, one more drops the oldest.
    bufferedSamples = [...bufferedSamples, sample].slice(-MAX_BUFFERED_RECORDER_PERFORMANCE_SAMPLES);
  }
}

export function consumeRecorderPerformanceSamples(): RecorderPerformanceSample[] {
  const samples = bufferedSamples;
  bufferedSamples = [];
  return samples;
}
