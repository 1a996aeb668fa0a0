/*
 * Drives a timed performance capture as a state machine that a page can render, from an intro and
 * a countdown through capturing and preparing to saving. Two tick loops move it through the timed
 * phases. When `preparing` is reached, an effect ends the capture and hands the report to `save`,
 * which finishes in `complete` or `save-pending`. A failed save keeps its report in the state, so
 * that `save` can be called again with it. Saving, resetting and unmounting share
 * `saveGeneration`, which lets an overtaken save end without touching the state.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { recordEditorPerformanceSample } from '#page-services/diagnostics/editor-performance';
import {
  cancelEditorPerformanceCapture,
  startEditorPerformanceCapture,
  stopEditorPerformanceCapture,
} from '#page-services/diagnostics/performance-capture';
import {
  type EditorPerformanceReport,
  PERFORMANCE_DIAGNOSIS_MAX_REPORT_BYTES,
  serializePerformanceReport,
} from '#page-services/diagnostics/performance-report';
import type { EditorPerformanceProjectContext } from '#page-services/diagnostics/performance-sample';
import { offeredBridge } from '#page-services/page-bridge';
import { observeWallpaperRasters } from '#render-model/wallpaper/wallpaper-rasters';

const COUNTDOWN_SECONDS = 3;
const TICK_MS = 100;
export const DIAGNOSIS_DURATION_MS = 30_000;

/**
 * In `save-pending`, `report` is null when there is nothing to save again, because the capture did
 * not start or gave no report.
 */
type DiagnosisState =
  | { phase: 'idle' | 'intro' | 'preparing' | 'saving' }
  | { phase: 'countdown'; remainingSeconds: number }
  | { phase: 'capturing'; elapsedMs: number }
  | { phase: 'complete'; savedPath: string }
  | { phase: 'save-pending'; error: string; report: EditorPerformanceReport | null };

/** Saves the report and returns its path, or null if the diagnosis was cancelled. */
async function writeReport(report: EditorPerformanceReport, isWanted: () => boolean): Promise<string | null> {
  const { showSaveDialog, writeBinaryFile, getPerformanceDiagnosisDefaultPath } = offeredBridge();
  // The bridge may lack these methods, so both are checked before the user is asked for anything.
  if (!showSaveDialog || !writeBinaryFile) throw new Error('The macOS save dialog is unavailable.');
  const defaultPath = await getPerformanceDiagnosisDefaultPath?.();
  const { canceled, filePath } = await showSaveDialog({
    ...(defaultPath && { defaultPath }),
    filters: [{ name: 'JSON report', extensions: ['json'] }],
  });
  // The dialog can stay open for long, and a diagnosis that was reset in the meantime must not
  // write a file. This check comes before the next one, so that an abandoned attempt ends quietly
  // instead of with an error.
  if (!isWanted()) return null;
  // Dismissing the dialog counts as a failure, so that `save` keeps the report for another try.
  if (canceled || !filePath) throw new Error('The completed report has not been saved.');
  const bytes = new TextEncoder().encode(serializePerformanceReport(report));
  // Compares encoded bytes instead of the text's length, since a character outside ASCII takes
  // more than one byte in UTF-8.
  if (bytes.byteLength > PERFORMANCE_DIAGNOSIS_MAX_REPORT_BYTES) {
    throw new Error("The completed report exceeded Lumarek's 10 MB diagnostic limit.");
  }
  await writeBinaryFile(filePath, bytes.buffer);
  return filePath;
}

/** Calls back regularly with the time since `isRunning` became true. */
function useTicks(isRunning: boolean, onTick: (elapsedMs: number, stop: () => void) => void): void {
  // The interval calls the callback of the latest render without being restarted, so the start
  // time survives the re-renders that the ticks cause.
  const tick = useEffectEvent(onTick);
  useEffect(() => {
    if (!isRunning) return;
    // Elapsed time is read from the clock instead of counting ticks, so late ticks don't stretch a
    // phase.
    const startedAtMs = performance.now();
    const stop = () => clearInterval(timer);
    const timer = setInterval(() => tick(performance.now() - startedAtMs, stop), TICK_MS);
    return stop;
  }, [isRunning]);
}

/** Runs a performance diagnosis: a countdown, a capture of 30 seconds, and saving the report. */
export function usePerformanceDiagnosis(getProjectContext: () => EditorPerformanceProjectContext) {
  const [state, setState] = useState<DiagnosisState>({ phase: 'idle' });
  /** Number of the latest attempt to save a report. Results of earlier attempts are ignored. */
  const saveGeneration = useRef(0);

  // Connects the render model to the page's performance samples, since it must not import page services.
  useEffect(() => observeWallpaperRasters(recordEditorPerformanceSample), []);
  useEffect(
    () => () => {
      // On unmount, outdates a save that is still waiting and ends a capture that is still
      // running.
      saveGeneration.current += 1;
      cancelEditorPerformanceCapture();
    },
    [],
  );

  async function save(report: EditorPerformanceReport) {
    const generation = ++saveGeneration.current;
    const isWanted = () => generation === saveGeneration.current;
    setState({ phase: 'saving' });
    try {
      const savedPath = await writeReport(report, isWanted);
      // The diagnosis may also be reset while the file is being written, so a returned path alone
      // is not enough.
      if (savedPath && isWanted()) setState({ phase: 'complete', savedPath });
    } catch (failure) {
      const error = (failure instanceof Error && failure.message) || 'Lumarek could not save the report.';
      if (isWanted()) setState({ phase: 'save-pending', error, report });
    }
  }

  useTicks(state.phase === 'countdown', (elapsedMs, stop) => {
    // Rounds the elapsed time down to whole seconds: after 900 ms 3 - 0 = 3 remain, after 1200 ms
    // 3 - 1 = 2, and from 3000 ms on the result is 0 and the capture starts.
    const remainingSeconds = COUNTDOWN_SECONDS - Math.floor(elapsedMs / 1000);
    if (remainingSeconds > 0) return setState({ phase: 'countdown', remainingSeconds });
    // Must come before the state change, which clears the interval only after a render. Another
    // tick until then would try to start a second capture.
    stop();
    setState(
      startEditorPerformanceCapture({ durationMs: null, projectContext: getProjectContext() })
        ? { phase: 'capturing', elapsedMs: 0 }
        : { phase: 'save-pending', error: 'Another performance capture is already active.', report: null },
    );
  });

  // The capture is started without a duration, so this loop decides when it ends.
  useTicks(state.phase === 'capturing', (elapsedMs, stop) => {
    if (elapsedMs < DIAGNOSIS_DURATION_MS) return setState({ phase: 'capturing', elapsedMs });
    stop();
    setState({ phase: 'preparing' });
  });

  // Runs from an effect, after `preparing` has been rendered. As an effect event it can use the
  // current `save` while the effect depends on the phase alone.
  const finish = useEffectEvent(() => {
    const report = stopEditorPerformanceCapture();
    if (report) void save(report);
    else setState({ phase: 'save-pending', error: 'The diagnosis ended before a report could be prepared.', report });
  });
  useEffect(() => {
    if (state.phase === 'preparing') finish();
  }, [state.phase]);

  return {
    state,
    save,
    // Opens the intro only from `idle`, so a repeated call can't interrupt a diagnosis that is
    // under way.
    open: () => setState((current) => (current.phase === 'idle' ? { phase: 'intro' } : current)),
    start: () => setState({ phase: 'countdown', remainingSeconds: COUNTDOWN_SECONDS }),
    reset() {
      // Outdates a save whose dialog is still open, which then returns without writing or changing
      // the state.
      saveGeneration.current += 1;
      cancelEditorPerformanceCapture();
      setState({ phase: 'idle' });
    },
  };
}
