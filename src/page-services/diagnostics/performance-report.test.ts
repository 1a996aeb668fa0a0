/*
 * Feeds small hand-made samples to `buildPerformanceReport` and checks the figures, findings and
 * omissions in the result, so the summary and the findings are tested through the report.
 * `redactDetails` is tested directly. The helpers build samples with only the fields that a case
 * needs.
 */
import { expect, test } from 'vitest';
import { buildPerformanceReport } from './performance-report';
import { type EditorPerformanceSample, redactDetails, sanitizeProjectContext } from './performance-sample';

const reportOf = (samples: EditorPerformanceSample[]) =>
  buildPerformanceReport({ startedAtIso: '', durationMs: 1000, samples, projectContext: sanitizeProjectContext() });

const timed = (metric: string, ...durations: number[]) =>
  durations.map((durationMs) => ({ metric, atMs: 0, durationMs }));

const snapshot = (featureStatus: Record<string, string>) => ({
  metric: 'resource-snapshot',
  atMs: 0,
  details: {
    snapshot: {
      gpu: { featureStatus },
      system: { cpuPercent: 10 },
      processes: [{ workingSetSizeKb: 100 }, { workingSetSizeKb: 50 }],
      localDiagnostics: [{ details: { file: '/Users/ada/secret.mp4' } }],
    },
  },
});

test('frames are summarised by nearest rank, and late ones count as dropped', () => {
  // Measured in frames of 16.67 ms, the durations round to 1, 2 and 3, which makes 0 + 1 + 2 = 3
  // dropped frames. The median is the second of three values.
  expect(reportOf(timed('frame', 16.7, 33.3, 50)).summary.frame).toMatchObject({ droppedFrames: 3, p50Ms: 33.3 });
  // Counts down from 20 to 1, so the result is right only if the values are sorted first. Rank 19
  // of 20 holds the value 19.
  const twenty = Array.from({ length: 20 }, (_, index) => 20 - index);
  expect(reportOf(timed('frame', ...twenty)).summary.frame.p95Ms).toBe(19);
  expect(reportOf([])).toMatchObject({ summary: { frame: { fps: null } }, findings: [], environment: null });
});

// `undefined` means that no finding has the label. The pairs 34 and 34.1 show that the limit
// itself still passes. A frame of 21 ms gives about 47.6 fps.
test.each([
  ['frame', 34, 'slow_frame_p95', undefined],
  ['frame', 34.1, 'slow_frame_p95', 'warning'],
  ['frame', 50.1, 'slow_frame_p95', 'critical'],
  ['frame', 21, 'low_editor_fps', 'warning'],
  ['playback-seek-latency', 501, 'slow_playback_seek', 'critical'],
  ['record-camera-warmup', 751, 'recorder_bottleneck', 'warning'],
  ['record-save-video', 5000, 'recorder_bottleneck', undefined],
])('a %s of %d ms: %s is %s', (metric, durationMs, label, severity) => {
  const finding = reportOf(timed(metric, durationMs)).findings.find((found) => found.label === label);
  expect(finding?.severity).toBe(severity);
});

// `disabled_off` doesn't count as a fallback but `disabled_on` does. `vulkan` isn't among the
// features looked at, so no status is left to judge.
test.each([
  [{ webgl: 'enabled', webgpu: 'disabled_off' }, 'hardware'],
  [{ webgl: 'enabled', opengl: 'disabled_on' }, 'mixed'],
  [{ webgl: 'unavailable_off', opengl: 'Software' }, 'software'],
  [{ vulkan: 'disabled' }, 'unknown'],
])('the graphics features %o count as %s', (features, classification) => {
  expect(reportOf([snapshot(features)]).summary.gpu.classification).toBe(classification);
});

test('an operation is timed from its last end to the paint after it', () => {
  const step = (atMs: number, phase: string) => ({ metric: 'operation', atMs, details: { operationId: 1, phase } });
  // The paint at 1 has no end before it and is ignored. The end at 10 replaces the one at 5, so
  // the delay is 50 - 10 = 40.
  const steps = [step(1, 'next-paint'), step(5, 'operation-end'), step(10, 'operation-end'), step(50, 'next-paint')];
  expect(reportOf(steps).summary.operations).toEqual({
    count: 1,
    inputToNextPaintP95Ms: 40,
    inputToNextPaintMaxMs: 40,
  });
});

test('the local diagnostics of a snapshot stay out of the report', () => {
  const report = reportOf([snapshot({})]);
  expect(report.summary.resources.peakLumarekWorkingSetKb).toBe(150);
  expect(JSON.stringify(report)).not.toContain('secret');
});

test.each([
  'HTTPS://example.com',
  'lumarek-file:///opt/take.mp4',
  'could not read /Users/ada/take.mp4',
  '/Volumes/Work/take.mp4',
  '/home/ada/take.mp4',
  '/private/var/take.mp4',
  'C:\\Users\\ada',
])('%s is redacted', (note) => {
  // A private key such as `filePath` disappears with its value, while a harmless key stays and
  // only its text is replaced.
  expect(redactDetails({ filePath: 'a', count: 3, nested: [{ note }] })).toEqual({
    count: 3,
    nested: [{ note: '[redacted]' }],
  });
});
