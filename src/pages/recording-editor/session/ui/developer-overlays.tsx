/*
 * Shows performance figures on top of the editor. The meter counts animation frames itself,
 * whereas the HUD reads a capture that is kept outside of React and polls it while it runs. Both
 * refresh at intervals instead of on every frame, which keeps their own rendering from weighing on
 * the figures.
 */
import { useEffect, useState, useSyncExternalStore } from 'react';
import {
  downloadReport,
  getEditorPerformanceLiveSummary,
  isEditorPerformanceCaptureActive,
  startEditorPerformanceCapture,
  stopEditorPerformanceCapture,
  subscribeEditorPerformanceCapture,
} from '#page-services/diagnostics/performance-capture';
import { SecondaryButton } from '#ui-kit/buttons/secondary-button.tsx';
import styles from './session-overlays.module.css';

const METER_WINDOW_MS = 500;
const HUD_INTERVAL_MS = 1000;

export function FpsMeter() {
  const [frameMs, setFrameMs] = useState(0);

  useEffect(() => {
    let windowStartMs = performance.now();
    let frameCount = 0;
    let request = requestAnimationFrame(function countFrame(nowMs) {
      frameCount += 1;
      // Averages over at least half a second: 30 frames in 500 ms give 16.7 ms, shown as 60 FPS.
      if (nowMs - windowStartMs >= METER_WINDOW_MS) {
        setFrameMs((nowMs - windowStartMs) / frameCount);
        [windowStartMs, frameCount] = [nowMs, 0];
      }
      // Keeps the id of the latest request, so that the cleanup cancels the one still pending.
      request = requestAnimationFrame(countFrame);
    });
    return () => cancelAnimationFrame(request);
  }, []);

  // Until the first window ends, `frameMs` is 0. The check then shows 0 FPS instead of dividing by
  // zero.
  return (
    <div className={styles.meter}>
      {frameMs && Math.round(1000 / frameMs)} FPS <span>|</span> {frameMs.toFixed(1)} ms
    </div>
  );
}

/**
 * A measured zero appears as "0.0ms"; dashes mean that there is no figure.
 */
const formatMs = (ms: number | null | undefined) => (typeof ms === 'number' ? `${ms.toFixed(1)}ms` : '--');

/**
 * Stopping is tried first. If it yields no report, a new capture is started.
 */
function toggleCapture(): void {
  const report = stopEditorPerformanceCapture();
  if (report) downloadReport(report);
  else startEditorPerformanceCapture();
}

/** Shows the figures of a performance capture, and keeps the last ones when it ends. */
export function CaptureHud() {
  const isActive = useSyncExternalStore(subscribeEditorPerformanceCapture, isEditorPerformanceCaptureActive);
  const [summary, setSummary] = useState(getEditorPerformanceLiveSummary);

  useEffect(() => {
    if (!isActive) return;
    const read = () => setSummary((last) => getEditorPerformanceLiveSummary() ?? last);
    // Reads once right away, because the timer first fires after a full second.
    read();
    const timer = setInterval(read, HUD_INTERVAL_MS);
    return () => clearInterval(timer);
  }, [isActive]);

  const parts = [
    isActive ? 'Stop capture' : 'Start capture',
    `p50 ${formatMs(summary?.frame.p50Ms)}`,
    `p95 ${formatMs(summary?.frame.p95Ms)}`,
    `p99 ${formatMs(summary?.frame.p99Ms)}`,
    `drops ${summary?.frame.droppedFrames ?? 0}`,
    `long ${summary?.longTasks.count ?? 0}`,
  ];
  return (
    <div className={styles.hud}>
      App FPS {summary?.frame.fps ? Math.round(summary.frame.fps) : '--'}
      <SecondaryButton onClick={toggleCapture}>{parts.join(' / ')}</SecondaryButton>
    </div>
  );
}
