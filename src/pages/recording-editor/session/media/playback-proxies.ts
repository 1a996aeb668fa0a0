/*
 * Has the page bridge make smaller playback copies of videos when the recording is large or
 * seeking proves slow, and puts their URLs into the view. Changes of the watched state and
 * reported seeks both lead to `evaluate`, which schedules `start` for an idle moment. From there,
 * each video's request runs on its own until `showProxy` swaps the URL in. The steps share `load`,
 * which is replaced when another project is loaded, so late results are recognised by their
 * generation.
 */
import { recordEditorPerformanceSample } from '#page-services/diagnostics/editor-performance';
import { getPageBridge, offeredBridge } from '#page-services/page-bridge';
import { listPlayedSources } from '#render-model/timeline/segment-sources';
import { getReferenceVideoDimensions } from '../../document/derived';
import type { EditorState } from '../../editor/editor-state';
import type { Workspace } from '../workspace';
import { cancelDerivedJobs, warnUnlessCancelled } from './derived-jobs';
import { watchState } from './watch-state';

const START_DELAY_MS = 2000;
const IDLE_TIMEOUT_MS = 2000;
const ADOPT_RETRY_MS = 200;
/**
 * Both limits must be met: 120 s is long enough, but the longer side must exceed 2560. A 2560 ×
 * 1440 recording therefore isn't large at any length, while 3840 × 2160 is from two minutes on.
 */
const LARGE_RECORDING = { seconds: 120, longSide: 2560 };
const SLOW_SEEKS = { leastDistanceSeconds: 2, leastSamples: 3, keptSamples: 20, percentile: 0.95, latencyMs: 250 };

/** Creates the state of all jobs that make playback proxies (smaller copies of videos) for one loaded project. */
const createLoad = (generation: number) => ({
  generation,
  /**
   * Request id of each running job, by the index of the video. A save that moves the files doesn't change the index.
   */
  jobs: new Map<number, string>(),
  /** Indexes of the videos that already have a playback proxy, or whose job the user has cancelled. */
  settledIndexes: new Set<number>(),
  seekLatenciesMs: [] as number[],
});

function areSeeksSlow(latenciesMs: number[]): boolean {
  if (latenciesMs.length < SLOW_SEEKS.leastSamples) return false;
  const sorted = latenciesMs.toSorted((one, other) => one - other);
  // Takes the nearest-rank percentile. With 3 to 19 samples, that is the largest one (3 samples:
  // ceil(2.85) - 1 = index 2). With 20, it is the second largest (index 18), so a single outlier
  // no longer counts as slow seeking.
  return sorted[Math.ceil(SLOW_SEEKS.percentile * sorted.length) - 1]! > SLOW_SEEKS.latencyMs;
}

function needsProxies({ document, view }: EditorState, seekLatenciesMs: number[]): boolean {
  const { videoSourcePaths, sourceDurations, duration } = document;
  const played = [...listPlayedSources(document.videoSegments)];
  // Waits for waveform jobs. Their count is among the watched values, so `evaluate` runs again
  // when it drops to 0.
  if (!view.preferences.optimizedPlaybackEnabled || view.recoveryMode || view.pendingWaveformJobCount > 0) return false;
  // Ignores the videos of deleted clips, which may be missing.
  const isMeasured =
    sourceDurations.length === videoSourcePaths.length && played.every((index) => sourceDurations[index]! > 0);
  const { width = 0, height = 0 } = getReferenceVideoDimensions(document) ?? {};
  const isLarge = duration >= LARGE_RECORDING.seconds && Math.max(width, height) > LARGE_RECORDING.longSide;
  return videoSourcePaths.length > 0 && isMeasured && (isLarge || areSeeksSlow(seekLatenciesMs));
}

/**
 * Creates playback proxies, smaller copies of videos in which seeking is slow. Works in the background while the editor
 * is idle.
 */
export function createPlaybackProxies({ editor, overlays }: Workspace) {
  let load = createLoad(editor.getView().loadGeneration);
  let cancelScheduledStart = () => {};

  function showProxy(generation: number, sourceIndex: number, playbackUrl: string, requestedAtMs: number): void {
    const { loadGeneration, proxyUrls } = editor.getView();
    if (generation !== loadGeneration) return;
    // Waits for the end of playback, because switching videos would make the picture jump.
    if (editor.store.getSnapshot().isPlaying) {
      setTimeout(showProxy, ADOPT_RETRY_MS, generation, sourceIndex, playbackUrl, requestedAtMs);
      return;
    }
    const { videoSources } = editor.getDocument();
    editor.setView({
      proxyUrls: videoSources.map((_, index) => (index === sourceIndex ? playbackUrl : proxyUrls[index])),
    });
    const durationMs = performance.now() - requestedAtMs;
    recordEditorPerformanceSample({ metric: 'proxy-job', durationMs, details: { sourceIndex } });
  }

  async function requestProxy(sourcePath: string, sourceIndex: number, durationSeconds: number): Promise<void> {
    // Keeps the job's own collections across the wait. After a change of project, `load` is
    // another object, and the old job must not delete the new project's entry for the same index.
    const { jobs, generation, settledIndexes } = load;
    const requestId = crypto.randomUUID();
    const requestedAtMs = performance.now();
    jobs.set(sourceIndex, requestId);
    overlays.update({ proxyProgress: { phase: 'queued', progress: 0 } });
    try {
      const { playbackUrl } = await getPageBridge().ensurePlaybackProxy({ requestId, sourcePath, durationSeconds });
      // Settled before it is shown, so that a proxy still waiting for the end of playback isn't
      // requested again. After a failure the index stays unsettled, and a later `start` may try
      // again.
      settledIndexes.add(sourceIndex);
      showProxy(generation, sourceIndex, playbackUrl, requestedAtMs);
    } catch (error) {
      warnUnlessCancelled('Failed to create playback proxy:', error);
    } finally {
      jobs.delete(sourceIndex);
      // Reads the current `load`, so an outdated job can't clear the progress of the new project's
      // jobs.
      if (load.jobs.size === 0) overlays.update({ proxyProgress: null });
    }
  }

  function start(): void {
    const { videoSourcePaths, sourceDurations } = editor.getDocument();
    for (const [index, sourcePath] of videoSourcePaths.entries()) {
      const seconds = sourceDurations[index]!;
      if (sourcePath && seconds > 0 && !load.settledIndexes.has(index) && !load.jobs.has(index))
        void requestProxy(sourcePath, index, seconds);
    }
  }

  function stopJobs(): void {
    cancelDerivedJobs(load.jobs.values());
    load.jobs.clear();
    overlays.update({ proxyProgress: null });
  }

  // Every call drops the scheduled start, so the 2 s delay begins anew with each watched change or
  // long seek.
  function evaluate(): void {
    cancelScheduledStart();
    const { loadGeneration } = editor.getView();
    if (load.generation !== loadGeneration) {
      stopJobs();
      load = createLoad(loadGeneration);
    }
    if (!needsProxies(editor.getState(), load.seekLatenciesMs)) return;
    const timer = setTimeout(() => {
      const idleRequest = requestIdleCallback(start, { timeout: IDLE_TIMEOUT_MS });
      // The timer has fired by now, so from here on cancelling must target the idle request.
      cancelScheduledStart = () => cancelIdleCallback(idleRequest);
    }, START_DELAY_MS);
    cancelScheduledStart = () => clearTimeout(timer);
  }

  watchState(
    editor,
    ({ document, view }) => [
      ...[view.loadGeneration, view.recoveryMode, view.preferences.optimizedPlaybackEnabled],
      ...[view.pendingWaveformJobCount, view.proxyUrls],
      ...[document.videoSourcePaths, document.sourceDurations, document.sourceDimensions, document.duration],
    ],
    evaluate,
  );
  offeredBridge().onDerivedMediaProgress?.(({ requestId, phase, progress }) => {
    if ([...load.jobs.values()].includes(requestId)) overlays.update({ proxyProgress: { phase, progress } });
  });

  return {
    reportSeekLatency(latencyMs: number, distanceSeconds: number): void {
      if (distanceSeconds < SLOW_SEEKS.leastDistanceSeconds || !Number.isFinite(latencyMs)) return;
      load.seekLatenciesMs = [...load.seekLatenciesMs, latencyMs].slice(-SLOW_SEEKS.keptSamples);
      evaluate();
    },
    cancelProxyJobs(): void {
      // Settles all current videos, so that an already scheduled `start` finds nothing to do. A
      // video added later has a new index and can still get a proxy.
      for (const index of editor.getDocument().videoSourcePaths.keys()) load.settledIndexes.add(index);
      stopJobs();
    },
  };
}
