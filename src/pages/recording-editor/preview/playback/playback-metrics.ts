/*
 * Times the seeks and starts of the preview's video and hands the samples to the editor's
 * performance diagnostics. A seek is timed from the `onSeek` callback of a `MediaPair` to the
 * `seeked` event of its active element. The pair holds one such callback, so `measureSeeks`
 * replaces an earlier one.
 */
import {
  finishEditorPerformanceOperation,
  markEditorPerformanceOperation,
  recordEditorPerformanceSample,
  startEditorPerformanceOperation,
} from '#page-services/diagnostics/editor-performance';
import type { MediaPair } from './media-pair';

const DROPPED_FRAMES_WINDOW_MS = 1000;

/** Measures the duration of each seek of the visible video element. */
export function measureSeeks(video: MediaPair, onSample: (latencyMs: number, distance: number) => void): void {
  // A newer seek overwrites this, so the latency then counts from the newer start.
  let seek: { startMs: number; distance: number } | null = null;
  video.onSeek = (distance) => {
    seek = { startMs: performance.now(), distance };
  };
  for (const element of video.elements) {
    element.addEventListener('seeked', () => {
      // The standby element also fires `seeked`, but it is sent ahead without `onSeek`, so its
      // arrival must not end the measurement.
      if (!seek || element !== video.element) return;
      const { startMs, distance } = seek;
      const durationMs = performance.now() - startMs;
      seek = null;
      recordEditorPerformanceSample({ metric: 'playback-seek-latency', durationMs });
      onSample(durationMs, distance);
    });
  }
}

/** Measures how long playback takes to start. Call the returned function when playback has begun. */
export function measureStart(video: MediaPair<HTMLVideoElement>): (wasHeld: boolean) => void {
  const startMs = performance.now();
  const operation = startEditorPerformanceOperation('playback');
  return (wasHeld) => {
    if (operation === null) return;
    const details = { wasHeld };
    markEditorPerformanceOperation(operation, 'playback', 'visual-update', details);
    recordEditorPerformanceSample({
      metric: 'playback-play-latency',
      durationMs: performance.now() - startMs,
      details,
    });
    finishEditorPerformanceOperation(operation, 'playback');
    const { element } = video;
    // The counters add up over the life of a source, so the window needs a difference. The element
    // is kept because the pair can swap at a cut.
    const before = element.getVideoPlaybackQuality();
    setTimeout(() => {
      const after = element.getVideoPlaybackQuality();
      recordEditorPerformanceSample({
        metric: 'playback-dropped-frames',
        count: Math.max(0, after.droppedVideoFrames - before.droppedVideoFrames),
        details: { decodedFrames: Math.max(0, after.totalVideoFrames - before.totalVideoFrames) },
      });
    }, DROPPED_FRAMES_WINDOW_MS);
  };
}
