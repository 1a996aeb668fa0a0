/*
 * Runs captures against a fake page bridge and checks the samples that end up in the report. The
 * running capture is module state that the tests share, so each must end before the next can
 * start.
 */
import { afterEach, expect, test } from 'vitest';
import { installFakePageBridge } from '../testing/fake-page-bridge';
import { recordEditorPerformanceSample } from './editor-performance';
import {
  cancelEditorPerformanceCapture,
  getEditorPerformanceLiveSummary,
  isEditorPerformanceCaptureActive,
  startEditorPerformanceCapture,
  stopEditorPerformanceCapture,
} from './performance-capture';

// Does nothing if the test has already stopped its capture.
afterEach(cancelEditorPerformanceCapture);

test('a recorder sample that is drained and also pushed counts once, at the time it was made', async () => {
  // Made 5 s before the capture starts, so its time relative to the start is -5000 ms or less.
  const sample = { metric: 'record-stop-total', sampleId: 7, capturedAtMs: Date.now() - 5000, durationMs: 90 };
  const bridge = installFakePageBridge({ consumeRecorderPerformanceSamples: () => [sample] });
  startEditorPerformanceCapture({ durationMs: null });
  // A second start is refused, and the single true at the end of this test shows that it also
  // leaves the bridge alone.
  expect(startEditorPerformanceCapture()).toBe(false);
  await expect.poll(() => getEditorPerformanceLiveSummary()?.frame.count).toBeGreaterThan(0);
  bridge.push('performance:recorder-sample', sample);

  const taken = stopEditorPerformanceCapture()!.samples.filter(({ metric }) => metric === sample.metric);
  expect(taken).toHaveLength(1);
  expect(taken[0]!.atMs).toBeLessThanOrEqual(-5000);
  expect(bridge.callsOf('setEditorPerformanceCaptureActive')).toEqual([[true], [false]]);
});

test('only the newest 20,000 samples are kept', () => {
  installFakePageBridge();
  startEditorPerformanceCapture({ durationMs: null });
  // The samples are numbered 0 to 20,004. Dropping the oldest five, 0 to 4, leaves number 5 in
  // front.
  for (let count = 0; count < 20_005; count += 1) recordEditorPerformanceSample({ metric: 'tick', count });
  const { samples } = stopEditorPerformanceCapture()!;
  expect([samples.length, samples[0]!.count]).toEqual([20_000, 5]);
});

test('a capture with a length ends by itself', async () => {
  installFakePageBridge();
  startEditorPerformanceCapture({ durationMs: 20 });
  expect(isEditorPerformanceCaptureActive()).toBe(true);
  await expect.poll(isEditorPerformanceCaptureActive).toBe(false);
});
