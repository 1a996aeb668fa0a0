/*
 * Gathers measurements from four independent probes and hands them to one `keep` callback: samples
 * from the main process, gaps between animation frames, long tasks, and repeated snapshots of
 * resources and media elements. A probe begins as soon as it is called and returns the function
 * that ends it. `startPerformanceProbes` starts them together and bundles their stop functions
 * into one. The probes share nothing but `keep`, so one that finds no support in the browser or
 * bridge leaves the others unaffected.
 */
import { isJsonObject } from '#contracts/base/json';
import { offeredBridge } from '../page-bridge';
import type { EditorPerformanceMeasurement } from './editor-performance';
import { isRecorderMetric } from './performance-sample';

const SNAPSHOT_PERIOD_MS = 1000;

/** Stores a measurement. It counts as made now, unless a wall-clock time is given. */
type Keep = (measurement: EditorPerformanceMeasurement, capturedAtMs?: number) => void;

/** Starts measuring. Returns a function that stops it. */
type Probe = (keep: Keep) => () => void;

const probeRecorder: Probe = (keep) => {
  const bridge = offeredBridge();
  // Ids of the performance samples stored so far. A sample can arrive twice, by a push and by reading the main
  // process's buffer.
  const takenIds = new Set<number>();
  const take = (sample: unknown) => {
    if (!isJsonObject(sample) || !isRecorderMetric(sample.metric)) return;
    const { metric, sampleId, capturedAtMs, durationMs, count, details } = sample;
    // A sample without a numeric id can't be recognised as a repeat, so it is kept each time it
    // arrives.
    if (typeof sampleId === 'number') {
      if (takenIds.has(sampleId)) return;
      takenIds.add(sampleId);
    }
    const measurement: EditorPerformanceMeasurement = {
      metric,
      ...(typeof durationMs === 'number' && { durationMs }),
      ...(typeof count === 'number' && { count }),
      ...(isJsonObject(details) && { details }),
    };
    // A buffered sample may be older than this probe. Without its own time it would count as made
    // on arrival.
    keep(measurement, typeof capturedAtMs === 'number' ? capturedAtMs : undefined);
  };

  // Subscribes before reading the buffer, so that a sample made in between isn't lost. `takenIds`
  // removes the overlap.
  const unsubscribe = bridge.onRecorderPerformanceSample?.(take);
  bridge.setEditorPerformanceCaptureActive?.(true);
  bridge.consumeRecorderPerformanceSamples?.().then(
    (samples) => samples.forEach(take),
    () => {},
  );
  return () => {
    unsubscribe?.();
    bridge.setEditorPerformanceCaptureActive?.(false);
  };
};

const probeFrames: Probe = (keep) => {
  let previousMs: number | null = null;
  // The first callback only sets the starting time, so four callbacks give three durations.
  // `request` is replaced on each frame, because cancelling needs the id of the pending one.
  let request = requestAnimationFrame(function onFrame(nowMs) {
    if (previousMs !== null) keep({ metric: 'frame', durationMs: nowMs - previousMs });
    previousMs = nowMs;
    request = requestAnimationFrame(onFrame);
  });
  return () => cancelAnimationFrame(request);
};

const probeLongTasks: Probe = (keep) => {
  const observer = new PerformanceObserver((list) => {
    for (const { duration, startTime } of list.getEntries()) {
      keep({ metric: 'long-task', durationMs: duration, details: { startTimeMs: startTime } });
    }
  });
  if (PerformanceObserver.supportedEntryTypes.includes('longtask')) observer.observe({ type: 'longtask' });
  return () => observer.disconnect();
};

function countMediaElements() {
  const count = (tag: 'video' | 'audio', test: (element: HTMLMediaElement) => boolean) =>
    [...document.querySelectorAll(tag)].filter(test).length;
  // `currentSrc` also covers a source chosen from `<source>` children, which `src` doesn't show.
  const hasSource = (element: HTMLMediaElement) => Boolean(element.currentSrc || element.src);
  const isPlaying = (element: HTMLMediaElement) => !element.paused;
  return {
    attachedVideoSources: count('video', hasSource),
    attachedAudioSources: count('audio', hasSource),
    playingVideoElements: count('video', isPlaying),
    playingAudioElements: count('audio', isPlaying),
  };
}

const probeResources: Probe = (keep) => {
  const takeSnapshot = async () => {
    const bridge = offeredBridge();
    // Each call catches its own failure. Otherwise one rejection would reject `Promise.all` and
    // lose the other result and the media counts too.
    const [snapshot, fileRanges] = await Promise.all([
      bridge.getPerformanceDiagnosisSnapshot?.().catch(() => null),
      bridge.getFileRangePerformanceMetrics?.().catch(() => null),
    ]);
    if (snapshot) keep({ metric: 'resource-snapshot', details: { snapshot } });
    if (fileRanges) keep({ metric: 'file-range', details: { ...fileRanges } });
    keep({ metric: 'media-elements', details: countMediaElements() });
  };
  // `setInterval` first fires after a full period, so this call gives even a capture of under a
  // second its snapshot.
  void takeSnapshot();
  const timer = setInterval(takeSnapshot, SNAPSHOT_PERIOD_MS);
  return () => clearInterval(timer);
};

/** Starts all automatic measurements of a performance diagnosis. */
export const startPerformanceProbes: Probe = (keep) => {
  const stops = [probeRecorder, probeFrames, probeLongTasks, probeResources].map((probe) => probe(keep));
  return () => {
    for (const stop of stops) stop();
  };
};
